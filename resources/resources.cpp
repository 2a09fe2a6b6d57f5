/*
 * Turns one table into two things, declarations of the embedded byte ranges and an array of names
 * with their bounds, which File searches from the front for an exact name.
 */
#include "resources/resources.h"

#define RESOURCE(number, name) extern "C" const char resource_##number[], resource_##number##_end[];
#include "resource_table.inc"
#undef RESOURCE

namespace resources {

namespace {

struct Entry {
    std::string_view name;
    const char* begin;
    const char* end;
};

#define RESOURCE(number, name) {name, resource_##number, resource_##number##_end},
const Entry kEntries[] = {
#include "resource_table.inc"
};
#undef RESOURCE

}  // namespace

std::string_view File(std::string_view name) {
    for (const Entry& entry : kEntries) {
        // The end symbol lies one past the last byte, so end - begin is the size.
        if (entry.name == name) return {entry.begin, static_cast<size_t>(entry.end - entry.begin)};
    }
    return {};
}

}  // namespace resources
