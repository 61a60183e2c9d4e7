/*
 * Judges the arguments of a read-only command by their words alone, without running anything. One
 * function names the first option that would write, start a program or read unnamed files; the
 * other tells whether a word that looks like a path is really text. Both rest on the same small
 * parser of options, which knows for each command the letters that take a value. That parser must
 * agree with the real commands, or an option could pass as a value.
 */
#include "system/ShellOptions.h"

#include <algorithm>
#include <set>

namespace orvane {

namespace {

// These phrases end the sentence that refusal builds, as in "sort -o writes files".
constexpr const char* writes = "writes files";
constexpr const char* readsLists = "reads files that the command does not name";
constexpr const char* startsPrograms = "starts other programs";

// One option of one command. The long name includes its dashes, because isLong compares whole
// words with it.
struct Option {
    const char* executable;
    // 0 if the option has only a long form.
    char letter;
    const char* name;
    const char* does;
};

// An entry applies to its own executable, so "-o" is refused for sort and not for grep. Any
// command added to the allowed list needs its writing options entered here.
constexpr Option refused[] = {
    {"sort", 'o', "--output", writes},         {"sort", 0, "--compress-program", startsPrograms},
    {"sort", 0, "--files0-from", readsLists},  {"wc", 0, "--files0-from", readsLists},
    {"du", 0, "--files0-from", readsLists},    {"file", 'C', "--compile", writes},
    {"file", 'f', "--files-from", readsLists}, {"date", 'f', "--file", readsLists},
    {"date", 's', "--set", "sets the clock"},
};

// Letters that take the rest of their word, or the next word, as a value. Letters after them are no options.
QString lettersWithValue(const QString& executable) {
    if (executable == "sort") return "kStT";
    if (executable == "file") return "eFmP";
    if (executable == "date") return "drI";
    if (executable == "uniq") return "fsw";
    if (executable == "cut") return "bcdf";
    if (executable == "grep") return "ABCDdefm";
    return {};
}

const std::set<QString> findActions{"-delete", "-exec",    "-execdir", "-ok", "-okdir",
                                    "-fprint", "-fprint0", "-fprintf", "-fls"};

// Long options may be shortened: "--out" is "--output".
bool isLong(const QString& word, const Option& option) {
    // Cuts off the value, so "--out=x" is compared as "--out". The length check keeps a bare "--",
    // with which every long name starts, from matching.
    auto name = word.section('=', 0, 0);
    return name.size() > 2 && name.startsWith("--") && QString(option.name).startsWith(name);
}

// "-ro" is "-r -o", while the "o" in "-ko" belongs to "-k".
bool hasLetter(const QString& word, const Option& option) {
    if (option.letter == 0 || word.startsWith("--") || !word.startsWith('-')) return false;
    auto valued = lettersWithValue(option.executable);
    for (auto letter : word.mid(1)) {
        // Must come before the check for a value: for grep, "e" and "f" are both looked for and
        // take a value themselves.
        if (letter == QChar(option.letter)) return true;
        if (valued.contains(letter)) return false;
    }
    return false;
}

// The value of "-cf" is the next word. "-fc" already has its value.
bool takesNextWord(const QString& word, const QString& valued) {
    auto isValued = [&](QChar letter) { return valued.contains(letter); };
    // True when the first letter that takes a value is also the last character. Without such a
    // letter find_if gives end(), which is not end() - 1. The word must not be empty; operands
    // passes at least two characters.
    return !word.startsWith("--") && std::ranges::find_if(word, isValued) == word.end() - 1;
}

// The positions of the words that are neither options nor their values.
std::vector<size_t> operands(const QString& executable, const std::vector<QString>& arguments) {
    auto valued = lettersWithValue(executable);
    std::vector<size_t> found;
    bool isValue = false, noMoreOptions = false;
    for (size_t i = 0; i < arguments.size(); ++i) {
        const auto& word = arguments[i];
        // Reads the flag and clears it in one step, so an option claims a single word.
        if (std::exchange(isValue, false)) continue;
        if (word == "--" && !noMoreOptions) {
            noMoreOptions = true;
        } else if (word.size() < 2 || !word.startsWith('-') || noMoreOptions) {
            found.push_back(i);
        } else {
            isValue = takesNextWord(word, valued);
        }
    }
    return found;
}

} // namespace

std::optional<QString> ShellOptions::refusal(const QString& executable,
                                             const std::vector<QString>& arguments) {
    // Looks at all words, including those after "--", so "sort -- -o" is refused too.
    for (const auto& word : arguments) {
        if (executable == "find" && findActions.contains(word)) return "find " + word + " changes files";
        if (executable == "find" && word == "-files0-from") return "find " + word + " " + readsLists;
        for (const auto& option : refused) {
            if (executable != option.executable || (!isLong(word, option) && !hasLetter(word, option)))
                continue;
            // Shows the short form where there is one, so "--out" is reported as "-o".
            auto name = option.letter ? "-" + QString(QChar(option.letter)) : QString(option.name);
            return executable + " " + name + " " + option.does;
        }
    }
    // The first operand of uniq is its input and the second its output, so no option reveals the
    // writing.
    if (executable == "uniq" && operands(executable, arguments).size() > 1)
        return "uniq with a second file writes to it";
    return {};
}

// For cut and sort the index must lie within the arguments.
bool ShellOptions::isText(const QString& executable, const std::vector<QString>& arguments, size_t index) {
    if (executable == "tr") return true;
    auto words = operands(executable, arguments);
    if (executable == "cut" || executable == "sort") {
        QString separator = executable == "cut" ? "-d" : "-t";
        bool isSeparator =
            arguments[index].startsWith(separator) || (index > 0 && arguments[index - 1] == separator);
        // Operands are excluded because after "--" a "-d" and the "/" behind it are file names.
        return isSeparator && !std::ranges::count(words, index);
    }
    if (executable != "grep") return false;
    // The pattern is the first word, unless an option gives it.
    constexpr Option patterns[] = {{"grep", 'e', "--regexp", ""}, {"grep", 'f', "--file", ""}};
    // With "-e" or "-f" the pattern is already given, and every operand is a file.
    for (const auto& word : arguments) {
        for (const auto& option : patterns) {
            if (isLong(word, option) || hasLetter(word, option)) return false;
        }
    }
    // In "grep -i /b/ notes" the first operand is at position 1, so "/b/" is text and "notes" is
    // not.
    return !words.empty() && words.front() == index;
}

} // namespace orvane
