/*
 * Gives names numbers and finds them again by number, or by name in any letter case. The hash
 * dictionary keeps a four-byte offset per name and the growing buffer keeps the spellings, so the
 * two mean something only together and are saved, restored and emptied as a pair. The free
 * functions work on one dictionary, built at first use.
 */
#include "player/script/values/symbols.h"

#include "player/core/hash_name.h"
#include "player/core/str.h"

namespace player {

namespace {

constexpr uint32_t kBuckets = 512;

bool BeginsName(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_'; }
bool ContinuesName(char c) { return BeginsName(c) || (c >= '0' && c <= '9'); }

SymbolDict& Dictionary() {
    static SymbolDict dictionary;
    return dictionary;
}

}  // namespace

SymbolDict::SymbolDict() : ids_(sizeof(uint32_t), kBuckets) {}

uint32_t SymbolDict::Find(std::string_view name) const {
    // Names that share a hash are told apart by reading the spelling at each stored offset.
    return ids_.Find(HashNameNoCase(name), [&](std::span<const uint8_t> key) {
        return StrCompareNoCaseAscii(names_.ReadString(LoadU32(key.data())), name) == 0;
    });
}

uint32_t SymbolDict::Intern(std::string_view name) {
    if (name.empty()) return 0;
    if (uint32_t id = Find(name)) return id;
    uint8_t key[sizeof(uint32_t)];
    StoreU32(key, names_.AppendString(name));
    // Find has shown that the name is absent, so the comparison refuses every entry and a new one
    // is made.
    return ids_.Intern(HashNameNoCase(name), key, [](std::span<const uint8_t>) { return false; });
}

std::string_view SymbolDict::GetName(uint32_t id) const {
    std::span<const uint8_t> key = ids_.GetEntry(id);
    return key.empty() ? std::string_view() : names_.ReadString(LoadU32(key.data()));
}

SymbolDict::Stored SymbolDict::Detach() { return {ids_.DetachImage(), names_.Detach()}; }

bool SymbolDict::Attach(Stored stored) {
    std::optional<GrowBuf> names = GrowBuf::Attach(std::move(stored.names));
    // names_ is replaced only once the image is accepted; otherwise offsets could meet the wrong
    // spellings.
    if (names && ids_.keySize() == sizeof(uint32_t) && ids_.AttachImage(stored.image)) {
        names_ = std::move(*names);
        return true;
    }
    ids_.Clear();
    names_ = GrowBuf();
    return false;
}

Symbol SymbolId(std::string_view text, bool trim) {
    if (trim) text = text.substr(0, ExprSymbolLength(text));
    return {Dictionary().Intern(text)};
}

std::string_view SymbolToString(Symbol symbol) { return Dictionary().GetName(symbol.id); }

size_t ExprSymbolLength(std::string_view text) {
    if (text.empty() || !BeginsName(text[0])) return 0;
    size_t length = 1;
    while (length < text.size() && ContinuesName(text[length])) ++length;
    return length;
}

}  // namespace player
