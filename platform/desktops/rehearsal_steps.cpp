/*
 * Turns the text of a steps file into a list of steps, in file order. Each line is cut into words
 * from the front: an optional `after` with its time, then the command's name, which a table maps
 * to a kind. What remains becomes the step's text, and the kind decides how that is checked and
 * whether a place or a time is read from it. The first line that cannot be read throws, so no
 * partial list comes back.
 */
#include "platform/desktops/rehearsal_steps.h"

#include <charconv>
#include <optional>
#include <stdexcept>

namespace platform {

namespace {

struct Command {
    std::string_view name;
    Step::Kind kind;
};

constexpr Command kCommands[] = {
    {"wait", Step::kWait},     {"click", Step::kClick}, {"double", Step::kDouble},
    {"press", Step::kPress},   {"move", Step::kMove},   {"release", Step::kRelease},
    {"key", Step::kKey},       {"type", Step::kType},   {"answer", Step::kAnswer},
    {"file", Step::kFile},     {"shot", Step::kShot},   {"screen", Step::kScreen},
    {"close", Step::kClose},   {"right", Step::kRight}, {"middle", Step::kMiddle},
    {"hold", Step::kHold},     {"let", Step::kLet},     {"focus", Step::kFocus},
    {"listen", Step::kListen}, {"copy", Step::kCopy},   {"clipboard", Step::kClipboard},
    {"logout", Step::kLogout}, {"disk", Step::kDisk},
};

std::string_view TrimEnd(std::string_view text) {
    while (!text.empty() && (text.back() == ' ' || text.back() == '\t')) text.remove_suffix(1);
    return text;
}

// The blank behind it goes as well; others count in texts.
std::string_view TakeWord(std::string_view& line) {
    std::string_view word = line.substr(0, line.find_first_of(" \t"));
    // The last word has no blank behind it, so the length is capped; the line is then left empty.
    line.remove_prefix(std::min(word.size() + 1, line.size()));
    return word;
}

template <class Number>
std::optional<Number> ParseNumber(std::string_view text) {
    Number value{};
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // The whole text must be the number: `12a`, `+5`, a leading blank and a value too large for
    // the type are all refused.
    if (error != std::errc() || end != text.data() + text.size()) return {};
    return value;
}

// From `@120,80` it takes off the sign, sets onScreen and reads 120 and 80. Blanks around the
// comma make it fail.
bool ReadPlace(Step& step) {
    std::string_view text = step.text;
    step.onScreen = text.starts_with('@');
    if (step.onScreen) text.remove_prefix(1);
    size_t comma = text.find(',');
    if (comma == std::string_view::npos) return false;
    std::optional<int16_t> x = ParseNumber<int16_t>(text.substr(0, comma));
    std::optional<int16_t> y = ParseNumber<int16_t>(text.substr(comma + 1));
    if (!x || !y) return false;
    step.place = Point(*x, *y);
    return true;
}

bool ReadArgument(Step& step) {
    // HasPlace goes by the order of Step::Kind, so a new kind put between kClick and kRelease
    // would be read as a place.
    if (step.HasPlace()) return ReadPlace(step);
    if (step.kind == Step::kWait) {
        std::optional<uint32_t> milliseconds = ParseNumber<uint32_t>(step.text);
        step.milliseconds = milliseconds.value_or(0);
        return milliseconds.has_value();
    }
    if (step.kind == Step::kFocus) return step.text == "on" || step.text == "off";
    if (step.kind == Step::kDisk) return step.text.size() > 2 && step.text[1] == '=';
    const bool standsAlone =
        step.kind == Step::kClipboard || step.kind == Step::kClose || step.kind == Step::kLogout;
    // These three must have no text and the remaining kinds must have some: `close` passes, `close
    // now` and a bare `key` do not.
    return standsAlone == step.text.empty();
}

}  // namespace

std::vector<Step> ReadSteps(std::string_view text) {
    std::vector<Step> steps;
    // Skipped lines count too, so the number matches the one an editor shows.
    for (int number = 1; !text.empty(); ++number) {
        std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);
        size_t begin = line.find_first_not_of(" \t");
        if (begin == std::string_view::npos || line[begin] == '#') continue;
        line.remove_prefix(begin);

        Step step;
        step.line = number;
        std::string_view rest = line;
        std::string_view name = TakeWord(rest);
        if (name == "after") {
            step.after = ParseNumber<uint32_t>(TakeWord(rest));
            // Without a valid time the name becomes empty, which matches no command, so the line
            // is refused below.
            name = step.after ? TakeWord(rest) : "";
        }
        bool known = false;
        for (const Command& command : kCommands) {
            if (command.name != name) continue;
            step.kind = command.kind;
            known = true;
        }
        // Texts may hold the comment sign, and blanks count in what is typed or copied.
        bool keepsBlanks = step.kind == Step::kType || step.kind == Step::kCopy;
        bool isText = keepsBlanks || step.kind == Step::kAnswer || step.kind == Step::kFile;
        if (!isText) rest = rest.substr(0, rest.find('#'));
        step.text = keepsBlanks ? rest : TrimEnd(rest);
        bool canCome = !step.after || step.kind != Step::kWait;
        // An unknown name leaves the kind at kWait, so `known` has to be tested as well.
        if (!known || !canCome || !ReadArgument(step)) {
            throw std::invalid_argument("line " + std::to_string(number) + ": cannot read \"" +
                                        std::string(line) + "\"");
        }
        steps.push_back(std::move(step));
    }
    return steps;
}

}  // namespace platform
