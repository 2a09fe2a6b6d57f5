/*
 * Parses three line-based text files into tables keyed by number and answers lookups from them.
 * Each table is a static built by its first lookup and constant from then on, so the references
 * and pointers handed out stay valid while the program runs. The Take functions work like a
 * cursor: each cuts what it has read off the front of the view it is given, so their calls must
 * follow the order of the fields in a line.
 */
#include "player/core/resources.h"

#include <charconv>
#include <string_view>
#include <unordered_map>

#include "player/core/str.h"
#include "resources/resources.h"

namespace player {

namespace {

using namespace platform;

// Calls back with every line that is neither empty nor a comment.
template <class Callback>
void ForEachLine(std::string_view text, const Callback& callback) {
    while (!text.empty()) {
        size_t end = text.find('\n');
        std::string_view line = text.substr(0, end);
        // The last line may lack a line end; the text then becomes empty, which ends the loop.
        text = end == std::string_view::npos ? std::string_view() : text.substr(end + 1);
        if (!line.empty() && line[0] != '#') callback(line);
    }
}

// Takes the next word, up to a blank.
std::string_view TakeWord(std::string_view& line) {
    size_t begin = line.find_first_not_of(' ');
    // Emptying the line along with the result lets callers loop until they get an empty word.
    if (begin == std::string_view::npos) return line = {};
    line.remove_prefix(begin);
    std::string_view word = line.substr(0, line.find(' '));
    // The blank behind the word stays and is skipped by the next call.
    line.remove_prefix(word.size());
    return word;
}

// Takes a number and one character that follows it ("10,7" gives 10 and leaves "7").
int TakeNumber(std::string_view& text) {
    int number = 0;
    // Without digits the number stays 0 and nothing is passed over, yet one character is still
    // dropped below: "x7" gives 0 and leaves "7".
    const char* end = std::from_chars(text.data(), text.data() + text.size(), number).ptr;
    text.remove_prefix(static_cast<size_t>(end - text.data()));
    if (!text.empty()) text.remove_prefix(1);
    return number;
}

// Takes what stands between the first and the last quote; "\n" is a line end.
std::string TakeQuoted(std::string_view& line) {
    size_t first = line.find('"');
    size_t last = line.rfind('"');
    std::string text;
    // True when there is no quote at all, or just one. The result is then empty and the line is
    // left uncut.
    if (first == last) return text;
    for (size_t i = first + 1; i < last; ++i) {
        if (line.substr(i, 2) == "\\n") {
            text.push_back('\n');
            ++i;
        } else {
            text.push_back(line[i]);
        }
    }
    line.remove_prefix(last + 1);
    return text;
}

std::unordered_map<int, std::string> ReadStrings() {
    std::unordered_map<int, std::string> strings;
    ForEachLine(resources::File("strings.txt"), [&](std::string_view line) {
        int number = TakeNumber(line);
        // When a number occurs twice, the later line wins.
        strings[number] = TakeQuoted(line);
    });
    return strings;
}

// A "message" line opens an entry, and the lines after it fill that entry until the next one
// opens. A "message" line must therefore come before all the others. The pointer to the open entry
// survives later insertions, since an unordered_map does not move its elements.
std::unordered_map<int, MessageResource> ReadMessages() {
    constexpr std::string_view kKinds[] = {"information", "exclamation", "stop", "question"};
    std::unordered_map<int, MessageResource> messages;
    MessageResource* message = nullptr;
    size_t button = 0;
    ForEachLine(resources::File("messages.txt"), [&](std::string_view line) {
        std::string_view word = TakeWord(line);
        if (word == "message") {
            std::string_view number = TakeWord(line);
            message = &messages[TakeNumber(number)];
            std::string_view kind = TakeWord(line);
            for (int i = 0; i < 4; ++i) {
                // The position in kKinds becomes the enum value, so the words must keep the order
                // of BoxIcon. An unknown word leaves the kind at its default.
                if (kKinds[i] == kind) message->kind = static_cast<BoxIcon>(i);
            }
            button = 0;
        } else if (word == "button") {
            // at() throws on a fourth button instead of writing past the array of three.
            message->buttons.at(button++) = TakeQuoted(line);
        } else if (word == "text") {
            message->text = TakeQuoted(line);
        } else {
            // Whatever other word starts the line is dropped, and its quoted text is added in file
            // order.
            message->subTexts.push_back(TakeQuoted(line));
        }
    });
    return messages;
}

struct StyleWord {
    std::string_view word;
    uint32_t style;
};

constexpr StyleWord kStyleWords[] = {
    {"modal", kWsPopup | kWsCaption | kWsSysMenu | kDsModalFrame},
    {"popup", kWsPopup},
    {"caption", kWsCaption},
    {"frame", kWsDlgFrame},
    {"thickframe", kWsThickFrame},
    {"noprefix", kSsNoPrefix},
    {"autoscroll", kEsAutoHScroll},
    {"notify", kLbsNotify},
    {"ownerdraw", kLbsOwnerDrawFixed},
    {"strings", kLbsHasStrings},
    {"droplist", kCbsDropDownList},
};

struct ControlWord {
    std::string_view word;
    std::string_view className;
    uint32_t style;
};

// The starting class and style of each kind of control; the style words at the end of its line add
// to these.
constexpr ControlWord kControlWords[] = {
    {"text", "static", kSsLeft},
    {"icon", "static", kSsIcon},
    {"button", "button", kBsPushButton | kWsTabStop},
    {"default", "button", kBsDefPushButton | kWsTabStop},
    {"edit", "edit", kEsLeft | kWsBorder | kWsTabStop},
    {"list", "listbox", kWsBorder | kWsVScroll | kWsTabStop},
    {"combo", "combobox", kWsVScroll | kWsTabStop},
    {"drawn", "button", kBsOwnerDraw | kWsDisabled},
    {"bar", "ThermometerClass", 0},
};

// Works like ReadMessages: a "dialog" line opens a template, and each line after it adds one
// control to the template opened last.
std::unordered_map<int, DialogTemplate> ReadDialogs() {
    std::unordered_map<int, DialogTemplate> dialogs;
    DialogTemplate* dialog = nullptr;
    // Number, place, size and text, which all lines have in common, then the style words.
    auto readRest = [](auto& target, std::string& text, std::string_view line) {
        // Cutting out the whole word first confines TakeNumber, which also drops the character
        // after the digits, to this field. A place of "10,7" then gives x 10 and y 7.
        std::string_view number = TakeWord(line);
        target.id = TakeNumber(number);
        std::string_view place = TakeWord(line);
        target.x = TakeNumber(place);
        target.y = TakeNumber(place);
        std::string_view size = TakeWord(line);
        target.width = TakeNumber(size);
        target.height = TakeNumber(size);
        text = TakeQuoted(line);
        for (std::string_view word = TakeWord(line); !word.empty(); word = TakeWord(line)) {
            // Replaces the class that the kind of control has set.
            if (word.starts_with("class:")) target.className = word.substr(6);
            for (const StyleWord& known : kStyleWords) {
                if (known.word == word) target.style |= known.style;
            }
        }
    };
    ForEachLine(resources::File("dialogs.txt"), [&](std::string_view line) {
        std::string_view kind = TakeWord(line);
        if (kind == "dialog") {
            DialogTemplate read;
            // Characters of two bytes are hard to read in the small letters that dialogs have otherwise.
            bool isLarger = GetStrSettings().doubleByte && GetStrSettings().language != 'J';
            read.face = isLarger ? "Arial" : "Helv";
            read.pointSize = isLarger ? 9 : 8;
            readRest(read, read.caption, line);
            // A repeated number replaces the earlier dialog together with its controls. The
            // pointer goes to the stored copy, as the items are added there.
            dialog = &(dialogs[read.id] = read);
            return;
        }
        DialogItem item;
        for (const ControlWord& known : kControlWords) {
            if (known.word != kind) continue;
            item.className = known.className;
            item.style = known.style;
        }
        // Must follow the loop above, because it adds style bits to those of the control's kind
        // and may override its class.
        readRest(item, item.text, line);
        dialog->items.push_back(item);
    });
    return dialogs;
}

template <class Value>
const Value* FindIn(const std::unordered_map<int, Value>& table, int number) {
    auto found = table.find(number);
    return found == table.end() ? nullptr : &found->second;
}

}  // namespace

const std::string& LoadResString(int index, int base) {
    static const std::unordered_map<int, std::string> strings = ReadStrings();
    // Gives a missing number something lasting to refer to, as the function returns a reference.
    static const std::string none;
    const std::string* text = FindIn(strings, base + index);
    return text == nullptr ? none : *text;
}

const MessageResource* FindMessageResource(int number) {
    static const std::unordered_map<int, MessageResource> messages = ReadMessages();
    return FindIn(messages, number);
}

const DialogTemplate* FindDialogTemplate(int id) {
    static const std::unordered_map<int, DialogTemplate> dialogs = ReadDialogs();
    return FindIn(dialogs, id);
}

}  // namespace player
