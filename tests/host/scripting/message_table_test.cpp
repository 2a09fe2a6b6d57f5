/*
 * Feeds message tables as text to the parser and checks the name, the handlers and the fault that
 * come out. Good tables are compared through the handler descriptions, bad ones through the first
 * rule they break.
 */
#include "player/host/scripting/message_table.h"

#include <gtest/gtest.h>

using namespace player;

namespace {

TEST(MessageTable, LinesBecomeHandlersInTheirOrder) {
    // Keywords in either case, both kinds of line end, blank lines and comment lines are mixed on
    // purpose.
    const MessageTable table = ParseMessageTable(
        "\r\n-- about\n MODLET Demo -- its name\n"
        "NEW me\n"
        "  -- no number\n\n"
        "/open object me string, INT mode, object other,* -- opens it\r\n"
        "+ version ref, more\n"
        "*beep loudness");
    ASSERT_EQ(table.fault, MessageTable::Fault::kNone);
    EXPECT_EQ(table.name, "Demo");
    std::string descriptions;
    for (const ScriptFuncDescriptor& handler : table.handlers)
        descriptions +=
            std::to_string(handler.method) + (handler.isHidden ? "/" : " ") + handler.description + "\n";
    // Handlers are numbered from 0, and comment lines take no number. A slash hides a handler, a
    // plus calls the parent and a star makes a call without an object.
    EXPECT_EQ(descriptions,
              "0 NewObject(\"Demo\")  -- create a new instance of Modlet Demo\n"
              "1/CallObject(object, \"open\", \"string\", mode, object[, *]) -- opens it\n"
              "2 CallParentObject(\"Demo\", \"version\", more)\n"
              "3 beep(loudness)\n");
    EXPECT_EQ(ParseEventDeclarations("ping integer count, text\n").at(0).description, "ping(count, text)");
}

TEST(MessageTable, FaultsRefuseIt) {
    using enum MessageTable::Fault;
    // The new handler must come first and can't have a typed first parameter.
    const std::pair<const char*, MessageTable::Fault> kTables[] = {
        {"", kNoName},
        {"modlet\nnew me", kNoName},
        {"new me", kNoName},
        {"modlet a", kNoNew},
        {"modlet a\nopen me\nnew me", kNoNew},
        {"modlet a\nnew int me", kNoNew},
        {"modlet a\nnew me\nopen me,, name", kBadLine},
        {"modlet a\nnew me\n- open", kBadLine},
    };
    for (const auto& [text, fault] : kTables) EXPECT_EQ(ParseMessageTable(text).fault, fault) << text;
}

}  // namespace
