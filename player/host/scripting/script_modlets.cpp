/*
 * Keeps the scripting classes of plug-ins, the objects that scripts make of them, and the calls to
 * both. ScriptModletHostInit comes first: it reads the classes and their global handlers from the
 * registry and sets the functions through which scripts come in. Calls by key, by class or by
 * global name each look up a handler and an instance and meet in ScriptModletCall, which converts
 * arguments and takes the result. Saving and restoring carry shared instances and objects through
 * the learner's records. The state is in variables of this file, which ScriptModletHostShutdown
 * resets.
 */
#include "player/host/scripting/script_modlets.h"

#include <algorithm>
#include <cstring>
#include <list>
#include <map>
#include <utility>

#include "platform/system/clock.h"
#include "player/core/str.h"
#include "player/host/registry/instance.h"
#include "player/host/registry/object_state.h"
#include "player/host/services/zel_values.h"
#include "player/script/language/function_table.h"
#include "player/ui/show_message.h"

namespace player {
namespace {

using enum ScriptModletError;

constexpr int kScriptModletMessage = 248, kNoFurtherErrors = 2;
constexpr size_t kLongestName = 255;

// Points into the list of classes, so objects have to go before the classes do.
struct ModletObjectRef {
    ScriptModletEntry* modlet = nullptr;
    ZelRef<IZelMMXScript> instance;
};

ZelSession* session = nullptr;
// A list, because globals and objects keep pointers to its entries, and neither adding nor sorting
// moves them.
std::list<ScriptModletEntry> modlets;  // by name
std::vector<GlobalHandler> globals;
std::map<int32_t, ModletObjectRef> objects;  // by key
std::map<std::string, Bytes> away;           // what the records hold of a missing file's objects, by its name
uint32_t keyCounter = 1;
// Turned off for the rest of the session when the learner wants no further errors, and for a
// moment while an object is deleted.
bool showsErrors = true;

// --- Registering ---

void Register(RegistryEntry& entry, const char* path) {
    const Dictionary::Entry* const text = entry.Find(kZelKeyMsgTable);
    if (text == nullptr || text->type != ZelDictType::kText) return;
    MessageTable table = ParseMessageTable(entry.GetText(kZelKeyMsgTable));
    if (table.fault == MessageTable::Fault::kNoName) return ShowScriptModletError(kNoName, {""});
    // Files come in the order of their paths, so the class with the first path keeps the name.
    if (ScriptModletByName(table.name)) return ShowScriptModletError(kDuplicateModlet, {table.name});
    if (table.fault == MessageTable::Fault::kBadLine)
        ShowScriptModletError(kBadLine, {table.name, table.badLine});
    // Without a fitting "new" the class is left out with no message.
    if (table.fault != MessageTable::Fault::kNone) return;

    modlets.push_back({ZelRef<RegistryEntry>::Share(&entry),
                       path,
                       std::move(table.name),
                       entry.GetId(kZelKeyClassId),
                       std::move(table.handlers),
                       {}});
    ScriptModletEntry& modlet = modlets.back();
    for (const ScriptFuncDescriptor& handler : modlet.handlers) {
        if (handler.kind != HandlerKind::kGlobal) continue;
        // The first class keeps the global name. The later one stays registered with its other
        // handlers.
        if (const ScriptModletEntry* const first = ScriptModletFind(handler.name).modlet) {
            ShowScriptModletError(kDuplicateGlobal, {handler.name, first->name, modlet.name});
        } else {
            // Points at an element of the class's handlers, which therefore must not grow or be
            // replaced afterwards.
            globals.push_back({&modlet, &handler});
        }
    }
}

// --- Objects ---

ZelRef<IZelMMXScript> SharedInstance(ScriptModletEntry& modlet) {
    // Made at the first use. When that fails the result is null and the next use tries again, so
    // callers have to check it.
    if (!modlet.shared) {
        ZelRef<IZelMMXScript> made;
        (void)session->registry().GetSavedInstance(modlet.registered.get(), &IZelMMXScript::kId,
                                                   made.OutAny());
        modlet.shared = std::move(made);
    }
    return modlet.shared;
}

ZelRef<IZelMMXScript> AddObject(ScriptModletEntry& modlet, int32_t key) {
    auto instance = ZelCreate<IZelMMXScript>(*session, modlet.classId);
    // A failed creation leaves no entry, so a later call with the key is refused as having no
    // object.
    if (instance) objects[key] = {&modlet, instance};
    return instance;
}

// Restored objects have keys of another day's clock.
int32_t NewKey() {
    // 0 is never a key. The counter rises with each try, so two objects made in the same
    // millisecond differ: at clock 5000 a counter of 1 gives 5001 and the next gives 5002.
    int32_t key = 0;
    while (key == 0 || objects.contains(key)) key = static_cast<int32_t>(keyCounter++ + platform::ClockMs());
    return key;
}

// --- Calling ---

ValueType ConversionOf(ArgumentType type) {
    switch (type) {
        case ArgumentType::kInteger:
        case ArgumentType::kObject: return ValueType::kInteger;
        case ArgumentType::kFloat: return ValueType::kReal;
        case ArgumentType::kString: return ValueType::kString;
        case ArgumentType::kSymbol: return ValueType::kSymbol;
        case ArgumentType::kRect: return ValueType::kRect;
        case ArgumentType::kList: return ValueType::kLinearList;
        default: return ValueType::kAny;
    }
}

// Gives the script 0 for a result, whether or not the message is shown.
ScriptValue Refuse(ScriptModletError error, std::initializer_list<FormatArgument> arguments) {
    ShowScriptModletError(error, arguments);
    return 0;
}

// Holds the instance: the call, or a message before it, may delete the object.
ScriptValue ScriptModletCall(ZelRef<IZelMMXScript> instance, const ScriptFuncDescriptor& handler,
                             bool passesInstance, std::span<ScriptValue> arguments) {
    const auto& declared = handler.arguments;
    const size_t first = passesInstance ? 1 : 0;
    const size_t given = first + arguments.size();
    const bool takesRest = !declared.empty() && declared.back().type == ArgumentType::kRest;
    // With three declared, the last of them "*", and the instance passed, one argument makes given
    // 2 and wanted 2, and three make both 4. Without the star wanted stays 3.
    const size_t wanted = takesRest ? std::max(given, declared.size() - 1) : declared.size();
    // A wrong count is told but does not stop the call: missing arguments become 0 and those too
    // many are left out.
    if (given != wanted) ShowScriptModletError(kArgumentCount, {handler.name, given, wanted});

    ArgumentCells cells(wanted);
    // A handler that declares no arguments has no cell for the instance.
    if (passesInstance && wanted > 0)
        cells[0] = {ZelMMValue::kInteger, reinterpret_cast<intptr_t>(instance.get())};
    for (size_t i = first; i < wanted; ++i) {
        ScriptValue missing = 0;
        // A reference, so the conversion changes the caller's own values.
        ScriptValue& value = i < given ? arguments[i - first] : missing;
        // Arguments that "*" takes in all go by the last declared type. The list is not empty
        // here, for then wanted would be 0.
        ValueConvert(value, ConversionOf(declared[std::min(i, declared.size() - 1)].type));
        if (ZelValueFromVar(value, cells[i]) == ZelError::kNoMemory) return Refuse(kNoMemory, {handler.name});
    }
    // The result starts as the integer 0, which is what the script gets when the handler sets
    // none.
    ZelMMCallInfo call{instance.get(), 0,           handler.method, {ZelMMValue::kInteger, 0},
                       cells.count(),  cells.data()};
    (void)instance->Call(&call);
    return ZelValueTake(call.result);
}

constexpr FunctionHandler kFunctions[] = {
    FUNCTION_ROW("NewObject",
                 arguments.Has(0) ? ScriptModletNewObject(arguments.Text(0), arguments.Rest(1)) : 0),
    {FunctionId("DeleteObject"),
     [](const CallArguments& arguments) -> ScriptValue {
         // With any other number of arguments nothing is deleted.
         if (arguments.count() == 1) ScriptModletDeleteObject(arguments.Integer(0));
         return 0;
     }},
    FUNCTION_ROW("CallObject", arguments.Has(1) ? ScriptModletCallObject(arguments.Integer(0),
                                                                         arguments.Text(1), arguments.Rest(2))
                                                : 0),
    FUNCTION_ROW("CallParentObject",
                 arguments.Has(1)
                     ? ScriptModletCallParent(arguments.Text(0), arguments.Text(1), arguments.Rest(2))
                     : 0),
};

// --- The learner's records ---

void WriteData(ByteWriter& writer, IUnknown& instance) {
    Bytes data;
    // What a failed save has written is dropped. The object is still listed, with a length of 0.
    if (SaveModletObject(*session, instance, data) != ZelError::kOk) data.clear();
    writer.U32(static_cast<uint32_t>(data.size()));
    writer.Raw(data);
}

std::span<const uint8_t> ReadData(ByteReader& reader) { return reader.Span(reader.U32()); }

// False when something of the class's part is lost.
bool RestoreModlet(ByteReader& reader, ScriptModletEntry* modlet) {
    // A missing class is read through all the same, so that the reader ends behind its part and
    // the caller can keep those bytes.
    bool isWhole = modlet != nullptr;
    const auto load = [&](const ZelRef<IZelMMXScript>& instance, std::span<const uint8_t> data) {
        // Only an instance that could not be made counts as lost; a failure to load its data does
        // not.
        if (instance) (void)LoadModletObject(*session, *instance, data);
        isWhole = isWhole && instance;
    };
    if (reader.I16() != 0) {
        const auto data = ReadData(reader);
        // A shared instance that is already in use keeps its state, and the saved data is passed
        // over. Objects whose key is taken are treated alike below.
        if (reader.ok() && modlet != nullptr && !modlet->shared) load(SharedInstance(*modlet), data);
    }
    // Testing the reader in each round keeps a damaged count from running on for billions of
    // rounds.
    for (uint32_t left = reader.U32(); left > 0 && reader.ok(); --left) {
        const int32_t key = reader.I32();
        const auto data = ReadData(reader);
        if (reader.ok() && modlet != nullptr && !objects.contains(key)) load(AddObject(*modlet, key), data);
    }
    return isWhole && reader.ok();
}

}  // namespace

// Runs on each way out of ScriptModletCall, so the cells filled before a refusal are cleared too.
ArgumentCells::~ArgumentCells() {
    for (ZelMMValue& cell : cells_) ZelValueClear(cell);
}

void ShowScriptModletError(ScriptModletError error, std::initializer_list<FormatArgument> arguments) {
    if (!showsErrors) return;
    std::vector<FormatArgument> all = {error};
    all.insert(all.end(), arguments);
    if (ShowMessageV(kScriptModletMessage, all) == kNoFurtherErrors) showsErrors = false;
}

void ScriptModletHostInit(ZelSession& running) {
    session = &running;
    SetFunctionHandlers(kFunctions);
    // By the names of their files, so that of two classes with one name the same always wins.
    auto places = running.registry().AllEntries();
    std::ranges::stable_sort(places, [](const auto& a, const auto& b) {
        return StrCompareNoCase(a.file->path, b.file->path) < 0;
    });
    for (const ModletRegistry::Place& place : places)
        if (place.entry->GetId(kZelKeyInterfaceId) == IZelMMXScript::kId)
            Register(*place.entry, place.file->path.c_str());
    // Only the order changes. The pointers in globals stay good, as sorting a list moves no entry.
    modlets.sort([](const auto& a, const auto& b) { return StrCompareNoCase(a.name, b.name) < 0; });
}

void ScriptModletHostShutdown() {
    // First, while the classes and the session are still there, because each object's "forget" is
    // called.
    ScriptModletForgetAll(false);
    objects.clear();  // what "forget" made meanwhile
    globals.clear();
    modlets.clear();
    keyCounter = 1;
    showsErrors = true;
    session = nullptr;
}

ScriptModletEntry* ScriptModletByName(std::string_view name) {
    for (ScriptModletEntry& modlet : modlets)
        if (SameScriptName(modlet.name, name)) return &modlet;
    return nullptr;
}

// Both pointers are null when no class has the name; callers test one of them.
GlobalHandler ScriptModletFind(std::string_view handler) {
    for (const GlobalHandler& global : globals)
        if (SameScriptName(global.handler->name, handler)) return global;
    return {};
}

int32_t ScriptModletNewObject(std::string_view name, std::span<ScriptValue> arguments) {
    ScriptModletEntry* const modlet = ScriptModletByName(name);
    if (modlet == nullptr) return Refuse(kNoModlet, {name, "NewObject"}).integer();
    const int32_t key = NewKey();
    AddObject(*modlet, key);
    // What "new" returns is dropped, as the script gets the key.
    ScriptModletCallObject(key, "new", arguments);  // which tells when there is no object
    return key;
}

void ScriptModletDeleteObject(int32_t key) {
    if (!objects.contains(key)) return;
    // A class need not have a "forget", and its absence is no error to show.
    const bool showed = std::exchange(showsErrors, false);
    ScriptModletCallObject(key, "forget", {});
    showsErrors = showed;
    // Taken out of the map here and released at the end of the function. The node is empty if
    // "forget" has already removed the object.
    const auto released = objects.extract(key);  // last, when the list is in order again
}

void ScriptModletForgetAll(bool keepShared) {
    // The keys are copied because deleting, and the handlers it calls, change the map.
    std::vector<int32_t> keys;
    for (const auto& [key, object] : objects) keys.push_back(key);
    for (const int32_t key : keys) ScriptModletDeleteObject(key);
    away.clear();
    if (keepShared) return;
    for (ScriptModletEntry& modlet : modlets) modlet.shared = {};
}

ScriptValue ScriptModletCallObject(int32_t key, std::string_view name, std::span<ScriptValue> arguments) {
    const auto found = objects.find(key);
    if (found == objects.end()) return Refuse(kNoObject, {name});
    const ModletObjectRef& object = found->second;
    const ScriptFuncDescriptor* const handler = FindHandler(object.modlet->handlers, name);
    if (handler == nullptr) return Refuse(kNoHandler, {name, object.modlet->name});
    return ScriptModletCall(object.instance, *handler, true, arguments);
}

ScriptValue ScriptModletCallParent(std::string_view modletName, std::string_view name,
                                   std::span<ScriptValue> arguments) {
    ScriptModletEntry* const modlet = ScriptModletByName(modletName);
    if (modlet == nullptr) return Refuse(kNoModlet, {modletName, name});
    const ScriptFuncDescriptor* const handler = FindHandler(modlet->handlers, name);
    if (handler == nullptr) return Refuse(kNoHandler, {name, modlet->name});
    const auto instance = SharedInstance(*modlet);
    // The shared instance goes in as the first argument, as an object's own does. A global call
    // passes none.
    return instance ? ScriptModletCall(instance, *handler, true, arguments)
                    : Refuse(kNoInstance, {modlet->name});
}

ScriptValue ScriptModletCallGlobal(std::string_view name, std::span<ScriptValue> arguments) {
    const GlobalHandler global = ScriptModletFind(name);
    const auto instance =
        global.handler == nullptr ? ZelRef<IZelMMXScript>() : SharedInstance(*global.modlet);
    return instance ? ScriptModletCall(instance, *global.handler, false, arguments)
                    : Refuse(kNoInstance, {name});
}

Bytes ScriptModletSaveState() {
    ByteWriter writer;
    for (const ScriptModletEntry& modlet : modlets) {
        // Collected before anything is saved, because saving calls into plug-ins, which might
        // change the map. The references keep the instances alive meanwhile.
        std::vector<std::pair<int32_t, ZelRef<IZelMMXScript>>> own;
        for (const auto& [key, object] : objects)
            if (object.modlet == &modlet) own.emplace_back(key, object.instance);
        // Classes without any instance take no space in the records.
        if (!modlet.shared && own.empty()) continue;
        // A part is a 1, the class id, the name with its length, the shared instance if there is
        // one, and the counted objects with their keys. A 0 in place of the 1 ends the block.
        writer.I16(1);
        writer.Raw(std::bit_cast<std::array<uint8_t, sizeof(ZelID)>>(modlet.classId));
        writer.I16(static_cast<int16_t>(modlet.name.size()));
        writer.Text(modlet.name);
        writer.I16(modlet.shared ? 1 : 0);
        if (modlet.shared) WriteData(writer, *modlet.shared);
        writer.U32(static_cast<uint32_t>(own.size()));
        for (const auto& [key, instance] : own) {
            writer.I32(key);
            WriteData(writer, *instance);
        }
    }
    // These begin with their own 1 and are written as they were read, so the objects outlast
    // sessions in which the class is missing.
    for (const auto& [name, part] : away) writer.Raw(part);
    writer.I16(0);
    return writer.Take();
}

void ScriptModletRestoreState(std::span<const uint8_t> block) {
    ByteReader reader(block);
    // begin is taken before the 1 is read, so a kept part includes it. If the first part has 60
    // bytes, the second begins at 60.
    for (size_t begin = 0; reader.I16() != 0; begin = reader.position()) {
        reader.Skip(sizeof(ZelID));  // the name decides
        const size_t length = reader.U16();
        if (length > kLongestName) reader.Fail();
        const std::string name = reader.Text(length);
        if (!reader.ok()) return;  // damaged: there is no name to tell the learner
        ScriptModletEntry* const modlet = ScriptModletByName(name);
        const bool isWhole = RestoreModlet(reader, modlet);
        if (modlet == nullptr && reader.ok()) {
            const auto part = block.subspan(begin, reader.position() - begin);
            away[name] = {part.begin(), part.end()};
        }
        // Shown for a missing class too, though its part is kept.
        if (!isWhole) ShowScriptModletError(kNotRestored, {name});
    }
}

}  // namespace player
