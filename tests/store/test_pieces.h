// Pieces for tests: those under tests/data/cases and those made from text.
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>

#include "player/core/bytes.h"
#include "tests/test_folders.h"
#include "tools/piece/piece_maker.h"
#include "tools/piece/piece_records.h"
#include "tools/piece/piece_scripts.h"

inline player::Bytes ReadCase(const std::string& name) {
    piece::StartConversions();  // some are big-endian
    std::ifstream stream(TestDataFolder() + "/cases/" + name, std::ios::binary);
    EXPECT_TRUE(stream) << name;
    return {std::istreambuf_iterator<char>(stream), {}};
}

// How such a text reads is told in tools/piece/piece_maker.h.
inline player::Bytes MakeTestPiece(std::string_view text) {
    piece::MakeOptions options;
    options.compile = piece::CompileScript;
    auto made = piece::MakePiece(text, options);
    if (made) return *made;
    ADD_FAILURE() << "line " << made.error().line << ": " << made.error().text;
    return {};
}
