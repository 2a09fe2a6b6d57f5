#include "modlets/scripting/trust/security_settings.h"

#include <algorithm>

#include "modlets/common/file_class.h"
#include "platform/system/codepage.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace {

constexpr std::string_view kBlanks = " \t\r\n";

// By bytes with the small letters of ASCII, and by word order from the first other character on.
int CompareNoCase(std::string_view a, std::string_view b) {
    for (size_t i = 0; i < a.size() && i < b.size(); ++i) {
        const auto left = static_cast<uint8_t>(a[i]), right = static_cast<uint8_t>(b[i]);
        if (left >= 0x80 || right >= 0x80) return platform::CompareAnsiNoCase(a.substr(i), b.substr(i));
        if (const int difference = platform::AnsiLower(left) - platform::AnsiLower(right)) return difference;
    }
    return (a.size() > b.size()) - (a.size() < b.size());
}

bool BeginsWith(std::string_view text, std::string_view start) {
    return CompareNoCase(text.substr(0, start.size()), start) == 0;
}

std::string_view HostOf(std::string_view site) {
    const size_t first = site.find_first_of(":/");
    if (first == site.npos) return {};
    site.remove_prefix(site[first] == ':' ? first + 1 : first);
    if (site.starts_with("//")) site.remove_prefix(2);
    return site.substr(0, platform::AnsiFind(site, "/\\?"));
}

bool Covers(std::string_view listed, std::string_view site) {
    const std::string_view pattern = HostOf(listed);
    if (!pattern.starts_with('*')) return BeginsWith(site, listed);
    return HostOf(site).size() >= pattern.size() && HostOf(site).ends_with(pattern.substr(1));
}

std::string OlderPath(std::string_view pluginPath) {
    const auto folderOf = [](std::string_view path) {
        return path.substr(0, platform::AnsiFindLast(path, "\\"));
    };
    const std::string_view folder = folderOf(pluginPath), above = folderOf(folder);
    return JoinPath(folderOf(above) == above ? folder : folderOf(above), "PREFS.INI");
}

class Tokens {
 public:
    explicit Tokens(std::string_view text) : rest_(text.substr(0, text.find('\0'))) {}

    bool AtEnd() {
        while (!rest_.empty() && IsBlank(rest_)) rest_.remove_prefix(platform::AnsiCharLength(rest_, 0));
        return rest_.empty();
    }
    bool Take(std::string_view token) {
        if (AtEnd() || !BeginsWith(rest_, token)) return false;
        if (rest_.size() > token.size() && !IsDelimiter(token.substr(token.size() - 1)) &&
            !IsDelimiter(rest_.substr(token.size())))
            return false;
        rest_.remove_prefix(token.size());
        return true;
    }
    std::string_view RestOfLine() {
        const std::string_view line = rest_.substr(0, rest_.find_first_of("\r\n"));
        rest_.remove_prefix(line.size());
        return line;
    }
    void PassComments() {
        while (Take("#")) RestOfLine();
    }
    bool TakeChoice(std::string_view yes, std::string_view no, bool& setting) {
        if (!Take("=")) return false;
        const bool isYes = Take(yes);
        if (!isYes && !Take(no)) return false;
        setting = isYes;
        return true;
    }

 private:
    // These two look at the first character.
    static bool IsBlank(std::string_view text) {
        constexpr char32_t kWideBlank = 0x3000;
        return kBlanks.find(text[0]) != kBlanks.npos ||
               platform::UnicodeFromAnsi(platform::AnsiCharAt(text, 0)) == kWideBlank;
    }
    static bool IsDelimiter(std::string_view text) {
        return text[0] == '=' || text[0] == '#' || IsBlank(text);
    }
    std::string_view rest_;
};

}  // namespace

void SecuritySettings::AddSite(std::string_view site) {
    // A line end in a site would begin another setting in the file.
    site = {site.begin(), std::ranges::find_if(site, [](uint8_t character) { return character < ' '; })};
    if (site.find_first_not_of(' ') == site.npos) return;
    if (std::ranges::none_of(sites_, [&](const std::string& listed) { return Covers(listed, site); }))
        sites_.emplace_back(site);
}

bool SecuritySettings::Parse(std::string_view text) {
    Tokens tokens(text);
    tokens.PassComments();
    bool isSound = tokens.Take("VERSION") && tokens.Take("2");
    for (tokens.PassComments(); isSound && !tokens.AtEnd(); tokens.PassComments()) {
        if (tokens.Take("Security")) {
            isSound = tokens.TakeChoice("TrustAll", "TrustOnlyListed", trustsAll);
        } else if (tokens.Take("WarnNonTrusted")) {
            isSound = tokens.TakeChoice("ON", "OFF", warnsOnNonTrusted);
        } else if (tokens.Take("WarnTrusted")) {
            isSound = tokens.TakeChoice("ON", "OFF", warnsOnTrusted);
        } else {
            isSound = tokens.Take("TrustedSite") && tokens.Take("=");
            if (isSound && !tokens.AtEnd()) AddSite(tokens.RestOfLine());
        }
    }
    return isSound;
}

bool SecuritySettings::Read(const std::string& path) {
    const auto bytes = platform::ReadWholeFile(path);
    return bytes && Parse(std::string(bytes->begin(), bytes->end()));
}

void SecuritySettings::Load(std::string_view pluginPath) {
    path_ = JoinPath(platform::WindowsFolder(), "TSTHNDL.INI");
    if (platform::GetFileInfo(path_)) {
        Read(path_);
        return;
    }
    SecuritySettings older = *this;
    if (pluginPath.empty() || !older.Read(OlderPath(pluginPath))) return;
    *this = std::move(older);
    warnsOnTrusted = false;
    if (Save()) {
        (void)platform::DeleteFile(OlderPath(pluginPath));
    } else {
        path_ = OlderPath(pluginPath);
    }
}

bool SecuritySettings::Save() {
    std::ranges::stable_sort(sites_, [](const auto& a, const auto& b) { return CompareNoCase(a, b) > 0; });
    std::string text = "# Security settings:\r\nVERSION 2\r\n";
    const auto line = [&](std::string_view key, std::string_view value) {
        text.append(key).append(" = ").append(value).append("\r\n");
    };
    line("Security", trustsAll ? "TrustAll" : "TrustOnlyListed");
    line("WarnNonTrusted", warnsOnNonTrusted ? "ON" : "OFF");
    line("WarnTrusted", warnsOnTrusted ? "ON" : "OFF");
    for (auto site = sites_.rbegin(); site != sites_.rend(); ++site) line("TrustedSite", *site);
    return platform::ReplaceFile(path_, std::vector<uint8_t>(text.begin(), text.end())) ==
           platform::FileError::kNone;
}
