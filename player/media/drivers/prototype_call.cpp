/*
 * Calls a native function whose signature is known only at run time, from a prototype of one
 * letter per value. Parse splits the text into result, context and arguments; the constructor
 * turns the letters into libffi types and prepares the interface once. Each call then converts the
 * script's values into cells, passes their addresses to libffi and converts the result back. The
 * types and the passed cells must agree in number and order, so both are derived from the same
 * letters.
 */
#include "player/media/drivers/prototype_call.h"

#include <algorithm>
#include <forward_list>

#include "outside/functions.h"
#include "platform/windows/windows.h"

namespace player {

namespace {

constexpr char kVoid = 'V', kContext = 'A', kText = 'S', kTextOrNumber = 'P', kFloat = 'F', kDouble = 'D';

// The type is what the script side sees; passed is how the value travels to the function.
struct Letter {
    char letter;
    ValueType type;
    ffi_type* passed;
};
const Letter kLetters[] = {
    {'B', ValueType::kInteger, &ffi_type_uint8},
    {'C', ValueType::kInteger, &ffi_type_sint8},
    {'I', ValueType::kInteger, &ffi_type_sint16},
    {'W', ValueType::kInteger, &ffi_type_uint16},
    {'L', ValueType::kInteger, &ffi_type_sint32},
    {'U', ValueType::kInteger, &ffi_type_uint32},
    {kTextOrNumber, ValueType::kInteger, &ffi_type_pointer},
    {kFloat, ValueType::kReal, &ffi_type_float},
    {kDouble, ValueType::kReal, &ffi_type_double},
    {kText, ValueType::kString, &ffi_type_pointer},
};

const Letter* FindLetter(char letter) {
    const Letter* found = std::ranges::find(kLetters, letter, &Letter::letter);
    return found == std::end(kLetters) ? nullptr : found;
}

// An argument or a result. The machine is little-endian, so a narrower integer is the start of the wide one.
union Cell {
    intptr_t integer;
    float single;
    double real;
    void* pointer;
};

}  // namespace

// "LASI" returns L, takes the context and has the arguments "SI"; "LV" has none. Unknown letters
// are accepted here and dealt with by the constructor. The limit does not count the context.
std::optional<UserCodePrototype> UserCodePrototype::Parse(std::string_view text) {
    if (text.empty()) return std::nullopt;
    UserCodePrototype prototype;
    prototype.result = text[0];
    text.remove_prefix(1);
    prototype.takesContext = text.starts_with(kContext);
    if (prototype.takesContext) text.remove_prefix(1);
    if (!text.starts_with(kVoid)) prototype.arguments = text;
    if (prototype.arguments.size() > kMostArguments) return std::nullopt;
    return prototype;
}

ValueType UserCodePrototype::ArgumentType(size_t n) const {
    const Letter* letter = n < arguments.size() ? FindLetter(arguments[n]) : nullptr;
    return letter ? letter->type : ValueType::kNone;
}

PrototypeCall::PrototypeCall(UserCodePrototype prototype, void* entry, std::string entryName,
                             BlockReader readBlock)
    : prototype_(std::move(prototype)),
      entry_(entry),
      entryName_(std::move(entryName)),
      readBlock_(readBlock) {
    if (prototype_.takesContext) types_.push_back(&ffi_type_pointer);
    // The prototype's own letters are changed, so that the call skips the same places as types_.
    // With "IXL", where X is unknown, the letters become "IVL" and two types are passed.
    for (char& argument : prototype_.arguments) {
        if (const Letter* letter = FindLetter(argument)) {
            types_.push_back(letter->passed);
        } else {
            argument = kVoid;  // it takes the script's argument and passes nothing
        }
    }
    const Letter* result = FindLetter(prototype_.result);
    // libffi keeps the pointer to the types, so types_ must not change after this. An unknown
    // result letter makes the call impossible, and the interface is then not prepared.
    isCallable_ = (result != nullptr || prototype_.result == kVoid) &&
                  ffi_prep_cif(&interface_, FFI_DEFAULT_ABI, static_cast<unsigned>(types_.size()),
                               result ? result->passed : &ffi_type_void, types_.data()) == FFI_OK;
}

ScriptValue PrototypeCall::operator()(std::span<const ScriptValue> arguments) {
    if (!isCallable_) return {};
    // One more than the most arguments, for the context.
    Cell cells[UserCodePrototype::kMostArguments + 1];
    void* addresses[std::size(cells)];
    size_t count = 0;
    auto pass = [&](Cell cell) {
        cells[count] = cell;
        addresses[count] = &cells[count];
        ++count;
    };

    Q6Context context = {};
    if (prototype_.takesContext) {
        context.size = sizeof(context);
        context.window = platform::GetMainWindow();
        pass({.pointer = &context});
    }
    // A list, because its strings stay in place when more are added. A short string may keep its
    // characters inside the object, so moving it would invalidate the pointer already passed. The
    // function gets a copy, and what it writes there does not reach the script.
    std::forward_list<std::string> texts;
    for (size_t n = 0; n < prototype_.arguments.size(); ++n) {
        const char letter = prototype_.arguments[n];
        // Arguments the script left out are passed as 0 or as an empty text; surplus ones are
        // ignored.
        const ScriptValue* value = n < arguments.size() ? &arguments[n] : nullptr;
        if (letter == kText || (letter == kTextOrNumber && value && value->IsString())) {
            pass({.pointer = texts.emplace_front(value ? ValueToString(*value) : "").data()});
        } else if (letter == kFloat) {
            pass({.single = value ? static_cast<float>(ValueToReal(*value)) : 0});
        } else if (letter == kDouble) {
            pass({.real = value ? ValueToReal(*value) : 0});
        } else if (letter != kVoid) {
            pass({.integer = value ? ValueToInteger(*value) : 0});
        }
    }

    // libffi widens small integer results to a full register, so the room for the result must not
    // be narrower than that.
    Cell result = {};
    ffi_call(&interface_, reinterpret_cast<void (*)()>(entry_), &result, addresses);
    switch (prototype_.result) {
        case kVoid: return 0;
        case kFloat: return double{result.single};
        case kDouble: return result.real;
        // The pointer goes to the reader given at construction, together with the entry's name. A
        // result of P is not read as text: it falls to the default and returns the address as a
        // number.
        case kText: return readBlock_(result.pointer, entryName_);
        default: return result.integer;  // widened as its letter says
    }
}

}  // namespace player
