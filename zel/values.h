// Values of the scripting language, as they pass between scripts and plug-ins. A value is a type and a word
// of data; texts, fractions, rectangles, points and lists lie outside and belong to the value. So only the
// operations below make one of these, a value that is no longer needed is given to ValueRelease, and a byte
// copy becomes a value of its own by ValueDuplicate; one that was released before names nothing. Lists are
// shared: what a plug-in changes in a list that a script handed over, the script sees.
//
// Operations that make a value overwrite what the out argument held without releasing it.
#pragma once

#include <cstdint>

#include "zel/object.h"

// Everywhere between player and plug-ins the vertical coordinate comes first.
struct ZelPoint {
    int32_t y = 0;
    int32_t x = 0;
};

struct ZelRect {
    int32_t top = 0;
    int32_t left = 0;
    int32_t bottom = 0;
    int32_t right = 0;
};

struct ZelMMValue {
    enum Type : int32_t {
        kNone = 0,
        kInteger = 1,  // data is the number
        kFloat = 2,    // pointer to a double
        kString = 3,   // pointer to the text, or null for an empty one
        kSymbol = 4,   // number of the symbol
        kPoint = 5,    // these four: an object of the player's
        kRect = 6,
        kLinearList = 7,
        kPropertyList = 8,
    };
    int32_t type = kNone;
    intptr_t data = 0;
};

// What ValueGetType answers and ConvertValue takes. It is not the numbering above.
enum class ZelValueType : int32_t {
    kNone = 0,
    kInteger = 1,
    kSymbol = 2,
    kString = 3,
    kFloat = 6,
    kLinearList = 7,
    kPoint = 8,
    kRect = 9,
    kPropertyList = 10,
};

// Stands in two interfaces at different places, hence the template: they follow what `Before` declares.
template <typename Before>
struct ZelValueOperations : Before {
    virtual ZelError SymbolFromString(const char* name, int32_t* symbol) = 0;
    virtual ZelError SymbolGetString(int32_t symbol, char* buffer, int32_t size) = 0;
    virtual ZelError ValueGetType(const ZelMMValue* value, ZelValueType* type) = 0;
    virtual ZelError ValueDuplicate(ZelMMValue* value) = 0;
    virtual ZelError ValueRelease(ZelMMValue* value) = 0;
    // A value of another type gives 0, or an empty result, and the error for that type.
    virtual ZelError ValueGetInteger(const ZelMMValue* value, int32_t* number) = 0;  // also of a float
    virtual ZelError ValueGetSymbol(const ZelMMValue* value, int32_t* symbol) = 0;
    virtual ZelError ValueGetFloat(const ZelMMValue* value, double* number) = 0;  // also of an integer
    virtual ZelError ValueGetStringLength(const ZelMMValue* value, int32_t* length) = 0;
    // The buffer has room for one more, the zero.
    virtual ZelError ValueGetString(const ZelMMValue* value, char* buffer, int32_t maxLength) = 0;
    virtual ZelError ValueLockText(const ZelMMValue* value, char** text) = 0;  // the value's own text
    virtual ZelError ValueUnlockText(const ZelMMValue* value) = 0;
    virtual ZelError ValueGetPoint(const ZelMMValue* value, ZelPoint* point) = 0;
    virtual ZelError ValueGetRect(const ZelMMValue* value, ZelRect* rect) = 0;
    virtual ZelError IntegerToValue(int32_t number, ZelMMValue* value) = 0;
    virtual ZelError SymbolToValue(int32_t symbol, ZelMMValue* value) = 0;
    virtual ZelError FloatToValue(double number, ZelMMValue* value) = 0;
    virtual ZelError StringToValue(const char* text, ZelMMValue* value) = 0;
    virtual ZelError HandleToValue(int32_t handle, ZelMMValue* value) = 0;  // takes over the handle's text
    virtual ZelError PointToValue(const ZelPoint* point, ZelMMValue* value) = 0;
    virtual ZelError RectToValue(const ZelRect* rect, ZelMMValue* value) = 0;

 protected:
    ~ZelValueOperations() = default;
};

struct IZelHostValue : ZelValueOperations<IUnknown> {
    static constexpr ZelID kId = "151A5780-32BD-11D0-8151-00AA005F3C08";

 protected:
    ~IZelHostValue() = default;
};

struct IZelHostValueConvert : IUnknown {
    static constexpr ZelID kId = "638A3D90-F6DF-11D0-B4FA-00059A20195A";
    // `type` is kInteger, kString or kFloat, `flags` 0.
    virtual ZelError ConvertValue(const ZelMMValue* value, ZelValueType type, int32_t flags,
                                  ZelMMValue* out) = 0;

 protected:
    ~IZelHostValueConvert() = default;
};

// Lists. Positions count from 1; values handed in are copied, values handed out are the caller's.
struct IZelHostList : IUnknown {
    static constexpr ZelID kId = "AC96CF98-0045-5C0B-0000-0040105023FB";
    virtual ZelError ListNewLinear(ZelMMValue* out) = 0;
    virtual ZelError ListAppendValue(ZelMMValue* list, const ZelMMValue* value) = 0;
    virtual int32_t ListCount(ZelMMValue* list) = 0;
    virtual ZelError ListGetValueAt(ZelMMValue* list, int32_t position, ZelMMValue* out) = 0;
    virtual ZelError ListSetValueAt(ZelMMValue* list, int32_t position, const ZelMMValue* value) = 0;
    virtual ZelError ListNewProp(ZelMMValue* out) = 0;
    virtual ZelError ListAddProp(ZelMMValue* list, const ZelMMValue* property, const ZelMMValue* value) = 0;
    virtual ZelError ListGetProp(ZelMMValue* list, const ZelMMValue* property, ZelMMValue* out) = 0;
    virtual ZelError ListSetProp(ZelMMValue* list, const ZelMMValue* property, const ZelMMValue* value) = 0;
    virtual ZelError ListGetPropAt(ZelMMValue* list, int32_t position, ZelMMValue* out) = 0;

 protected:
    ~IZelHostList() = default;
};

struct IZelHostLinearList : IUnknown {
    static constexpr ZelID kId = "1399C84C-43E6-11D1-9519-00059A20195A";
    virtual ZelError ListNewLinear(ZelMMValue* out) = 0;
    virtual int32_t ListCount(ZelMMValue* list) = 0;
    virtual ZelError ListGetValueAt(ZelMMValue* list, int32_t position, ZelMMValue* out) = 0;
    virtual ZelError ListSetValueAt(ZelMMValue* list, int32_t position, const ZelMMValue* value) = 0;
    virtual ZelError ListAppendValue(ZelMMValue* list, const ZelMMValue* value) = 0;
    virtual ZelError ListFindValue(ZelMMValue* list, const ZelMMValue* value, int32_t* position) = 0;
    virtual ZelError ListInsertValueAt(ZelMMValue* list, int32_t position, const ZelMMValue* value) = 0;
    virtual ZelError ListDeleteAt(ZelMMValue* list, int32_t position) = 0;

 protected:
    ~IZelHostLinearList() = default;
};

struct IZelHostPropList : IUnknown {
    static constexpr ZelID kId = "D9864BEE-43E5-11D1-9519-00059A20195A";
    virtual ZelError ListNewProp(ZelMMValue* out) = 0;
    virtual int32_t ListCount(ZelMMValue* list) = 0;
    virtual ZelError ListGetPairAt(ZelMMValue* list, int32_t position, ZelMMValue* property,
                                   ZelMMValue* value) = 0;
    virtual ZelError ListSetPairAt(ZelMMValue* list, int32_t position, const ZelMMValue* property,
                                   const ZelMMValue* value) = 0;
    virtual ZelError ListAddProp(ZelMMValue* list, const ZelMMValue* property, const ZelMMValue* value) = 0;
    virtual ZelError ListGetProp(ZelMMValue* list, const ZelMMValue* property, ZelMMValue* out) = 0;
    virtual ZelError ListSetProp(ZelMMValue* list, const ZelMMValue* property, const ZelMMValue* value) = 0;
    virtual ZelError ListFindValue(ZelMMValue* list, const ZelMMValue* value, int32_t* position) = 0;
    virtual ZelError ListInsertPairAt(ZelMMValue* list, int32_t position, const ZelMMValue* property,
                                      const ZelMMValue* value) = 0;
    virtual ZelError ListDeleteAt(ZelMMValue* list, int32_t position) = 0;
    virtual ZelError ListDeleteProp(ZelMMValue* list, const ZelMMValue* property) = 0;

 protected:
    ~IZelHostPropList() = default;
};
