// The piece maker: make_piece TEXT FILE writes the piece or library that the text describes. How such a text reads
// is told in tools/piece/piece_maker.h. Its texts are written in the code page that Q6_CODE_PAGE names.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "platform/desktops/machine.h"
#include "player/core/str.h"
#include "player/engine/buttons/button_definitions.h"
#include "tools/piece/piece_maker.h"
#include "tools/piece/piece_scripts.h"

namespace {

// Reads in binary mode, so line ends and bytes arrive unchanged. A file that cannot be opened
// gives nullopt, while an empty one gives empty bytes.
std::optional<player::Bytes> ReadFile(const std::filesystem::path& path) {
    std::ifstream stream(path, std::ios::binary);
    if (!stream) return std::nullopt;
    return player::Bytes{std::istreambuf_iterator<char>(stream), {}};
}

}  // namespace

// Returns 0 when the piece is written, 1 for an error in the text, and 2 for wrong arguments,
// files or code page.
int main(int count, char** arguments) {
    if (count != 3) {
        std::fprintf(stderr, "make_piece TEXT FILE\n");
        return 2;
    }
    std::filesystem::path source = arguments[1];
    std::optional<player::Bytes> text = ReadFile(source);
    if (!text) {
        std::fprintf(stderr, "make_piece: cannot read %s\n", arguments[1]);
        return 2;
    }
    // The answer is the name that was not found, or empty when the choice worked. It is made
    // before MakePiece reads the text.
    if (std::string unknown = platform::ChooseCodePage(); !unknown.empty()) {
        std::fprintf(stderr, "make_piece: there is no code page %s\n", unknown.c_str());
        return 2;
    }
    player::StrInit();
    player::StartButtonConversion();
    piece::MakeOptions options;
    options.compile = piece::CompileScript;
    // Names in the text are looked up beside the text itself, not in the current folder. An
    // absolute path replaces that folder.
    options.readFile = [&source](const std::string& name) { return ReadFile(source.parent_path() / name); };
    auto file = piece::MakePiece({reinterpret_cast<const char*>(text->data()), text->size()}, options);
    if (!file) {
        std::fprintf(stderr, "%s:%d: %s\n", arguments[1], file.error().line, file.error().text.c_str());
        return 1;
    }
    // Opened only after the piece has been made, so an error in the text leaves an existing file
    // as it was.
    std::ofstream stream(arguments[2], std::ios::binary);
    stream.write(reinterpret_cast<const char*>(file->data()), static_cast<std::streamsize>(file->size()));
    // Flushing brings out errors of buffered writing. A file that could not be opened fails here
    // too, since the stream keeps its error state.
    if (!stream.flush()) {
        std::fprintf(stderr, "make_piece: cannot write %s\n", arguments[2]);
        return 2;
    }
    return 0;
}
