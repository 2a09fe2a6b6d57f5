/*
 * Puts A to Z in small letters, takes an English ending off the word and evens out the rest, so
 * that related forms meet in one string. StemWord runs at most one of CutEd, CutIng and CutS, or
 * else asks the table of irregular forms; TrimEnd comes last unless the table has answered. The
 * cutters look at first and last letters unchecked and rely on StemWord's length tests. The table
 * is built at the first lookup and then kept.
 */
#include "player/text/search/stemming.h"

#include <unordered_map>

#include "player/core/str.h"
#include "resources/resources.h"

namespace player {

namespace {

using StemTable = std::unordered_map<std::string_view, std::string_view>;  // from a form to its base

StemTable LoadStemTables() {
    StemTable table;
    for (std::string_view file = resources::File("irregular_forms.txt"); !file.empty();) {
        std::string_view line = StrToken(file, "\n");
        if (line.starts_with('#')) continue;
        // Forms and bases are views into the resource's text, which must outlive the table. A form
        // listed twice keeps its first base, because emplace does not overwrite.
        std::string_view base = StrToken(line, " ");
        while (!line.empty()) table.emplace(StrToken(line, " "), base);
    }
    return table;
}

bool IsOneOf(char letter, std::string_view letters) { return letters.find(letter) != letters.npos; }
bool IsVowel(char letter) { return IsOneOf(letter, "aeiou"); }
bool IsVowelOrY(char letter) { return IsOneOf(letter, "aeiouy"); }

bool Cut(std::string& word, std::string_view ending) {
    if (!word.ends_with(ending)) return false;
    word.resize(word.size() - ending.size());
    return true;
}

// Consonant, vowel, consonant, as "hop" does.
bool EndsShort(std::string_view stem) {
    size_t size = stem.size();
    return size > 2 && !IsVowel(stem[size - 3]) && IsVowel(stem[size - 2]) &&
           !IsOneOf(stem.back(), "aeiouwxy");
}

// How often a consonant follows vowels.
int Measure(std::string_view word) {
    int count = 0;
    bool inVowels = IsVowel(word.front());
    for (char letter : word) {
        bool wasInVowels = inVowels;
        // A y after a vowel counts as a consonant, elsewhere as a vowel.
        inVowels = wasInVowels ? IsVowel(letter) : IsVowelOrY(letter);
        count += wasInVowels && !inVowels;
    }
    return count;
}

// False when the stem did not end in a double consonant.
bool Undouble(std::string& stem) {
    if (stem.size() <= 2 || stem.back() != stem[stem.size() - 2] || IsVowelOrY(stem.back())) return false;
    // "runn" becomes "run", but "miss" and the three letters of "add" stay whole. All of them
    // return true, so that no e is added.
    if (stem.size() > 3 && !IsOneOf(stem.back(), "fsz")) stem.pop_back();
    return true;
}

void RestoreFinalE(std::string& stem) {
    // "loving" goes from "lov" over "lof" to "lofe", which is also what TrimEnd makes of "love".
    if (stem.back() == 'v') stem.back() = 'f';
    if (EndsShort(stem)) stem += 'e';
}

void CutS(std::string& word) {
    if (Cut(word, "ies")) {
        word += 'y';
        return;
    }
    bool hisses =
        word.ends_with("ches") || word.ends_with("shes") || word.ends_with("sses") || word.ends_with("zzes");
    Cut(word, hisses ? "es" : "s");
}

void CutIng(std::string& word) {
    std::string_view stem(word.data(), word.size() - 3);
    if (!IsVowel(stem.front()) && stem.find_first_of("aeiouy", 1) == stem.npos) return;  // "string"
    Cut(word, "ing");
    if (Undouble(word)) return;
    if (word.back() != 'y') return RestoreFinalE(word);
    // "lying" leaves "ly" and becomes "lie"; "playing" stays at "play".
    if (word.size() == 2 && IsOneOf(word.front(), "dhltv")) word.replace(1, 1, "ie");
}

void CutEd(std::string& word) {
    if (word.ends_with("eed")) return;
    Cut(word, "ed");
    if (Undouble(word)) return;
    if (word.back() == 'i') {
        word.back() = 'y';
    } else {
        RestoreFinalE(word);
    }
}

void TrimEnd(std::string& stem) {
    if (stem.size() <= 2) return;
    if (stem.ends_with("ll")) return stem.pop_back();
    if (stem.back() != 'e') return;
    int measure = Measure(stem);
    stem.pop_back();
    // Measured before v turns to f: "love" keeps its e as "lofe", while "leave" loses it and meets
    // "leaf".
    bool keepsE = measure == 0 || (measure == 1 && EndsShort(stem));
    if (stem.back() == 'v') stem.back() = 'f';
    if (keepsE) stem += 'e';
}

}  // namespace

std::string StemWord(std::string_view word) {
    static const StemTable irregular = LoadStemTables();
    std::string stem(word);
    for (char& letter : stem) {
        if (letter >= 'A' && letter <= 'Z') letter = static_cast<char>(letter - 'A' + 'a');
    }
    if (stem.size() > 2) Cut(stem, "'s");
    // Cutting such short words would leave too little: "bed" would become "b".
    if (stem.size() <= 3) return stem;

    if (stem.ends_with("ed")) {
        CutEd(stem);
    } else if (stem.size() > 4 && stem.ends_with("ing")) {
        CutIng(stem);
    } else if (stem.ends_with('s') && !stem.ends_with("ss")) {
        CutS(stem);
    } else if (auto form = irregular.find(stem); form != irregular.end()) {
        return std::string(form->second);
    }
    TrimEnd(stem);
    return stem;
}

}  // namespace player
