// Dictionaries: texts as keys, typed values. Options, and everything the host knows about a plug-in file, are
// kept in them. Keys differ in letter case.
#pragma once

#include <cstdint>

#include "zel/object.h"

// The numbers stand in the host's cache file. Each type has the size named here; Put accepts it or 0.
enum class ZelDictType : int32_t {
    kDict = 1,     // an IZelDict, held by a reference; size 4 whatever a pointer has
    kObject = 2,   // any object, likewise; lives for this run only
    kLong = 3,     // 4: int32_t
    kBytes4 = 4,   // 4
    kBytes8 = 5,   // 8
    kByte = 6,     // 1
    kId = 7,       // 16: ZelID
    kRaw = 8,      // any size above 0, which must be given
    kText = 9,     // the text with its zero
    kDouble = 10,  // 8
    kPair = 11,    // 8
    kRect = 12,    // 16
};

struct IZelDict : IUnknown {
    static constexpr ZelID kId = "AC41A018-0013-4760-0000-08000737AF92";
    virtual ZelError Reserve(int32_t count) = 0;
    virtual ZelError PutNewDict(const char* key, IZelDict** out) = 0;  // `out` belongs to this dictionary
    // Copies the value; kNoKey, kWrongType, or kWrongSize for a buffer that is too small.
    virtual ZelError Get(ZelDictType type, void* buffer, int32_t size, const char* key) = 0;
    // Stores a copy in place of what the key had. A kText is given as its characters, a kDict and kObject as
    // the place of a pointer, from which Get copies without adding a reference.
    virtual ZelError Put(ZelDictType type, const void* value, int32_t size, const char* key) = 0;
    virtual ZelError Remove(const char* key) = 0;
    virtual ZelError Count(int32_t* count) = 0;
    // By position from 0, in no order that means anything. Each out argument may be null, here and below.
    virtual ZelError GetNth(int32_t index, ZelDictType* type, int32_t* size, const char** key) = 0;
    virtual ZelError GetInfo(const char* key, ZelDictType* type, int32_t* size) = 0;
    // The host's own copy of a key text, which lives as long as the host; null when it is too long (259).
    virtual const char* InternKey(const char* text) = 0;

 protected:
    ~IZelDict() = default;
};

constexpr int32_t kZelKeyLimit = 259;      // characters of a key
constexpr int32_t kZelValueLimit = 65535;  // bytes of a value
