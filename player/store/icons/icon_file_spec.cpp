/*
 * Turns an icon's property into a file or an address, through functions kept in one textHost that
 * all IconFileSpec objects share. Resolve and ResolvesToAddress start from CurrentText, where a
 * file set at run time hides the property; GetText and GetPath look at the property alone.
 */
#include "player/store/icons/icon_file_spec.h"

#include "player/core/str.h"
#include "player/store/files/path_text.h"
#include "player/store/files/url_text.h"

namespace player {
namespace {

IconTextHost textHost;

}  // namespace

void SetIconTextHost(IconTextHost newHost) { textHost = std::move(newHost); }

std::string IconFileSpec::GetText() const {
    if (!textHost.property) return "";
    return textHost.property(icon_, property_).value_or("");
}

std::string IconFileSpec::GetPath() const { return NormalizePathText(GetText()); }

std::optional<std::string> IconFileSpec::CurrentText() const {
    std::string text = textHost.runtimeFile ? textHost.runtimeFile(icon_) : "";
    if (!text.empty()) return text;
    return textHost.property ? textHost.property(icon_, property_) : std::nullopt;
}

std::optional<FileSpec> IconFileSpec::Resolve() const {
    std::optional<std::string> text = CurrentText();
    // A missing property and an empty value both mean that no file is named.
    if (!text || text->empty()) return std::nullopt;
    return ClassifyUrl(*text, kMediaSchemes) ? FileSpec::OfAddress(*text)
                                             : FileSpec(NormalizePathText(*text));
}

bool IconFileSpec::ResolvesToAddress() const {
    return ClassifyUrl(CurrentText().value_or(""), kMediaSchemes);
}

ErrorCode IconFileSpec::SetFile(const FileSpec& spec) const {
    // The property holds an expression, so the path has to go in as a quoted string.
    bool stored = icon_ != 0 && textHost.setProperty &&
                  textHost.setProperty(icon_, property_, StrQuote(spec.Path(), std::string::npos));
    return stored ? ErrorCode::kOk : ErrorCode::kNothingToResolve;
}

}  // namespace player
