// Functions on texts. Positions and counts are in characters, from 1. Where a result would be too long, or there is
// none, scripts get the empty text.
#include <algorithm>

#include "platform/system/codepage.h"
#include "player/core/char_map.h"
#include "player/core/keys.h"
#include "player/core/str.h"
#include "player/script/functions/functions.h"
#include "player/script/functions/part_index.h"
#include "player/script/language/function_table.h"
#include "player/script/values/text_parts.h"
#include "player/script/values/text_pattern.h"

namespace player {

namespace {

constexpr size_t kTextLimit = 65534;  // characters to which these functions make a text grow
constexpr int32_t kRepeatLimit = 32767;

// A text that is already above the limit may still be changed as long as it does not grow: one of
// 70000 may stay at 70000, while one of 100 may grow to 65534.
bool IsTooLong(size_t length, std::string_view source) {
    return length > std::max(kTextLimit, source.size());
}

template <class Visit>
void ForEachCharacter(std::string_view text, Visit visit) {
    // A length of 0 at the end of the text stops the loop. A double-byte character reaches the
    // visitor whole, never as two halves.
    for (size_t at = 0; size_t length = StrCharLength(text, at); at += length) visit(text.substr(at, length));
}

bool IsInSet(std::string_view character, std::string_view set) {
    // With double-byte text a plain byte search could hit the second half of another character, so
    // it is used only for single-byte text. The character must not be empty.
    return GetStrSettings().doubleByte ? StrCharInSet(character, set) : set.find(character[0]) != set.npos;
}

// --- Characters ---

ScriptValue SubStr(const CallArguments& arguments) {
    std::string_view text = arguments.Text(0);
    // The third argument is the last position, not a length: SubStr("abcdef", 2, 4) starts at byte
    // 1, ends before byte 4 and gives "bcd".
    int32_t first = std::max(arguments.Integer(1), 1), last = arguments.Integer(2);
    if (last < first) return "";
    size_t start = StrCharsToBytes(text, static_cast<size_t>(first) - 1);
    // Must come before substr, which throws when the start lies behind the end of the text. A last
    // position behind the end is simply cut off.
    if (start >= text.size()) return "";
    return text.substr(start, StrCharsToBytes(text, static_cast<size_t>(last)) - start);
}

ScriptValue ReplaceString(const CallArguments& arguments) {
    std::string_view text = arguments.Text(0), more = arguments.Text(3);
    // Here the third argument is a count: ReplaceString("abcdef", 2, 3, "X") cuts bytes 1 to 3 and
    // gives "aXef". A count of 0 only inserts, and a position behind the end appends, because
    // start and end are held within the text.
    size_t first = static_cast<size_t>(std::max(arguments.Integer(1), 1)) - 1;
    size_t count = static_cast<size_t>(std::max(arguments.Integer(2), 0));
    size_t start = std::min(StrCharsToBytes(text, first), text.size());
    size_t end = std::min(StrCharsToBytes(text, first + count), text.size());
    // The length is worked out before anything is copied, so a result that is too long costs
    // nothing.
    if (IsTooLong(text.size() - (end - start) + more.size(), text)) return "";
    std::string result(text.substr(0, start));
    result += more;
    result += text.substr(end);
    return result;
}

template <uint8_t (*kChange)(uint8_t)>
ScriptValue ChangeCase(const CallArguments& arguments) {
    std::string result;
    result.reserve(arguments.Text(0).size());
    ForEachCharacter(arguments.Text(0), [&result](std::string_view character) {
        // Only single bytes go through the change; a double-byte character is copied as it is,
        // since altering one of its halves would make it another character.
        if (character.size() == 1) {
            result.push_back(static_cast<char>(kChange(static_cast<uint8_t>(character[0]))));
        } else {
            result += character;
        }
    });
    return result;
}

ScriptValue Capitalize(const CallArguments& arguments) {
    std::string result(arguments.Text(0));
    // The words are looked up in the result itself, so the distance from its start is the index to
    // change. Letters are replaced one for one and the string never moves, which keeps the views
    // valid.
    std::string_view rest = result;
    bool onlyFirst = arguments.Integer(1) == 1;
    for (std::string_view word = NextWord(rest); !word.empty(); word = onlyFirst ? "" : NextWord(rest)) {
        char& first = result[static_cast<size_t>(word.data() - result.data())];
        if (IsSingleByteCharAt(word, 0))
            first = static_cast<char>(platform::AnsiUpper(static_cast<uint8_t>(first)));
    }
    return result;
}

ScriptValue Strip(const CallArguments& arguments) {
    std::string result;
    ForEachCharacter(arguments.Text(1), [&](std::string_view character) {
        // The set comes first and the text second: Strip("ab", "cabbage") gives "cge".
        if (!IsInSet(character, arguments.Text(0))) result += character;
    });
    return result;
}

ScriptValue Reduce(const CallArguments& arguments) {
    std::string result;
    std::string_view last;
    ForEachCharacter(arguments.Text(1), [&](std::string_view character) {
        // Only a repeat of the character kept last is dropped, and only if it is in the set:
        // Reduce(" ", "a  bb") gives "a bb".
        if (character == last && IsInSet(character, arguments.Text(0))) return;
        result += character;
        last = character;
    });
    return result;
}

ScriptValue RepeatString(const CallArguments& arguments) {
    std::string_view text = arguments.Text(0);
    // An empty text must leave here, since its size is a divisor below.
    if (text.empty() || text.size() > kTextLimit) return "";
    size_t count = static_cast<size_t>(std::clamp(arguments.Integer(1), 0, kRepeatLimit));
    std::string result;
    // The count is cut so that whole copies fit: a text of 3 bytes is repeated at most 65534 / 3 =
    // 21844 times.
    result.reserve(std::min(count, kTextLimit / text.size()) * text.size());
    for (count = std::min(count, kTextLimit / text.size()); count > 0; --count) result += text;
    return result;
}

// A number is the code itself; other texts name a key.
ScriptValue Char(const CallArguments& arguments) {
    constexpr size_t kKeyNameSize = 100;
    std::string_view text = arguments.Text(0);
    if (text.empty() || !IsSingleByteCharAt(text, 0)) return "";
    uint8_t first = static_cast<uint8_t>(text[0]);
    uint32_t code = 0;
    if (first >= '0' && first <= '9') {
        // Reads digits up to the first other character. A long number may wrap, but its lowest
        // byte, which is what counts below, stays right: both 65 and 321 give "A".
        for (char c : text) {
            if (c < '0' || c > '9') break;
            code = code * 10 + static_cast<uint32_t>(c - '0');
        }
    } else if (first < ' ' || first == 127) {
        // A control character stands for itself and is not looked up as the name of a key.
        code = first;
    } else {
        code = CharIfKeyDown(ParseKeyName(StrCopyBounded(text, kKeyNameSize)));
    }
    char character = static_cast<char>(code & 0xFF);
    return character == 0 ? std::string_view() : std::string_view(&character, 1);
}

ScriptValue Code(const CallArguments& arguments) {
    std::string_view text = arguments.Text(0);
    // The cast keeps codes from 128 up positive. An empty text or a double-byte first character
    // gives 0.
    return text.empty() || !IsSingleByteCharAt(text, 0) ? 0 : static_cast<uint8_t>(text[0]);
}

ScriptValue MapChars(const CallArguments& arguments) {
    // Platform number 0 stands for Windows, for the source as well as the target.
    auto platformOf = [](int32_t number) { return number == 0 ? kPlatformWin : number; };
    std::string text(arguments.Text(0));
    GetCharMap().MapCharactersInPlace(text, platformOf(arguments.Integer(1)),
                                      platformOf(arguments.Integer(2)));
    return text;
}

// --- Patterns ---

struct Match {
    // In bytes. Callers tell a failure by this place and not by the length.
    size_t at = kNoMatch;
    size_t length = 0;
};

// The first match from a place on. What stands before a pattern's first asterisk is tried at each character; when
// the rest then matches nowhere behind it, it will not do so from a later character either.
Match FindMatch(std::string_view text, std::string_view pattern, size_t from) {
    // The pattern is split at its first unescaped asterisk. For "b*d" in "abcd" the head "b"
    // matches at byte 1, the rest "*d" matches two bytes behind it, and the result is place 1 with
    // length 3.
    std::string_view head = pattern.substr(0, FindUnescaped(pattern, '*'));
    std::string_view rest = pattern.substr(head.size());
    // A head without wildcards or escapes in single-byte text is plain characters, so the string
    // search can jump straight to the next candidate.
    bool isPlain = !GetStrSettings().doubleByte && head.find_first_of("?\\") == std::string_view::npos;
    for (size_t at = from; at < text.size(); at += StrCharLength(text, at)) {
        if (isPlain) at = text.find(head, at);
        // When the search above finds nothing it returns a place beyond any text, which ends the
        // loop here before it is used.
        if (at >= text.size()) break;
        size_t headLength = isPlain ? head.size() : TextFind(text.substr(at), head);
        if (headLength == kNoMatch) continue;
        size_t restLength = rest.empty() ? 0 : TextFind(text.substr(at + headLength), rest);
        return restLength == kNoMatch ? Match() : Match{at, headLength + restLength};
    }
    return {};
}

int32_t CharacterPosition(std::string_view text, size_t at) {
    // Turns a byte place into a position from 1, which leaves 0 free to mean that nothing was
    // found.
    return at == kNoMatch ? 0 : static_cast<int32_t>(StrBytesToChars(text, at)) + 1;
}

ScriptValue Find(const CallArguments& arguments) {
    return CharacterPosition(arguments.Text(1), FindMatch(arguments.Text(1), arguments.Text(0), 0).at);
}

// Where the last match begins. From the first asterisk on, a pattern that matches behind some place also does so
// behind every earlier one, so the last such place is found by halving.
size_t FindLastMatch(std::string_view text, std::string_view pattern) {
    std::string_view head = pattern.substr(0, FindUnescaped(pattern, '*'));
    std::string_view rest = pattern.substr(head.size());
    size_t headLimit = text.size();
    if (!rest.empty()) {
        // At the end, first is the number of places from which the rest matches. For "a*b" in
        // "abab" the places 0 to 3 match "*b" and place 4, the end, does not, so first becomes 4
        // and headLimit byte 3.
        size_t first = 0, last = StrLenChars(text) + 1;  // of the places that are still open
        while (first < last) {
            size_t middle = (first + last) / 2;
            if (TextFind(text.substr(StrCharsToBytes(text, middle)), rest) == kNoMatch) {
                last = middle;
            } else {
                first = middle + 1;
            }
        }
        if (first == 0) return kNoMatch;
        headLimit = StrCharsToBytes(text, first - 1);
    }
    // Goes backwards by whole characters, so that a match never begins inside a double-byte one.
    for (size_t at = text.size(); at > 0;) {
        at = StrPrevChar(text, at);
        if (at > headLimit) continue;
        size_t length = TextFind(text.substr(at), head);
        // The head must also end by headLimit, or the rest would no longer match behind it. In the
        // example above "a" at byte 2 ends at 3, so 2 is returned and RFind gives 3.
        if (length != kNoMatch && at + length <= headLimit) return at;
    }
    return kNoMatch;
}

ScriptValue RFind(const CallArguments& arguments) {
    return CharacterPosition(arguments.Text(1), FindLastMatch(arguments.Text(1), arguments.Text(0)));
}

ScriptValue Replace(const CallArguments& arguments) {
    std::string_view pattern = arguments.Text(0), replacement = arguments.Text(1), text = arguments.Text(2);
    if (pattern.empty()) return text;
    std::string result;
    size_t done = 0;
    for (Match match = FindMatch(text, pattern, 0); match.at != kNoMatch;
         match = FindMatch(text, pattern, done)) {
        // The search goes on in the source behind the match, so a replacement is not searched
        // itself: Replace("a", "bb", "cab") gives "cbbb".
        result += text.substr(done, match.at - done);
        result += replacement;
        done = match.at + match.length;
        // Tested at each turn, so that a replacement that makes the text grow is given up early
        // and not only at the end.
        if (IsTooLong(result.size(), text)) return "";
    }
    result += text.substr(done);
    return IsTooLong(result.size(), text) ? std::string() : result;
}

ScriptValue ReplaceWord(const CallArguments& arguments) {
    std::string_view pattern = arguments.Text(0), replacement = arguments.Text(1), text = arguments.Text(2);
    std::string result;
    std::string_view rest = text;
    size_t done = 0;
    for (std::string_view word = NextWord(rest); !word.empty(); word = NextWord(rest)) {
        size_t at = static_cast<size_t>(word.data() - text.data());
        // The pattern must cover the whole word, hence the longest match: "a*a" could stop after
        // three letters of "abaca", although it also fits all five.
        bool matches = TextFind(word, pattern, {.longest = true}) == word.size();
        // What stands between the words, such as spaces, is copied unchanged.
        result += text.substr(done, at - done);
        result += matches ? replacement : word;
        done = at + word.size();
        if (IsTooLong(result.size(), text)) return "";
    }
    result += text.substr(done);
    return IsTooLong(result.size(), text) ? std::string() : result;
}

// --- Words and numbers ---

ScriptValue GetWord(const CallArguments& arguments) {
    // The index of a long text is kept between calls, so a script that asks for word 1, 2, 3 and
    // so on reads the text once. A number below 1 gives the empty text.
    return PartIndex::OfWords(arguments[1]).Part(arguments.Integer(0));
}

ScriptValue GetNumber(const CallArguments& arguments) {
    ScriptValue number = PartIndex::OfNumbers(arguments[1]).Part(arguments.Integer(0));
    ValueConvert(number, ValueType::kNumber);
    return number;
}

// --- Lines ---

char Delimiter(const CallArguments& arguments, int i) {
    // Lines end with a carriage return unless the script names a delimiter, of which the first
    // byte counts.
    return arguments.Text(i).empty() ? '\r' : arguments.Text(i)[0];
}

// The place of some lines with their ends, in bytes; nothing for lines that the text lacks.
struct LineSpan {
    size_t start = 0;
    size_t end = 0;
};
// Takes the script value and not a copy of its characters, because the offsets are differences
// between addresses in the text and in the parts of its index.
LineSpan FindLines(const ScriptValue& text, int32_t first, int32_t last, char delimiter) {
    // The two line numbers may come in either order. When both are below 1 there is no line, and
    // otherwise the first is lifted to 1.
    if (last < first) std::swap(first, last);
    if (last < 1) return {};
    PartIndex& lines = PartIndex::OfLines(text, delimiter);
    std::string_view from = lines.Part(std::max(first, 1)), to = lines.Part(last);
    if (from.empty()) return {};
    std::string_view all = text.text();
    return {static_cast<size_t>(from.data() - all.data()),
            to.empty() ? all.size() : static_cast<size_t>(to.data() - all.data()) + to.size()};
}

ScriptValue GetLine(const CallArguments& arguments) {
    std::string_view text = arguments.Text(0);
    int32_t first = arguments.Integer(1);
    char delimiter = Delimiter(arguments, 3);
    // Without a last line number the first is used again, which asks for a single line. A line
    // that is missing gives an empty span and so the empty text.
    LineSpan span = FindLines(arguments[0], first, arguments.Integer(2, first), delimiter);
    std::string_view lines = text.substr(span.start, span.end - span.start);
    if (EndsWithDelimiter(lines, delimiter)) lines.remove_suffix(1);
    return lines;
}

std::string WithoutLines(std::string_view text, LineSpan span) {
    std::string result(text.substr(0, span.start));
    result += text.substr(span.end);
    return result;
}

// The new line comes behind so many others, of which missing ones are made.
std::string WithLine(std::string_view text, int32_t linesBefore, std::string_view line, char delimiter) {
    LinePlace place = FindLinePlace(text, delimiter, linesBefore);
    size_t missing = static_cast<size_t>(place.missing);
    // The added 1 is the delimiter behind the new line, which is written even when that line
    // becomes the last one.
    if (IsTooLong(text.size() + missing + line.size() + 1, text)) return {};
    std::string result(text.substr(0, place.at));
    result.append(missing, delimiter);
    result += line;
    result += delimiter;
    result += text.substr(place.at);
    return result;
}

ScriptValue DeleteLine(const CallArguments& arguments) {
    int32_t first = arguments.Integer(1);
    return WithoutLines(arguments.Text(0),
                        FindLines(arguments[0], first, arguments.Integer(2, first), Delimiter(arguments, 3)));
}

ScriptValue InsertLine(const CallArguments& arguments) {
    return WithLine(arguments.Text(0), arguments.Integer(1), arguments.Text(2), Delimiter(arguments, 3));
}

ScriptValue ReplaceLine(const CallArguments& arguments) {
    // Lifting the number to 0 also keeps the subtraction below from overflowing for the smallest
    // integer.
    int32_t line = std::max(arguments.Integer(1), 0);
    char delimiter = Delimiter(arguments, 3);
    std::string rest = WithoutLines(arguments.Text(0), FindLines(arguments[0], line, line, delimiter));
    return WithLine(rest, line - 1, arguments.Text(2), delimiter);
}

// WordCount, NumCount and LineCount share their indexes with GetWord, GetNumber and GetLine. A
// loop over one long text that asks for the number at every turn therefore counts once, as long as
// the index is kept.
constexpr FunctionHandler kHandlers[] = {
    {FunctionId("SubStr"), SubStr},
    {FunctionId("ReplaceString"), ReplaceString},
    {FunctionId("UpperCase"), ChangeCase<platform::AnsiUpper>},
    {FunctionId("LowerCase"), ChangeCase<platform::AnsiLower>},
    {FunctionId("Capitalize"), Capitalize},
    {FunctionId("Strip"), Strip},
    {FunctionId("Reduce"), Reduce},
    {FunctionId("RepeatString"), RepeatString},
    {FunctionId("Char"), Char},
    {FunctionId("Code"), Code},
    {FunctionId("MapChars"), MapChars},
    FUNCTION_ROW("CharCount", StrLenChars(arguments.Text(0))),

    {FunctionId("Find"), Find},
    {FunctionId("RFind"), RFind},
    {FunctionId("Replace"), Replace},
    {FunctionId("ReplaceWord"), ReplaceWord},

    FUNCTION_ROW("WordCount", PartIndex::OfWords(arguments[0]).Count()),
    {FunctionId("GetWord"), GetWord},
    FUNCTION_ROW("NumCount", PartIndex::OfNumbers(arguments[0]).Count()),
    {FunctionId("GetNumber"), GetNumber},

    {FunctionId("GetLine"), GetLine},
    {FunctionId("DeleteLine"), DeleteLine},
    {FunctionId("InsertLine"), InsertLine},
    {FunctionId("ReplaceLine"), ReplaceLine},
    FUNCTION_ROW("LineCount", PartIndex::OfLines(arguments[0], Delimiter(arguments, 1)).Count()),
};

}  // namespace

void StartTextFunctions() { SetFunctionHandlers(kHandlers); }

}  // namespace player
