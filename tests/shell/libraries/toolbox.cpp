// Functions for scripts, with every letter of a prototype and every way to return a text.
#include <cstring>
#include <fstream>
#include <string>

#include "outside/functions.h"

namespace {

// Set by q6_attach, which has to run before a function that returns a text or asks for a path.
const Q6Services* services = nullptr;
int32_t calls = 0;

void* BlockOf(const std::string& text) {
    return std::memcpy(services->newBlock(text.size() + 1), text.data(), text.size());
}

}  // namespace

Q6_EXPORT void q6_attach(const Q6Services* given) { services = given; }

Q6_EXPORT int32_t Sum(int32_t a, int32_t b) { return a + b; }
Q6_EXPORT int32_t Same(int32_t number) { return number; }
// The counter keeps its value between calls, so 1, then 2, shows that the library stayed loaded.
Q6_EXPORT int32_t COUNT() { return ++calls; }
Q6_EXPORT int32_t ordinal_12() { return 12; }
Q6_EXPORT float Half(float number) { return number / 2; }
Q6_EXPORT double Third(double number) { return number / 3; }

Q6_EXPORT void* Show(uint8_t b, int8_t c, int16_t i, uint16_t w, int32_t l, uint32_t u, float f, double d,
                     intptr_t p, const char* s) {
    std::string text;
    // All arguments go through int64_t, so the two small types print as numbers and not as
    // letters. The fractions are multiplied by 10 and cut, so 2.5 shows as 25. An argument read
    // from the wrong place changes the text.
    for (int64_t number : std::initializer_list<int64_t>{b, c, i, w, l, u, int(f * 10), int(d * 10), p})
        text += std::to_string(number) + " ";
    return BlockOf(text + "<" + s + ">");
}

Q6_EXPORT void* Scribble(char* text) {
    // Writes into the caller's own memory, so a caller can see the change there as well as in the
    // returned copy.
    text[0] = '*';
    return BlockOf(text);
}

Q6_EXPORT int32_t AfterContext(const Q6Context* context, int32_t number) {
    // The number comes back just when the context has the expected size and a window; otherwise
    // the answer is -1.
    return context->size == sizeof(Q6Context) && context->window != 0 ? number : -1;
}

// The first line of a file.
Q6_EXPORT void* FirstLine(const char* path) {
    char* hostPath = services->hostPath(path);
    if (hostPath == nullptr) return BlockOf("no path");
    std::string line;
    std::getline(std::ifstream(hostPath), line);
    // The path is a block from the host and is given back here, once the file has been read. A
    // file that cannot be opened gives an empty line.
    services->freeBlock(hostPath);
    return BlockOf(line);
}

// A block full of letters; none for 0, and something that is no block for -1.
Q6_EXPORT void* Unended(int32_t size) {
    if (size <= 0) return size == 0 ? nullptr : &calls;
    // No closing zero is written, so whoever reads this has to stop at the size of the block.
    return std::memset(services->newBlock(static_cast<size_t>(size)), 'x', static_cast<size_t>(size));
}

// Each entry ends with a zero, and the literal's own closing zero ends the list. One alias leads
// to a name that is not exported here, the other has a blank and a tab before its target.
Q6_ALIASES(
    "other=Nothing\0"
    "plus= \tSum\0");
// The letters give the result and then the arguments: two int32_t for Sum under its alias, and V
// for ordinal_12, which takes none.
Q6_DESCRIBE(PLUS, "", "L", "LL");
Q6_DESCRIBE(ORDINAL_12, "SECOND.DLL", "L", "V");
