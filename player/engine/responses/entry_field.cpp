/*
 * Runs the field in which the learner types the answer to an interaction. Keys reach the field
 * object, which edits its text, copies what was typed into the interaction's EntryText variable
 * and raises an event; an end key, or a full field if so set, then has the answer judged. The
 * functions after the class create, move and switch the field by its interaction's id and look it
 * up anew instead of keeping a pointer. `takesInput` must be on before the field accepts the
 * keyboard. The script's clipboard functions work on the same object.
 */
#include "player/engine/responses/entry_field.h"

#include <algorithm>
#include <utility>

#include "platform/system/codepage.h"
#include "player/core/str.h"
#include "player/display/drawing/symbols.h"
#include "player/engine/presentation/presentation.h"
#include "player/engine/responses/hot_keys.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/judging.h"
#include "player/engine/responses/keys.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/triggers.h"
#include "player/engine/walk/kernel.h"
#include "player/engine/walk/script_host.h"
#include "player/script/language/function_table.h"
#include "player/script/language/property_value.h"
#include "player/script/language/variable_table.h"
#include "player/text/editing/text_input.h"
#include "player/text/editing/text_layout.h"
#include "player/text/editing/text_object.h"
#include "player/text/editing/text_scroll.h"

namespace player {

namespace {

constexpr ObjectKind kField = ObjectKind::kEntryField;
constexpr int kNarrowest = 5;
constexpr int kMarkerDistance = 20;

// The virtual bit keeps a key apart from a character of the same number: F1 and the letter p are
// both 0x70.
KeyCode CodeOf(const ObjectKey& key) {
    return (key.virtualKey != 0 ? kKeyVirtual | key.virtualKey : key.character) |
           (key.shift ? kKeyShift : 0) | (key.control ? kKeyCtrl : 0) | (key.alt ? kKeyAlt : 0);
}

class TextFieldObject final : public TextObject {
 public:
    bool takesInput = false;  // `text.active` is whether it has the keyboard as well
    bool showsMarker = false;
    bool showsFrame = false;

    NodeId interaction() const { return TrailerOf(*this).icon; }

    void SetLook(bool& look, bool shown) {
        if (std::exchange(look, shown) != shown) InvalidateBelow();
    }

    // Leaves the caret behind the new text. Commit is not called, so this alone does not change
    // the EntryText variable.
    void Replace(std::string_view characters) {
        TextEditSelect(text, 0, text.length());
        TextEditReplaceSelection(text, characters);
        Select(text.length());
    }

    void Select(int from) {
        TextEditSelect(text, from, text.length());
        text.anchor = {text.selection.start, text.selection.start};
        TextObjRecalc();
    }

    void Commit() {
        TextObjRecalc();
        CommitEntryText(interaction());
    }

    Rect Enlarged(const Rect& rect) const {
        return {rect.left, rect.top, rect.left + std::max(rect.width(), kNarrowest),
                rect.top + std::max(rect.height(), LineHeight() + 2)};
    }

    // --- Drawing ---

    void Draw(Canvas& canvas, DrawPasses passes) override {
        TextObject::Draw(canvas, passes);
        if (!redrawSelf.SelectClip(Frame(), canvas)) return;
        if (showsMarker) {
            DrawSymbolColored(canvas, MarkSymbol::kEntryMarker, platform::kBlack,
                              {bounds.left - kMarkerDistance, bounds.top + LineHeight() / 2});
        }
        if (showsFrame) canvas.FrameRect(bounds.Inset(-1, -1), platform::kBlack);
    }

    // Takes in the marker and the one-pixel frame, which Draw puts outside the bounds, whether
    // they show or not: {150, 150, 320, 168} gives {129, 149, 321, 169}.
    Rect Frame() const override {
        return {bounds.left - 1 - kMarkerDistance, bounds.top - 1, bounds.right + 1, bounds.bottom + 1};
    }

    void SetBounds(const Rect& rect, int = 0) override {
        text.viewRect = text.layoutRect = Enlarged(rect);
        text.layoutRect.bottom = kNoBottom;
        InvalidateTextLayout(text);
        static_cast<void>(LayoutTextEdit(text));
        text.changed = {};
        bounds = TextEdGetFrameRect(text);
        if (text.active) PlaceTextCaret(text);
    }

    // --- Pointer and keys ---

    bool HitTest(Point point) override { return takesInput && bounds.Contains(point); }

    bool MouseDown(Point point, bool doubleClick) override {
        if (!takesInput) return false;
        SetActiveIconObject(kField, interaction());
        TextEditClick(text, point, (GetModifierState() & kKeyShift) != 0, doubleClick);
        TextObjRecalc();
        return true;
    }

    void MouseDragged(Point point) override {
        TextEditDrag(text, point);
        TextObjRecalc();
    }

    bool Activate(bool hasKeyboard) override {
        if (hasKeyboard && !takesInput) return false;
        TextEditActivate(text, hasKeyboard);
        TextObjRecalc();
        return true;
    }

    bool Key(const ObjectKey& key) override {
        if (!takesInput) return false;
        if (key.kind == ObjectKey::Kind::kCharacter) return Type(static_cast<uint8_t>(key.character));
        if (key.kind == ObjectKey::Kind::kUp) return true;
        int editingKey = key.character == '\b' ? int{platform::kVkBack} : key.virtualKey;
        if (TextEditKey(text, editingKey, key.shift, key.control)) Commit();
        TextObjRecalc();
        // The edit is committed before this, so the answer judged is the one on display. The
        // character that belongs to the same key press is dropped, or it could still arrive after
        // the judging.
        if (IsEndKey(CodeOf(key))) {
            DropTypedCharacter();
            JudgeEnteredText();
        }
        return true;
    }

    // --- The learner's records ---

    ObjectClass objectClass() const override { return ObjectClass::kEntryField; }

    void Save(ByteWriter& out) const override {
        TextObject::Save(out);
        for (bool flag : {takesInput, showsMarker, showsFrame}) out.U8(flag);
        // The end that stays put goes first, then the one that moves: with 3 to 8 selected and 8
        // fixed, 3 + 8 - 8 gives 3. Restore needs this order to let the selection go on growing
        // from the same side.
        int fixed = TextEditFixedEnd(text), moving = text.selection.start + text.selection.end - fixed;
        for (int end : {fixed, moving}) out.U16(static_cast<uint16_t>(end));
    }

    bool Restore(ByteReader& in) override {
        if (!TextObject::Restore(in)) return false;
        for (bool* flag : {&takesInput, &showsMarker, &showsFrame}) *flag = in.U8() != 0;
        // Read in a statement of its own, because the order in which the arguments of one call are
        // evaluated is not fixed.
        int fixed = in.U16();
        TextEditSelect(text, fixed, in.U16());
        text.anchor = {fixed, fixed};
        return in.ok();
    }

 private:
    int LineHeight() const {
        constexpr int kWithoutStyle = 20;
        const TextStyle& style = TextEdStyleAt(text, 0);
        if (!style.inUse) return kWithoutStyle;
        LineMetrics metrics = GetStyleMetrics(style);
        return metrics.ascent + metrics.descent + metrics.leading;
    }

    bool IsEndKey(KeyCode key) const {
        KeySet keys;
        ParseKeyNames(interaction(), keys);
        // With no keys named, only a plain return ends the entry: shift, control or alt adds a bit
        // to the code and the comparison fails.
        return keys.Count() == 0 ? key == '\r' : KeyInList(key, keys);
    }

    bool Type(uint8_t character) {
        NodeId owner = interaction();
        // Characters of double-byte code pages arrive as two separate bytes. A pending lead byte
        // makes this one the second half, which must not be capitalised or taken for a key: 0x61
        // would turn into 0x41 and so into another character.
        bool isOwnByte = text.leadByte == 0;
        if (isOwnByte && BranchDataOf(owner).forceCaps && !IsLeadByte(character)) {
            character = platform::AnsiUpper(character);
        }
        if (isOwnByte && (character == '\t' || IsEndKey(character))) return false;
        int64_t longest = IconPropLong(owner, kFieldLengthExpression, INT16_MAX);
        auto isFull = [&] { return static_cast<int64_t>(StrLenChars(text.text)) >= longest; };
        // A full field still takes a character when something is selected, since that is replaced.
        // The length counts characters, not bytes. A character without room is swallowed, with
        // nothing committed.
        if ((isFull() && text.selection.empty()) || !TypeIfItFits(character)) return true;
        Commit();
        // The length is asked again after the change: with a limit of 4, the fourth character is
        // committed first and then judged with the other three.
        if (isFull() && Setting(owner, kFieldJudgesWhenFull)) JudgeEnteredText();
        return true;
    }

    bool TypeIfItFits(uint8_t character) {
        TextEditState before = text;
        if (!TextEditTypeChar(text, character)) return false;
        // The text is typed first and measured afterwards. For a top of 150, a bottom of 168 and a
        // line height of 16, the limit is the larger of 168 and 174: one line ending at 166 fits,
        // a second ending at 182 is undone.
        if (TextBottom(text) <= std::max<int>(bounds.bottom, bounds.top + LineHeight() + LineHeight() / 2))
            return true;
        text = std::move(before);
        // The copy may hold the lead byte of the refused character; left there, it would claim the
        // next byte as its second half.
        text.leadByte = 0;
        PlaceTextCaret(text);
        return false;
    }
};

std::shared_ptr<TextFieldObject> FieldOf(NodeId interaction) {
    return std::dynamic_pointer_cast<TextFieldObject>(FindIconObject(kField, interaction));
}

Rect FieldRect(NodeId interaction) {
    constexpr int kFarthest = 8000;  // sums stay within a coordinate
    Rect stored = StoredFieldRect(interaction);
    auto value = [=](uint16_t expression, int missing) {
        return std::clamp(IconPropLong(interaction, expression, missing), -kFarthest, kFarthest);
    };
    // Width and height count from the computed corner, not from the stored right and bottom: a
    // left of 200 alone turns {150, 150, 320, 168} into {200, 150, 370, 168}. With each value held
    // within 8000, a sum is at most 16000. Too small a height is left to Enlarged.
    int left = value(kFieldLeftExpression, stored.left), top = value(kFieldTopExpression, stored.top);
    return {left, top, left + std::max(value(kFieldWidthExpression, stored.width()), kNarrowest),
            top + value(kFieldHeightExpression, stored.height())};
}

// --- The clipboard ---

// Taking a response takes the keyboard from the field, but a response whose script copies or pastes still means it. A
// field that its interaction has left behind as a plain display has a sequence number.
std::shared_ptr<TextFieldObject> FieldForClipboard() {
    IconObjectRef focus = GetActiveIconObject();
    // A field is searched for only when nothing has the keyboard; another kind of object that has
    // it ends the matter. The walk stops at the first object for which isOther is false.
    if (focus.icon != 0) return focus.kind == kField ? FieldOf(focus.icon) : nullptr;
    auto isOther = [](DisplayObject& object) {
        return TrailerOf(object).kind != kField || TrailerOf(object).sequence != 0;
    };
    return std::dynamic_pointer_cast<TextFieldObject>(ForEachIconObject(isOther, true));
}

template <void (*kCommand)(TextEditState&)>
ScriptValue OnField(const CallArguments&) {
    if (auto field = FieldForClipboard()) {
        kCommand(field->text);
        field->Commit();
    }
    return 0;
}

void Copy(TextEditState& text) { TextEditCopy(text); }

void Cut(TextEditState& text) {
    TextEditCopy(text);
    // Without a selection the delete key would take the character after the caret.
    if (!text.selection.empty()) TextEditKey(text, platform::kVkDelete);
}

constexpr FunctionHandler kFunctions[] = {
    {FunctionId("TextCopy"), OnField<Copy>},
    {FunctionId("TextCut"), OnField<Cut>},
    {FunctionId("TextPaste"), OnField<TextEditPaste>},
};

VariablePlace* EntryTextPlace(NodeId interaction) {
    return RunVariables().FindPlace(interaction, interaction, VariableId("EntryText"));
}

}  // namespace

Rect StoredFieldRect(NodeId interaction) {
    constexpr Rect kUsual = {150, 150, 320, 168};
    return WorldReadNodeObject(interaction, kFieldRectItem).value_or(kUsual);
}

void CreateTextField(NodeId interaction) {
    PlaceTextField(interaction);
    // A field still on display is used again with its text selected; a new one is made only when
    // there is none.
    if (ActivateField(interaction, false, true)) return;
    Rect rect = FieldRect(interaction);
    auto field = std::make_shared<TextFieldObject>();
    if (!field->TextObjCreate(WorldGetNodeItemPtr(interaction, kFieldTextItem), SlotOf(interaction))) {
        field->text = TextEditState(rect, SlotOf(interaction));
    }
    DetachTextScroll(field->text);
    field->text.wantsScrollBar = field->autoHeight = false;
    // Comes after the text and its styles are in place, since Enlarged measures the style of the
    // first character.
    field->SetBounds(rect);
    field->showsMarker = Setting(interaction, kFieldShowsMarker);
    field->takesInput = !RunIsPaused();
    field->showsFrame = RunIsPaused();
    int32_t layer = IconPropInt(interaction, kLayerExpression);
    if (AddIconObject(field, kField, interaction, PassOfLayer(layer), layer))
        SetActiveIconObject(kField, interaction);
}

void PlaceTextField(NodeId interaction) {
    auto field = FieldOf(interaction);
    if (!field) return;
    // Compared in its enlarged form, as SetBounds stores it; a rectangle too small for a line
    // would otherwise look changed each time. The old place is invalidated before the move, the
    // new one after it.
    Rect rect = field->Enlarged(FieldRect(interaction));
    if (rect == field->text.viewRect) return;
    field->InvalidateBelow();
    field->SetBounds(rect);
    field->InvalidateSelf();
}

bool ActivateField(NodeId interaction, bool keepsText, bool takesFocus) {
    auto field = FieldOf(interaction);
    if (!field) return false;
    // Must come before the keyboard is given, which Activate refuses otherwise.
    field->takesInput = true;
    if (!keepsText) field->Select(0);
    ResetIconObjectLayer(kField, interaction);
    if (Setting(interaction, kFieldShowsMarker)) field->SetLook(field->showsMarker, true);
    if (takesFocus || GetActiveIconObject().icon == 0) SetActiveIconObject(kField, interaction);
    return true;
}

void DeactivateField(NodeId interaction) {
    auto field = FieldOf(interaction);
    if (!field) return;
    field->takesInput = false;
    field->Activate(false);
    if (GetActiveIconObject() == IconObjectRef{interaction, kField}) ClearActiveIconObject();
}

void SetFieldMarker(NodeId interaction, bool shown) {
    if (auto field = FieldOf(interaction)) field->SetLook(field->showsMarker, shown);
}

void SetFieldFrame(NodeId interaction, bool shown) {
    if (auto field = FieldOf(interaction)) field->SetLook(field->showsFrame, shown);
}

void PauseField(NodeId interaction, bool resumes) {
    if (!resumes) {
        DeactivateField(interaction);
        ResetIconObjectLayer(kField, interaction);
    } else if (WaitingInteraction() == interaction) {
        // Only the field of the interaction that waits takes input again, with its text and
        // selection left as they were.
        ActivateField(interaction, true, true);
    }
}

void SetFieldText(NodeId interaction, std::string_view text) {
    if (auto field = FieldOf(interaction)) field->Replace(text);
}

bool CommitEntryText(NodeId interaction) {
    auto field = FieldOf(interaction);
    if (field) SetEntryTextItem(interaction, field->text.text);
    return field && field->text.length() != 0;
}

std::string EntryTextOf(NodeId interaction) {
    const VariablePlace* place = EntryTextPlace(interaction);
    return place != nullptr && place->value.IsString() ? std::string(place->value.text()) : std::string();
}

void SetEntryTextItem(NodeId interaction, std::string_view text) {
    if (VariablePlace* place = EntryTextPlace(interaction)) place->value = text;
    // Raised even when there is no variable to write to.
    RaiseEvent(EngineEvent::kEntryText, interaction);
}

void StartEntryFields() {
    SetObjectMaker(ObjectClass::kEntryField,
                   []() -> DisplayObjectPtr { return std::make_shared<TextFieldObject>(); });
    SetFunctionHandlers(kFunctions);
}

}  // namespace player
