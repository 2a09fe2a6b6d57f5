// Outside code that drives the player: it sends requests, serves display objects, and makes a partner window. What it
// sees goes into a log, which the function Seen hands to the script.
#include <cstring>
#include <string>
#include <vector>

#include "outside/functions.h"
#include "outside/partner.h"
#include "outside/requests.h"

namespace {

const Q6Services* services = nullptr;
Q6Window player = 0, partner = 0;
std::string seen;
int busyAnswers = 0;

void See(const std::string& text) { seen += text + ";"; }
std::string Text(intptr_t number) { return std::to_string(number); }

char* BlockOf(const std::string& text) {
    return static_cast<char*>(std::memcpy(services->newBlock(text.size() + 1), text.data(), text.size()));
}

intptr_t Ask(uint32_t request, const void* record, uintptr_t wParam = 0) {
    return services->sendMessage(player, request, wParam, reinterpret_cast<intptr_t>(record));
}

char* Report(intptr_t status, const Q6Value& value) {
    if (status != 0) return BlockOf("error " + Text(status));
    if (value.kind == kQ6Integer) return BlockOf("integer " + Text(value.as.integer));
    if (value.kind == kQ6Real) return BlockOf("real " + std::to_string(value.as.real));
    char* report = BlockOf(std::string("text ") + value.as.text);
    services->freeBlock(value.as.text);
    return report;
}

// --- The partner ---

struct Record {
    Q6CallHead head;
    Q6Slot slots[3];
    char texts[200];

    void SetText(int n, uint8_t type, const char* text) {
        slots[n].type = type;
        slots[n].as.text = {kQ6TextInRecord, 0, static_cast<uint32_t>(std::strlen(text) + 1),
                            offsetof(Record, texts)};
        std::strncpy(texts, text, sizeof(texts) - 1);
    }
    intptr_t Send(uintptr_t kind, Q6Window sender, uint32_t size = sizeof(Record)) {
        head.size = size;
        Q6CopyData data = {kind, size, this};
        return Ask(kQ6CopyData, &data, sender);
    }
};

std::string Describe(const Q6CallHead& head) {
    const auto* bytes = reinterpret_cast<const char*>(&head);
    std::string text;
    for (int n = 0; n < head.slots; ++n) {
        const Q6Slot& slot = reinterpret_cast<const Q6Slot*>(bytes + sizeof(head))[n];
        text += " " + Text(slot.type) + ":";
        text += slot.type == kQ6SlotInteger ? Text(slot.as.integer)
                : slot.type == kQ6SlotReal  ? std::to_string(slot.as.real)
                                            : bytes + slot.as.text.offset;
    }
    return text;
}

Record nextAnswer;

intptr_t PartnerProcedure(Q6Window window, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    if (message == kQ6RelayBegins) See("relay");
    if (message != kQ6CopyData) return services->defaultWindowProcedure(window, message, wParam, lParam);
    if (busyAnswers > 0 && busyAnswers--) return kQ6Busy;
    const auto& data = *reinterpret_cast<const Q6CopyData*>(lParam);
    const auto& head = *static_cast<const Q6CallHead*>(data.record);
    See((data.kind == kQ6Call ? "call" : "answer " + Text(head.functionOrStatus)) + Describe(head));
    if (data.kind != kQ6Call) return 0;
    std::memcpy(nextAnswer.head.token, head.token, sizeof(head.token));
    return nextAnswer.Send(kQ6Answer, window);
}

}  // namespace

Q6_EXPORT void q6_attach(const Q6Services* given) { services = given; }
Q6_EXPORT void Meet(const Q6Context* context) { player = context->window; }
Q6_EXPORT char* Seen() { return BlockOf(std::exchange(seen, "")); }

// --- Requests ---

Q6_EXPORT intptr_t Request(uint16_t request, intptr_t wParam, intptr_t lParam) {
    return services->sendMessage(player, request, static_cast<uintptr_t>(wParam), lParam);
}

Q6_EXPORT char* Work(const char* text, uint16_t kind) {
    Q6Expression expression = {};
    expression.text = text;
    expression.result.kind = kind;
    intptr_t status = Ask(*text != 0 ? kQ6CompileAndEvaluate : kQ6Evaluate, &expression);
    return Report(status, expression.result);
}

Q6_EXPORT char* Read(const char* name, const char* owner, uint32_t icon) {
    Q6Variable variable = {name, *owner != 0 ? owner : nullptr, icon, 0, {kQ6OwnKind, {}}};
    intptr_t status = Ask(kQ6GetVariable, &variable);
    return Report(status, variable.value);
}

Q6_EXPORT intptr_t Write(const char* name, char* text, uint16_t flags) {
    Q6Variable variable = {name, nullptr, 0, flags, {kQ6Text, {text}}};
    return Ask(kQ6SetVariable, &variable);
}

Q6_EXPORT uint32_t Colors(uint16_t count) {
    Q6Palette palette = {count, {}};
    if (count != 0) Ask(kQ6SetPalette, nullptr, reinterpret_cast<uintptr_t>(&palette));
    return reinterpret_cast<const Q6Palette*>(Ask(kQ6GetPalette, nullptr))->count;
}

// --- A patch of colour with a green pixel at its corner. Its data is the colour; its right half cannot be hit. ---

Q6_EXPORT intptr_t MakePatch(const char* library, const char* entry, const char* name, int16_t left,
                             uint16_t size) {
    const uint32_t data[300] = {0x0000FF};
    Q6NewObject object = {kQ6NamedObject,  library, entry, {left, 10, int16_t(left + 40), 50},
                          kQ6InBackground, data,    size,  name};
    return Ask(kQ6CreateObject, &object);
}

Q6_EXPORT intptr_t MovePatch(int32_t id, int16_t left) {
    Q6ObjectPlace place = {id, 0, {left, 10, int16_t(left + 40), 50}};
    return Ask(kQ6MoveObject, &place);
}

Q6_EXPORT intptr_t TellPatch(int32_t id, uint16_t small, intptr_t large) {
    Q6ObjectEvent event = {id, 100, &large};
    return Ask(kQ6TellObject, &event, small);
}

Q6_EXPORT intptr_t Patch(Q6ObjectCall* call, uint16_t code) {
    auto& color = *static_cast<uint32_t*>(call->data);
    auto* canvas = reinterpret_cast<Q6Canvas*>(call->longArgument);
    const auto* property = reinterpret_cast<const Q6Property*>(call->longArgument);
    const Q6Rect& bounds = call->bounds;
    const uint32_t green = 0x00FF00;
    switch (code) {
        case kQ6ObjectDraw:
            services->fillRect(canvas, bounds, color);
            services->drawPixels(canvas, {bounds.left, 10, int16_t(bounds.left + 1), 11}, &green);
            return 0;
        case kQ6ObjectHitTest: return (call->longArgument & 0xFFFF) >= bounds.left + 20;
        case kQ6ObjectSetProperty: color = static_cast<uint32_t>(std::stoi(property->value)); return 0;
        case kQ6ObjectGetProperty: return reinterpret_cast<intptr_t>(BlockOf(property->name + Text(color)));
        case kQ6ObjectSave: return reinterpret_cast<intptr_t>(std::memcpy(services->newBlock(4), &color, 4));
        case kQ6ObjectWindowShown:
        case kQ6ObjectDragged: return 0;
        case 100: return call->shortArgument + call->longArgument;
        default: See(call->name + Text(code)); return code == kQ6ObjectPressed;
    }
}

// --- The partner ---

// Windows are numbered as they are made, so one can wait for the number that the command line names.
Q6_EXPORT void MakePartner(Q6Window wanted, const char* className) {
    constexpr uint32_t kVisiblePopUp = 0x90000000;
    while (partner < wanted) {
        services->destroyWindow(partner);
        partner = services->createWindow(className, "", kVisiblePopUp, {0, 0, 20, 20}, 0, PartnerProcedure);
    }
}

Q6_EXPORT void PlanAnswer(uint16_t status, uint8_t type, const char* text, int32_t ioStatus, int32_t busy) {
    nextAnswer = {};
    nextAnswer.head.functionOrStatus = status;
    nextAnswer.head.slots = 3;
    nextAnswer.SetText(0, type, text);
    nextAnswer.slots[2].type = kQ6SlotInteger;
    nextAnswer.slots[2].as.integer = ioStatus;
    busyAnswers = busy;
}

// `fault`: 1 from a stranger, 2 cut within the slots, 3 cut within the text, 4 an answer that nobody waits for.
Q6_EXPORT intptr_t CallPlayer(uint16_t function, uint16_t slots, uint8_t type, const char* text,
                              int32_t fault) {
    Record call = {{function, 0, slots, {7, 8, 9}}, {}, {}};
    call.SetText(0, type, text);
    const uint32_t size = fault == 2 ? 30 : fault == 3 ? offsetof(Record, texts) + 1 : sizeof(Record);
    return call.Send(fault == 4 ? kQ6Answer : kQ6Call, fault == 1 ? player : partner, size);
}

Q6_EXPORT void Relay(uint16_t message, int16_t x, int16_t y) {
    Q6MouseRelay relay = {message, 0, x, y, partner};
    Q6CopyData data = {kQ6RelayMouse, sizeof(relay), &relay};
    Ask(kQ6CopyData, &data, partner);
}
