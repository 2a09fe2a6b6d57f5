/*
 * Serves calls to outside functions that are global handlers of plug-ins. An id is turned into a
 * name through the file's records, and the name is looked up among the handlers that
 * script_modlets.cpp has registered. In a call the prototype is read only when no handler has the
 * name, and then decides between an error and leaving the call to others. Nothing is kept here
 * between calls.
 */
#include "player/host/scripting/handler_functions.h"

#include <algorithm>

#include "player/host/scripting/script_modlets.h"
#include "player/store/icons/node_world.h"
#include "player/store/records/record_items.h"
#include "player/store/records/record_types.h"

namespace player {
namespace {

constexpr char kHandlerPrototype = 'X';

std::string UpToZero(std::span<const uint8_t> item) { return {item.begin(), std::ranges::find(item, 0)}; }

GlobalHandler HandlerOf(uint16_t slot, uint16_t id) { return ScriptModletFind(UserCodeGetName(slot, id)); }

}  // namespace

std::string UserCodeText(uint16_t slot, int16_t recordType, uint16_t id) {
    // A missing item gives an empty text, just as an empty item does.
    return UpToZero(fg_get_hand_g(WorldRecordOfType(slot, recordType), id).value_or(Bytes()));
}

uint16_t UserCodeFindByName(uint16_t slot, std::string_view name) {
    uint16_t found = 0;
    ForEachRecordItem(WorldRecordOfType(slot, kFunctionNamesRecord),
                      [&](uint16_t id, std::span<uint8_t> item, bool&) {
                          if (SameScriptName(UpToZero(item), name)) found = id;
                          return found == 0;
                      });
    return found;
}

std::string UserCodeGetName(uint16_t slot, uint16_t id) {
    return UserCodeText(slot, kFunctionNamesRecord, id);
}

bool UserCodeIsModletHandler(uint16_t slot, uint16_t id) {
    return UserCodeText(slot, kFunctionPrototypesRecord, id).starts_with(kHandlerPrototype);
}

std::optional<ScriptValue> ScriptModletHandlerCall(uint16_t slot, uint16_t id,
                                                   std::span<ScriptValue> arguments) {
    const std::string name = UserCodeGetName(slot, id);
    // A registered handler is called whatever the prototype says, even when the file has none.
    if (ScriptModletFind(name).handler != nullptr) return ScriptModletCallGlobal(name, arguments);
    if (!UserCodeIsModletHandler(slot, id)) return std::nullopt;
    // Drops the mark in front: "XSound" gives "Sound". The check above makes sure that there is a
    // first character.
    const std::string modlet = UserCodeText(slot, kFunctionPrototypesRecord, id).substr(1);
    if (ScriptModletByName(modlet) == nullptr) {
        ShowScriptModletError(ScriptModletError::kNoModlet, {modlet, name});
    } else {
        ShowScriptModletError(ScriptModletError::kNoHandler, {name, modlet});
    }
    // The function was a plug-in's business though it failed, so the answer is 0 and not nothing.
    return ScriptValue(0);
}

int ScriptModletHandlerArgCount(uint16_t slot, uint16_t id) {
    const ScriptFuncDescriptor* const handler = HandlerOf(slot, id).handler;
    return handler == nullptr ? 0 : static_cast<int>(handler->arguments.size());
}

uint8_t ScriptModletHandlerArgType(uint16_t slot, uint16_t id, int n) {
    constexpr uint8_t kOther = 0, kReal = 5, kInteger = 8, kAnyValue = 11, kText = 18, kNoHandler = 255;
    const ScriptFuncDescriptor* const handler = HandlerOf(slot, id).handler;
    if (handler == nullptr) return kNoHandler;
    // A negative n becomes a huge number in the cast and ends here too.
    if (static_cast<size_t>(n) >= handler->arguments.size()) return kOther;
    switch (handler->arguments[static_cast<size_t>(n)].type) {
        case ArgumentType::kInteger: return kInteger;
        case ArgumentType::kFloat: return kReal;
        case ArgumentType::kObject:
        case ArgumentType::kAny: return kAnyValue;
        case ArgumentType::kString:
        case ArgumentType::kSymbol:
        case ArgumentType::kRest: return kText;
        default: return kOther;
    }
}

std::optional<FileSpec> ScriptModletFileSpec(uint16_t slot, uint16_t id) {
    const ScriptModletEntry* const modlet = HandlerOf(slot, id).modlet;
    return modlet == nullptr ? std::nullopt : std::optional(FileSpec(modlet->path));
}

}  // namespace player
