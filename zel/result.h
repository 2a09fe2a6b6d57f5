// What every operation answers: 0 for success, else a number of 32 bits whose upper half is 0x8004. The same
// number may come from several services; each interface says what it means there. Numbers that are not listed
// may be answered too and are handed on unchanged.
#pragma once

#include <cstdint>

enum class [[nodiscard]] ZelError : uint32_t{
    kOk = 0,
    kNotThisFormat = 1,  // CanRead: the data is whole, but of another format; no failure

    // Objects, classes and plug-in files
    kBadArgument = 0x80040001,
    kNoMemory = 0x80040002,
    kInUse = 0x80040003,
    kNoInterface = 0x80040004,
    kNoClass = 0x80040005,
    kNotFound = 0x80040006,    // a file, a folder; also the answer "no" of a test
    kNotOffered = 0x80040008,  // an entry point that a plug-in file lacks, a method that an object leaves out
    kNotLoadable = 0x80040009,
    kNotReady = 0x8004000A,  // no code, no media, no stream to work on
    kNotSaved = 0x80040010,
    kMissingObject = 0x80040012,
    kUnknownKind = 0x80040013,
    kWrongState = 0x80040014,  // also: a service is missing
    kRegisteredTwice = 0x80040016,
    kDeadObject = 0x80040017,  // a call on an object after its last Release

    // Dictionaries
    kNoKey = 0x8004002A,
    kWrongType = 0x8004002B,
    kWrongSize = 0x8004002D,

    // Streams and files
    kNotOpen = 0x80040050,
    kAlreadyOpen = 0x80040051,
    kBadMode = 0x80040052,
    kInputOutput = 0x80040053,
    kEndOfData = 0x80040054,  // also after a partial read; a receptor that wants no more
    kNotAllowed = 0x80040055,
    kBadPosition = 0x80040056,
    kStreamFull = 0x80040058,
    kFolderFailure = 0x80040384,
    kFileExists = 0x80040386,
    kBadPath = 0x80040389,

    // Sound
    kMoreFollows = 0x800403A0,  // a buffer is filled; call Read again
    kPassDone = 0x8004044C,     // a decompressor has used up its input

    // Values, assets and sprites
    kNotSupported = 0x800407D0,
    kNoSprite = 0x800407D2,
    kNoAssetType = 0x800407D3,
    kNoSurface = 0x800407D4,
    kUnknownProperty = 0x800407D5,
    kNotANumber = 0x800407D9,
    kNotAString = 0x800407DC,
    kNotAPoint = 0x800407DD,
    kNotARect = 0x800407DE,
    kNoFunction = 0x800407DF,
    kNoWindow = 0x800407EC,

    // Media
    kNoMoreReaders = 0x800412C0,
    kNoReader = 0x800412C1,
    kUnsupportedFormat = 0x800412C2,
    kDamagedMedia = 0x800412C3,
    kNoMoreImages = 0x800412CA,
    kCountUnknown = 0x800412CC,   // of selectors that are found only by reading on
    kCancelled = 0x80045208,      // a dialog of options
    kMaybeReadable = 0x000412C3,  // CanRead: reading will show; no failure

    // The piece that plays
    kNotAssignable = 0x8004136F,
    kScriptFailure = 0x80041375,
    kRecordUnreadable = 0x800413C8,
    kRecordFailure = 0x800413C9,
    kTooLarge = 0x800413CB,
    kTooManyRecords = 0x800413CC,
};

// The kinds of success that say more than 0 does (CanRead) have an upper half other than 0x8004.
constexpr bool IsFailure(ZelError error) { return static_cast<uint32_t>(error) >> 31 != 0; }
