// The stored form: a block { u32 0, u16 record }, and in the record a TaggedItemList with two items for an interaction
// (see ItemOf): its input, and a list that has an IdSet of words for each of its text responses. An input:
//
//      0  u16 kind, u32 target, u32 0      10  click, u16 double, u32 key
//     20  drop, u32 icon and u16 kind of the object                            30  ten zeros
#include "player/engine/responses/judging.h"

#include <map>
#include <utility>

#include "player/core/item_list.h"
#include "player/display/objects/object_codec.h"
#include "player/engine/responses/arming.h"
#include "player/engine/responses/entry_field.h"
#include "player/engine/responses/interaction.h"
#include "player/engine/responses/response_areas.h"
#include "player/engine/responses/state_record.h"
#include "player/engine/state/branch_data.h"
#include "player/engine/state/run_state.h"
#include "player/engine/state/triggers.h"
#include "player/script/language/variable_table.h"

namespace player {

namespace {

// An entry exists only while the response last taken by judging goes on judging; JudgeInteraction
// removes it in the other cases. The entry text is not in it, and is fetched anew when the input
// is used again.
std::map<NodeId, JudgeRecord> inputs;                       // by interaction
// Kept apart from the inputs, as the words must outlast tries that match nothing. They go for a
// whole interaction at once, in JudgeDeleteWordSets.
std::map<NodeId, std::map<NodeId, MatchedWords>> wordSets;  // by interaction and response

// --- One response ---

bool IsClickable(unsigned kind) { return kind == kHotSpotResponse || kind == kHotObjectResponse; }

// The kind whose handler tests a response for an input; nothing when the one has no use for the other.
std::optional<ResponseKind> KindOfTest(ResponseKind response, ResponseKind input) {
    bool isTyped = input == kKeypressResponse || input == kTextEntryResponse;
    // Conditions and limits of tries do not depend on what the learner did, so any input makes
    // their own handler test them.
    if (response == kConditionalResponse || response == kTriesLimitResponse) return response;
    if (isTyped && response == kTextEntryResponse) return response;
    // A typed key can take a button or a hot spot too, and the keypress test decides that. A drop
    // offered to a button gets as far as the end and finds no test.
    if (isTyped && (response == kKeypressResponse || response == kButtonResponse || IsClickable(response))) {
        return kKeypressResponse;
    }
    // A click comes in as kHotSpotResponse, so a hot object has to accept that kind besides its
    // own.
    if (response == input || (input == kHotSpotResponse && response == kHotObjectResponse)) return response;
    return std::nullopt;
}

ResponseKind KindOf(NodeId response) { return static_cast<ResponseKind>(NodeGetKind(response)); }

// With `countsTry` the response sees the try that is being judged among those of its interaction.
bool Matches(NodeId response, JudgeRecord& input, bool countsTry) {
    std::optional<ResponseKind> test = KindOfTest(KindOf(response), input.kind);
    if (!test) return false;
    // The bool becomes 0 or 1. With two tries counted so far, a limit of tries or a text response
    // sees 3 while it is tested, and the count is 2 again afterwards. Clicks and keys are tested
    // without this.
    uint32_t ahead = countsTry && !IsClickable(*test) && test != kKeypressResponse;
    NodeId interaction = NodeGetParent(response);
    if (ahead != 0) ChangeBranchData(interaction).count += ahead;
    // The handler reads the kind of its test from the input. The given kind is put back below, or
    // the next response would be judged by the test of this one.
    ResponseKind kind = std::exchange(input.kind, *test);
    // The handler is asked first, and its match counts only if the response is active. A button or
    // menu test by kButtonResponse is exempt from that second condition, but a button that is
    // tested by a key is not.
    bool matches = CallResponseHandler(response, {ResponseMsg::kMatchTest, &input}) &&
                   (test == kButtonResponse || ResponseIsActive(response));
    input.kind = kind;
    if (ahead != 0) ChangeBranchData(interaction).count -= ahead;
    return matches;
}

// --- A pass over several ---

class JudgeSearch {
 public:
    // An object serves one pass, as the candidate and the result build up over the calls. It has
    // its own copy of the input because Matches changes the kind for a while.
    JudgeSearch(JudgeRecord input, bool countsTry) : input_(std::move(input)), countsTry_(countsTry) {}

    const std::optional<JudgeResult>& result() const { return result_; }

    // False when the pass is over.
    bool TestResponse(NodeId response) {
        ResponseKind kind = KindOf(response);
        // No match normally means going on. In the case below the pass ends with no result, even
        // if a candidate was found, so that no later response takes the click.
        if (!Matches(response, input_, countsTry_)) {
            // A click on what is to be dropped here begins a drag.
            return !(IsClickable(input_.kind) && kind == kTargetAreaResponse && input_.object.icon != 0 &&
                     DropObjectOf(response) == input_.object);
        }
        // These matches wait for a later one. A text response is among them when a single key was
        // pressed, since the text is not entered yet.
        bool isDeferred = kind == kConditionalResponse || kind == kTriesLimitResponse ||
                          (kind == kTextEntryResponse && input_.kind == kKeypressResponse);
        // An entered text waits for nothing: a true condition or a reached limit that comes first
        // in the order is then taken at once.
        if (isDeferred && input_.kind != kTextEntryResponse) {
            // The first candidate stays, later ones are passed over. A perpetual condition never
            // becomes one. If the pass ends without another match, the candidate is dropped and
            // there is no result.
            if (candidate_ == 0 && !(kind == kConditionalResponse && ResponseIsPerpetual(response)))
                candidate_ = response;
            return true;
        }
        // The response that is taken and the one that shows being pressed may differ: with a
        // reached limit A before a matching hot spot B that highlights, taken is A and track is B.
        bool isTracked = IsClickable(kind) && Setting(response, kHotHighlights);
        result_ = {candidate_ != 0 ? candidate_ : response, isTracked ? response : 0};
        return false;
    }

 private:
    JudgeRecord input_;
    bool countsTry_;
    NodeId candidate_ = 0;  // the first match that waits for a later one
    std::optional<JudgeResult> result_;
};

// No try is counted for the tests here, as these responses belong to interactions that are not
// waiting.
std::optional<JudgeResult> JudgePerpetual(const JudgeRecord& input, NodeId waiting) {
    JudgeSearch search(input, false);
    for (NodeId response : PerpetualResponses()) {
        // Hot spots and hot objects are offered without being armed, but Matches still wants them
        // active. Responses of the waiting interaction are skipped, because JudgeInteraction walks
        // all its children in their order.
        bool isLive = IsClickable(KindOf(response)) || ResponseIsArmed(response);
        if (isLive && NodeGetParent(response) != waiting && !search.TestResponse(response)) break;
    }
    return search.result();
}

// Perpetual responses are left out.
std::optional<JudgeResult> JudgeInteraction(NodeId interaction, const JudgeRecord& input) {
    // The text goes into a copy only, so that the input that is kept below stays without it.
    JudgeRecord withText = input;
    if (input.kind == kTextEntryResponse || input.kind == kKeypressResponse)
        withText.text = EntryTextOf(interaction);
    JudgeSearch search(std::move(withText), true);
    NodeForEachChild(interaction, NodeWalk::kChildren,
                     [&](NodeId response) { return search.TestResponse(response); });
    // JudgeFindNextResponse needs the input only after a response that continues. In all other
    // cases, also when nothing matched, an older input is removed so that it cannot be judged
    // again.
    if (search.result() && ResponseBranchOf(search.result()->taken) == ResponseBranch::kContinue) {
        inputs[interaction] = input;
    } else {
        JudgeForgetRecord(interaction);
    }
    return search.result();
}

// Unlike JudgeFindResponse, this takes the response it finds, and counts the try.
bool JudgeText(NodeId interaction) {
    std::optional<JudgeResult> found = JudgeInteraction(interaction, {.kind = kTextEntryResponse});
    if (found) LeaveInteractionIcon(found->taken, true);
    return found.has_value();
}

// --- The run state ---

// An item's id has the bit kWordsItem for the words; the number's own bit of that value moves up.
constexpr uint16_t kWordsItem = 0x4000, kLowBits = kWordsItem - 1;
// Number 0x4005 becomes item 0x8005, which leaves bit 0x4000 free; the words of that interaction
// are then item 0xC005.
constexpr uint16_t ItemOf(NodeId interaction) {
    return static_cast<uint16_t>((NumberOf(interaction) & kLowBits) | (NumberOf(interaction) & kWordsItem)
                                                                          << 1);
}
// The reverse of ItemOf, for both items: 0x8005 and 0xC005 give number 0x4005. The slot is not
// stored, and is taken to be kPieceSlot.
constexpr NodeId InteractionOf(uint16_t item) {
    return MakeId(kPieceSlot, (item & kLowBits) | (item >> 1 & kWordsItem));
}

// Order and widths must stay in step with ReadInput and the table at the top. The text and the
// event of the input are left out.
Bytes StoreInput(const JudgeRecord& input) {
    ByteWriter out;
    out.U16(input.kind);
    out.U32(input.target);
    out.U32(0);
    SavePoint(input.click, out);
    out.U16(input.doubleClick);
    out.U32(input.key);
    SavePoint(input.drop, out);
    out.U32(input.object.icon);
    out.U16(static_cast<uint16_t>(input.object.kind));
    out.Zeros(10);
    return out.Take();
}

JudgeRecord ReadInput(ByteReader in) {
    JudgeRecord input;
    input.kind = static_cast<ResponseKind>(in.U16());
    input.target = in.U32();
    in.Skip(sizeof(uint32_t));
    input.click = RestorePoint(in);
    input.doubleClick = in.U16() != 0;
    input.key = in.U32();
    input.drop = RestorePoint(in);
    // Braces evaluate from left to right, so the icon is read before the kind. As arguments of a
    // plain call the two reads would have no fixed order.
    input.object = {in.U32(), static_cast<ObjectKind>(in.U16())};
    return input;
}

// Words of alternatives beyond the 63rd have no stored form.
Bytes StoreWords(const std::map<NodeId, MatchedWords>& sets) {
    TaggedItemList list;
    for (const auto& [response, words] : sets) {
        IdSet stored;
        for (uint32_t word : words.values()) {
            // Cutting a larger value to 16 bits would turn it into another word: 65541 would come
            // back as 5.
            if (word <= UINT16_MAX) stored.Add(static_cast<uint16_t>(word));
        }
        // A response without storable words gets no item at all.
        if (stored.Count() != 0) ItemSet(list, NumberOf(response), stored.Stored());
    }
    return list.bytes();
}

// Adding through the maps creates the sets as needed, so a response without stored words has none
// until JudgeWordSet asks for it.
void ReadWords(NodeId interaction, std::span<const uint8_t> item) {
    const TaggedItemList list(Bytes(item.begin(), item.end()));
    ItemListForEach(list, [=](uint16_t response, std::span<const uint8_t> data) {
        const IdSet stored(data);
        for (uint16_t word : stored.values()) wordSets[interaction][MakeId(kPieceSlot, response)].Add(word);
        return true;
    });
}

void Clear() {
    inputs.clear();
    wordSets.clear();
}

bool Read(Bytes stored) {
    const TaggedItemList list(std::move(stored));
    // Items may come in any order, as each tells by its bit kWordsItem what it holds. They are
    // added to the maps, which are not cleared here.
    ItemListForEach(list, [](uint16_t item, std::span<const uint8_t> data) {
        if ((item & kWordsItem) != 0) {
            ReadWords(InteractionOf(item), data);
        } else {
            inputs[InteractionOf(item)] = ReadInput(ByteReader(data));
        }
        return true;
    });
    return true;
}

Bytes Write() {
    TaggedItemList list;
    for (const auto& [interaction, input] : inputs)
        ItemSet(list, ItemOf(interaction), StoreInput(input), true);
    for (const auto& [interaction, sets] : wordSets) {
        // The added bit keeps this item from replacing the input of the same interaction.
        ItemSet(list, ItemOf(interaction) | kWordsItem, StoreWords(sets), true);
    }
    return list.bytes();
}

}  // namespace

std::optional<JudgeResult> JudgeFindResponse(const JudgeRecord& input) {
    NodeId waiting = WaitingInteraction();
    // What stands in the field is taken over first, as judging reads the entry text of the
    // interaction and not the field.
    if (waiting != 0) CommitEntryText(waiting);
    if (std::optional<JudgeResult> found = JudgePerpetual(input, waiting)) {
        // The response comes from elsewhere, so the input that the waiting interaction had kept no
        // longer belongs to its last response.
        JudgeForgetRecord(waiting);
        return found;
    }
    return waiting != 0 ? JudgeInteraction(waiting, input) : std::nullopt;
}

bool JudgeEnteredText() {
    NodeId interaction = WaitingInteraction();
    if (interaction == 0) return false;
    CommitEntryText(interaction);
    if (JudgeText(interaction)) return true;
    // Matches only lent the try for its tests. A text that matches nothing is counted for good
    // here, and the field is then made ready for another one.
    ++ChangeBranchData(interaction).count;
    RaiseEvent(EngineEvent::kInteraction, interaction);
    ActivateField(interaction, false, true);
    return false;
}

bool JudgeJudgeString(NodeId interaction) {
    std::string text = ValueToString(GetSysVarValue(interaction, 0, VariableId("JudgeString")));
    // An empty JudgeString means that there is nothing to judge; the entry text stays as it is.
    if (text.empty()) return false;
    // JudgeInteraction takes its text from the entry text, so the string has to be put there
    // first.
    SetEntryTextItem(interaction, text);
    return JudgeText(interaction);
}

NodeId JudgeFindNextResponse(NodeId interaction, NodeId response) {
    auto stored = inputs.find(interaction);
    // Nothing is kept unless the last response continued, so there is no next one to look for.
    if (stored == inputs.end()) return 0;
    JudgeRecord input = stored->second;
    input.text = EntryTextOf(interaction);
    const ResponseKind given = input.kind;
    bool isPointed = IsClickable(given) || given == kTargetAreaResponse;
    return NodeForEachChild(response, NodeWalk::kNextSiblings, [&](NodeId next) {
        // KindOfTest finds no test for a click or a drop on a text response. Offered as an entered
        // text instead, it is judged by what has been typed so far. Each round sets the kind
        // again.
        input.kind = isPointed && KindOf(next) == kTextEntryResponse ? kTextEntryResponse : given;
        // The walk ends at the first match, conditions and limits included: nothing waits for a
        // later match here, and no extra try is lent.
        return !Matches(next, input, false);
    });
}

NodeId JudgeTriesLimits(NodeId interaction) {
    const JudgeRecord input = {.kind = kTriesLimitResponse};
    // Starts behind the response that the interaction took last. The handler is called directly,
    // so the limits see the count as it stands, without the extra one of Matches.
    return NodeForEachChild(BranchDataOf(interaction).value, NodeWalk::kNextSiblings, [&](NodeId next) {
        return KindOf(next) != kTriesLimitResponse || !ResponseIsActive(next) ||
               !CallResponseHandler(next, {ResponseMsg::kMatchTest, &input});
    });
}

void JudgeForgetRecord(NodeId interaction) { inputs.erase(interaction); }

// Makes an empty set on first use. The parent is the outer key, which lets an interaction drop the
// words of all its responses in one step.
MatchedWords& JudgeWordSet(NodeId response) { return wordSets[NodeGetParent(response)][response]; }

void JudgeDeleteWordSets(NodeId interaction) { wordSets.erase(interaction); }

void StartJudging() { SetRunStateHandler(RunStateModule::kJudging, OneRecordHandler<Clear, Read, Write>()); }

}  // namespace player
