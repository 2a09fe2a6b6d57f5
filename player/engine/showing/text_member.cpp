/*
 * Joins texts to their icons: makes the members, answers clicks and the pointer on hot text,
 * highlights found words and lets scripts read the texts. A press on hot text is either followed
 * at once or kept in pressed_ and shown inverted until MouseUp decides; both ways end in
 * FollowHotText. Rollover text is followed from CursorAt instead, guarded by two flags that all
 * members share and that rely on BeginRolloverPass and EndRolloverPass around each search.
 * Following a link may erase the member, so nothing here touches its fields afterwards.
 */
#include "player/engine/showing/text_member.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "player/core/str.h"
#include "player/display/objects/screen_pass.h"
#include "player/engine/pages/navigation.h"
#include "player/engine/pages/page_search.h"
#include "player/engine/showing/display_icon.h"
#include "player/engine/state/triggers.h"
#include "player/script/language/function_table.h"
#include "player/script/language/variable_table.h"
#include "player/store/icons/node_record.h"
#include "player/store/pieces/library_links.h"
#include "player/text/editing/embedded_text.h"
#include "player/text/editing/text_layout.h"
#include "player/text/editing/text_paint.h"
#include "player/text/editing/text_scroll.h"
#include "player/text/search/find.h"

namespace player {

namespace {

bool rolloverSeen = false;
bool rolloverActive = false;

ErrorCode CreateTextMember(const MemberSource& source, DisplayObjectPtr& made) {
    auto member = std::make_shared<TextMember>();
    if (!member->TextObjCreate(source.body, source.slot)) return ErrorCode::kMemoryFull;
    member->icon = source.icon;
    member->index = source.index;
    member->pass = source.pass;
    member->Refresh(source.icon);
    member->ShowSearchHighlight(true);
    member->ClearUpdates();  // it has not been placed yet
    if (source.updatesVariables && EmbedCount(member->text) > 0) {
        auto [lowest, highest] = *EmbedRange(member->text);
        // The whole span of ids gets triggers, gaps included: 3 to 5 attaches 3, 4 and 5. As id is
        // an int, the loop also ends when highest is the largest uint16_t.
        for (int id = lowest; id <= highest; ++id) {
            AttachIconTrigger(TriggerKind::kDisplay, source.icon, static_cast<uint16_t>(id));
        }
    }
    made = std::move(member);
    return ErrorCode::kOk;
}

// --- Scripts ---

std::string GetDispText(NodeId icon, int32_t number) {
    // An icon linked to a library gives an empty text, as does a number outside 1 to the count of
    // texts.
    if (NodeGetLibraryLink(icon) != 0) return {};
    std::vector<std::string> texts = IconTexts(icon, EmbeddedValues::kAsStored);
    return number >= 1 && number <= std::ssize(texts) ? texts[number - 1] : std::string();
}

std::string DisplayText(NodeId icon) {
    std::string all;
    for (const std::string& text : IconTexts(icon, EmbeddedValues::kAsStored)) all += text + '\r';
    if (!all.empty()) all.pop_back();
    return all;
}

constexpr FunctionHandler kFunctions[] = {
    FUNCTION_ROW("GetDispText", GetDispText(static_cast<NodeId>(arguments.Integer(0)), arguments.Integer(1))),
    FUNCTION_ROW("OldStyleScrollBars", (SetScrollBarStyle(ScrollBarStyle::kOld), 1)),
};

constexpr VariableHandler kVariables[] = {VARIABLE_ROW("DisplayText", DisplayText(call.icon))};

}  // namespace

void TextMember::Draw(Canvas& canvas, DrawPasses passes) {
    TextObject::Draw(canvas, passes);
    // Inverts on top of the text just drawn, and only where it was redrawn; inverting older pixels
    // a second time would turn them back to normal.
    if (inverted_ && redrawSelf.SelectClip(bounds, canvas)) TextEditInvertRange(text, canvas, pressed_);
}

// --- Hot text ---

// The very edge between two runs counts only when they answer alike.
std::optional<int> TextMember::TextPositionAt(Point point) const {
    std::optional<int> position =
        TextVisibleRect(text).Contains(point) ? TextHitTest(text, point) : std::nullopt;
    // Position 0 has no run before it to compare. A point exactly on the edge between click text
    // and plain text gets no position, since their triggers differ.
    if (!position || *position == 0 || TextCaretRect(text, {*position}).left != point.x) return position;
    const TextStyle& before = TextEdStyleAt(text, *position - 1);
    const TextStyle& behind = TextEdStyleAt(text, *position);
    return before.hotTrigger == behind.hotTrigger && before.cursor == behind.cursor ? position : std::nullopt;
}

const TextStyle* TextMember::HotStyleAt(std::optional<int> position) const {
    const TextStyle* style = position ? &TextEdStyleAt(text, *position) : nullptr;
    return style && style->Defines(kStyleHotText) ? style : nullptr;
}

bool TextMember::IsOnPressedText(Point point) const {
    return pressed_.Contains(TextPositionAt(point).value_or(-1));
}

std::optional<ObjectCursor> TextMember::CursorAt(Point point) {
    std::optional<int> position = TextPositionAt(point);
    const TextStyle* style = HotStyleAt(position);
    if (style == nullptr) return std::nullopt;
    if (style->hotTrigger == HotTrigger::kRollover) {
        rolloverSeen = true;
        // The flag is set before the link is followed, so a search made meanwhile does not follow
        // it again. Moving straight from one rollover text onto another sets off only the first.
        if (!std::exchange(rolloverActive, true)) FollowHotText(*position);  // nothing is pressed
        return std::nullopt;
    }
    if (!style->Defines(kStyleCursor) || style->cursor == 0) return std::nullopt;
    return ObjectCursor{style->cursor, text.styleSlot};
}

bool TextMember::MouseDown(Point point, bool doubleClick) {
    SetClickedTextVariables(point);
    std::optional<int> position = TextPositionAt(point);
    const TextStyle* style = HotStyleAt(position);
    // A single click on double-click text, or the reverse, is handled like one on plain text; the
    // variables for scripts are set by then.
    if (style == nullptr ||
        style->hotTrigger != (doubleClick ? HotTrigger::kDoubleClick : HotTrigger::kClick)) {
        return TextObject::MouseDown(point, doubleClick);
    }
    PressHotText(*position);
    return true;
}

void TextMember::MouseDragged(Point point) { InvertHotText(IsOnPressedText(point)); }

// The hit test and the end of the inversion need pressed_, since InvertHotText redraws that span,
// so it is cleared only after them. It has to be cleared before the link is followed. A release
// elsewhere follows nothing.
void TextMember::MouseUp(Point point) {
    bool follows = IsOnPressedText(point);
    InvertHotText(false);
    TextRange span = std::exchange(pressed_, {});
    if (follows) FollowHotText(span.start);
}

void TextMember::SetClickedTextVariables(Point point) const {
    constexpr size_t kWordSize = 410;
    std::optional<TextHitInfo> hit = TextEditHitInfo(text, point);
    if (!hit) return;
    for (uint16_t variable : {VariableId("LineClicked"), VariableId("LastLineClicked")})
        KeepVariable(variable, hit->line);
    for (uint16_t variable : {VariableId("ParagraphClicked"), VariableId("LastParagraphClicked")}) {
        KeepVariable(variable, hit->paragraph);
    }
    // A click that meets no word still sets line and paragraph, while the word variables keep
    // their earlier values.
    if (hit->word.empty()) return;
    for (uint16_t variable : {VariableId("WordClicked"), VariableId("LastWordClicked")}) {
        KeepVariable(variable, StrCopyBounded(hit->word, kWordSize));
    }
}

void TextMember::PressHotText(int position) {
    if (!TextEdStyleAt(text, position).Defines(kStyleHighlights)) return FollowHotText(position);
    // An earlier span must be redrawn as normal before pressed_ takes the new one.
    InvertHotText(false);
    pressed_ = TextEdHotTextSpanAt(text, position).value_or(TextRange());
    InvertHotText(!pressed_.empty());
}

void TextMember::InvertHotText(bool inverted) {
    // Dragging about within the span changes nothing and so costs no redraw.
    if (std::exchange(inverted_, inverted) == inverted) return;
    NoteTextChanged(text, pressed_);
    TextObjRecalc();
    ScreenUpdateNow();
}

void TextMember::FollowHotText(int position) {
    TextRange span = TextEdHotTextSpanAt(text, position).value_or(TextRange());
    KeepVariable(VariableId("HotTextClicked"), std::string(TextEditRange(text, span)));
    DisplayObjectPtr self = shared_from_this();  // the link may erase it
    if (std::optional<HotTextLink> link = BeginHotTextLink(icon, text, span)) NavigateBy(*link);
}

void TextMember::ShowSearchHighlight(bool on) {
    FoundRanges found = on ? HighlightedRanges(icon, index, text.text) : FoundRanges();
    bool wasShown = std::ranges::count(text.spans, SpanKind::kHighlight, &TextSpan::kind) > 0;
    // Turning the highlight off goes on only if there is one to remove.
    if (found.ranges.empty() && (on || !wasShown)) return;
    // Places were found in the text with its present values, which it need not show yet.
    if (on && !found.byWords) Refresh(icon);
    // Clears the entire text first, so that places from an earlier search do not stay lit beside
    // the new ones.
    TextEditHighlightRange(text, {0, kLongestText}, std::nullopt);
    for (TextRange range : found.ranges) TextEditHighlightRange(text, range, SearchHighlightValue());
    if (found.byWords) TextScrollToLine(text, TextLineAt(text, found.ranges.front().start));
    TextObjRecalc();
}

void BeginRolloverPass() { rolloverSeen = false; }
// Keeps the flag only if this pass met rollover text. Entering such text follows it and sets
// rolloverActive; staying there finds the flag set and does nothing; a pass elsewhere leaves
// rolloverSeen false and clears it, so that the next entry follows again.
void EndRolloverPass() { rolloverActive = rolloverActive && rolloverSeen; }

// --- The learner's records ---

void TextMember::Save(ByteWriter& out) const {
    TextObject::Save(out);
    out.U32(icon);
    out.I32(index);
}

// Reads in the order in which Save writes. A press under way is not saved.
bool TextMember::Restore(ByteReader& in) {
    if (!TextObject::Restore(in)) return false;
    icon = in.U32();
    index = in.I32();
    text.styleSlot = SlotOf(ResolveIconLink(icon));  // its library may lie in another slot this time
    return in.ok();
}

void StartTextMembers() {
    SetMemberMaker(MemberKind::kText, CreateTextMember);
    // An empty member will do here, as Restore fills it in; CreateTextMember works from a
    // MemberSource instead.
    SetObjectMaker(ObjectClass::kText, []() -> DisplayObjectPtr { return std::make_shared<TextMember>(); });
    SetFunctionHandlers(kFunctions);
    SetVariableHandlers(kVariables);
}

}  // namespace player
