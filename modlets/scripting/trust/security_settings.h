// Which internet sites pieces may be trusted to use, as an installer piece sets it. The settings are kept in
// TSTHNDL.INI in the Windows folder; nothing in the player consults them.
//
//     # a comment
//     VERSION 2
//     Security = TrustOnlyListed       or TrustAll
//     WarnNonTrusted = ON              or OFF; WarnTrusted likewise
//     TrustedSite = http://*.example/  one line for each
//
// Words match in any letter case, and line ends count as blanks everywhere but in a site.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class SecuritySettings {
 public:
    bool trustsAll = false;
    bool warnsOnTrusted = false;
    bool warnsOnNonTrusted = true;

    // The oldest first; after Save, the largest first.
    const std::vector<std::string>& sites() const { return sites_; }
    void AddSite(std::string_view site);  // not an empty one, and none that a listed one covers
    void ClearSites() { sites_.clear(); }

    // Takes over an older PREFS.INI, two folders above the plug-in's, when there is no file yet. What stands
    // before a damaged place counts.
    void Load(std::string_view pluginPath);
    bool Save();

 private:
    bool Read(const std::string& path);
    bool Parse(std::string_view text);

    std::vector<std::string> sites_;
    std::string path_;  // where Save writes
};
