/*
 * Turns the text of a message table, or of event declarations, into handler descriptors.
 * TableReader holds the unread rest of the text and only moves forward: NextLine goes to the next
 * line with something in it, and HandlerLine reads that line word by word and has Describe write
 * the text that shows a script's call. The two parsers number the handlers as they come and stop
 * at the first line without a name. Views of the text are used while reading, but what is returned
 * owns its strings.
 */
#include "player/host/scripting/message_table.h"

#include <algorithm>

#include "player/core/resources.h"
#include "player/core/str.h"

namespace player {
namespace {

constexpr size_t kWordSize = 256, kDescriptionSize = 4096, kBadLineSize = 64;  // each with an ending zero
constexpr size_t kMostArguments = 32;
constexpr std::string_view kWordEnds = "\r\n,-";  // beside blanks
constexpr int kNewCommentText = 8128, kForgetCommentText = 8129, kObjectText = 8130;

struct TypeWord {
    std::string_view word;
    ArgumentType type;
};
// The first word of a type is also the one shown for an argument without a name: "int" is read,
// but "integer" is shown. Describing relies on each type having a row here.
constexpr TypeWord kTypeWords[] = {
    {"integer", ArgumentType::kInteger}, {"int", ArgumentType::kInteger},
    {"float", ArgumentType::kFloat},     {"string", ArgumentType::kString},
    {"symbol", ArgumentType::kSymbol},   {"object", ArgumentType::kObject},
    {"any", ArgumentType::kAny},         {"*", ArgumentType::kRest},
    {"boolean", ArgumentType::kBoolean}, {"rect", ArgumentType::kRect},
    {"point", ArgumentType::kPoint},     {"list", ArgumentType::kList},
};

// --- Descriptions ---

std::string Quoted(std::string_view text) { return '"' + std::string(text) + '"'; }

// Leaves the bracket open for the arguments. "new" and "forget" are tested before the kind, so
// they get their own form even when marked as global or parent.
std::string CallStart(const ScriptFuncDescriptor& handler, std::string_view modlet) {
    if (handler.kind == HandlerKind::kEvent) return handler.name + "(";
    if (SameScriptName(handler.name, "new")) return "NewObject(" + Quoted(modlet);
    if (SameScriptName(handler.name, "forget")) return "DeleteObject(" + LoadResString(kObjectText);
    if (handler.kind == HandlerKind::kGlobal) return handler.name + "(";
    if (handler.kind == HandlerKind::kParent)
        return "CallParentObject(" + Quoted(modlet) + ", " + Quoted(handler.name);
    return "CallObject(" + LoadResString(kObjectText) + ", " + Quoted(handler.name);
}

std::string ArgumentText(const ScriptFuncDescriptor& handler, size_t index, std::string_view modlet) {
    const auto& [type, name] = handler.arguments[index];
    const std::string comma = index == 0 ? "" : ", ";
    if (type == ArgumentType::kRest) return "[" + comma + "*]";
    // CallStart has written the object or the Modlet's name already. The next argument still
    // brings its comma, since its index is not 0.
    if (type == ArgumentType::kObject && index == 0) return {};
    if (type == ArgumentType::kObject && handler.kind != HandlerKind::kEvent)
        return comma +
               (handler.kind == HandlerKind::kInstance ? LoadResString(kObjectText) : std::string(modlet));
    const std::string shown(name.empty() ? std::ranges::find(kTypeWords, type, &TypeWord::type)->word : name);
    return comma + (type == ArgumentType::kString ? Quoted(shown) : shown);
}

// A comment from the table takes the place of the standard text for "new" and "forget". The line
// "*beep int count -- sounds" becomes "beep(count) -- sounds".
std::string Describe(const ScriptFuncDescriptor& handler, std::string_view modlet, std::string_view comment) {
    std::string text = CallStart(handler, modlet);
    for (size_t i = 0; i < handler.arguments.size(); ++i) text += ArgumentText(handler, i, modlet);
    text += ')';
    if (!comment.empty()) {
        text.append(" -- ").append(comment);
    } else if (handler.kind != HandlerKind::kEvent) {
        if (SameScriptName(handler.name, "new")) text.append(LoadResString(kNewCommentText)).append(modlet);
        if (SameScriptName(handler.name, "forget"))
            text.append(LoadResString(kForgetCommentText)).append(modlet);
    }
    return StrCopyBounded(text, kDescriptionSize);
}

// --- Reading ---

class TableReader {
 public:
    explicit TableReader(std::string_view text) : rest_(text) {}

    std::string_view rest() const { return rest_; }

    // Passes blank lines and comments; false at the end of the text.
    bool NextLine() {
        // Each round passes one comment and the line breaks behind it. It ends when no break was
        // taken, which is at a line's first word or at the end of the text.
        do {
            Comment();
        } while (!Take(rest_.find_first_not_of("\r\n")).empty());
        return !rest_.empty();
    }

    std::string Word() {
        Blanks();
        size_t end = 0;
        // Goes by whole characters, so that the second byte of a wide one is not taken for a blank
        // or a word end.
        while (end < rest_.size() && !IsBlank(end) && kWordEnds.find(rest_[end]) == kWordEnds.npos)
            end += StrCharLength(rest_, end);
        return StrCopyBounded(Take(end), kWordSize);
    }

    // Nothing when the line has no name. What stands behind the arguments and is no comment begins the next line.
    std::optional<ScriptFuncDescriptor> HandlerLine(HandlerKind unmarked, std::string_view modlet) {
        ScriptFuncDescriptor handler;
        handler.kind = unmarked;
        // Events have no marks; a star before an event's name is read as part of the name.
        if (unmarked != HandlerKind::kEvent && (Marks() == "*" || Marks() == "+"))
            handler.kind = Take(1) == "*" ? HandlerKind::kGlobal : HandlerKind::kParent;
        Blanks();
        handler.isHidden = rest_.starts_with('/');
        if (handler.isHidden) Take(1);
        handler.name = Word();
        if (handler.name.empty()) return std::nullopt;
        for (std::string word = Word(); !word.empty(); word = Word()) {
            ScriptFuncDescriptor::Argument argument = ReadArgument(handler, std::move(word));
            // Arguments past the 32nd are still read, or the rest of the line would be taken for
            // the next one.
            if (handler.arguments.size() < kMostArguments) handler.arguments.push_back(std::move(argument));
            Blanks();
            // Marks runs on over a star, so ",*" is tested apart. Only the comma goes; the star is
            // then read as the next word, which is a type.
            if (Marks() == "," || Marks().starts_with(",*")) Take(1);
        }
        handler.description = Describe(handler, modlet, Comment());
        return handler;
    }

 private:
    // A count past the end takes all that is left. Callers rely on this when a search finds
    // nothing and gives npos.
    std::string_view Take(size_t count) {
        const std::string_view taken = rest_.substr(0, count);
        rest_.remove_prefix(taken.size());
        return taken;
    }
    bool IsBlank(size_t at) const {
        return rest_[at] == ' ' || rest_[at] == '\t' || GetCharClass(rest_, at) == kCharWideBlank;
    }
    void Blanks() {
        while (!rest_.empty() && IsBlank(0)) Take(StrCharLength(rest_, 0));
    }
    std::string_view Marks() const { return rest_.substr(0, rest_.find_first_not_of("*+,-")); }

    std::string_view Comment() {
        Blanks();
        if (!rest_.starts_with("--")) return {};
        Take(2);
        Blanks();
        // The line break stays, for NextLine to pass.
        return Take(rest_.find_first_of("\r\n"));
    }

    // The word is either a type, with the name behind it, or itself the name of an argument of any
    // type. Only the first argument of an instance or parent handler is then an object: "read me,
    // count" has the object "me" and "count" of any type.
    ScriptFuncDescriptor::Argument ReadArgument(const ScriptFuncDescriptor& handler, std::string word) {
        for (const TypeWord& known : kTypeWords)
            if (SameScriptName(known.word, word)) return {known.type, Word()};
        const bool isOfObject =
            handler.kind == HandlerKind::kInstance || handler.kind == HandlerKind::kParent;
        return {isOfObject && handler.arguments.empty() ? ArgumentType::kObject : ArgumentType::kAny,
                std::move(word)};
    }

    std::string_view rest_;
};

bool IsSoundNew(const ScriptFuncDescriptor& handler) {
    return SameScriptName(handler.name, "new") && !handler.arguments.empty() &&
           handler.arguments[0].type == ArgumentType::kObject;
}

}  // namespace

MessageTable ParseMessageTable(std::string_view text) {
    using Fault = MessageTable::Fault;
    MessageTable table;
    TableReader reader(text);
    if (reader.NextLine() && SameScriptName(reader.Word(), "modlet")) table.name = reader.Word();
    table.fault = table.name.empty() ? Fault::kNoName : Fault::kNone;
    while (table.fault == Fault::kNone && reader.NextLine()) {
        // Kept from before the reading, which moves on, so that the message can quote the line's
        // beginning.
        const std::string_view line = reader.rest();
        if (auto handler = reader.HandlerLine(HandlerKind::kInstance, table.name)) {
            handler->method = static_cast<int32_t>(table.handlers.size());
            table.handlers.push_back(std::move(*handler));
            // The first handler has to be "new" with an object as its first argument. It stays the
            // front one, so only the first round can fail here.
            if (!IsSoundNew(table.handlers.front())) table.fault = Fault::kNoNew;
        } else {
            table.fault = Fault::kBadLine;
            table.badLine = StrCopyBounded(line, kBadLineSize);
        }
    }
    // The loop checks "new" only once there is a handler, so a table with nothing but a name is
    // caught here.
    if (table.fault == Fault::kNone && table.handlers.empty()) table.fault = Fault::kNoNew;
    return table;
}

std::vector<ScriptFuncDescriptor> ParseEventDeclarations(std::string_view text) {
    std::vector<ScriptFuncDescriptor> events;
    TableReader reader(text);
    while (reader.NextLine()) {
        auto event = reader.HandlerLine(HandlerKind::kEvent, {});
        if (!event) break;
        event->method = static_cast<int32_t>(events.size());
        events.push_back(std::move(*event));
    }
    return events;
}

bool SameScriptName(std::string_view a, std::string_view b) {
    return a.size() == b.size() && (a == b || StrCompareNoCase(a, b) == 0);
}

// Of several handlers with one name the first in the list is found.
const ScriptFuncDescriptor* FindHandler(const std::vector<ScriptFuncDescriptor>& handlers,
                                        std::string_view name) {
    for (const ScriptFuncDescriptor& handler : handlers)
        if (SameScriptName(handler.name, name)) return &handler;
    return nullptr;
}

}  // namespace player
