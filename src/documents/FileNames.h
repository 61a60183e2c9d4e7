// How people call their files, and which file a name fits: "my CV", "the budget spreadsheet", "báo cáo quý 3.docx".
#pragma once

#include <QStringList>

#include <optional>
#include <set>
#include <vector>

namespace orvane::FileNames {

// What a name asks for.
struct Query {
    // Folded, each once. Words that say nothing of this file ("my", "file") are left out.
    std::vector<QString> words;
    // The endings that its words mean: a "spreadsheet" is an xlsx, xls, csv or numbers.
    std::set<QString> kinds;
    bool wantsCV = false;
    // The ending that it was given.
    std::optional<QString> ending;

    bool isEmpty() const { return words.empty() && !wantsCV; }
    bool operator==(const Query&) const = default;
};

// Folded, also where only a capital or a digit begins a word: "Q3_budgetMarch" is "q", "3", "budget", "march".
std::vector<QString> words(const QString& text);
// Whether "the plan pdf" names its ending as "plan.pdf" does. In "phone numbers" and "answer key" the word is a part of the
// name, and an ending only where no file has it there.
enum class Endings { written, said };
Query query(const QString& name, Endings counted = Endings::said);

// Nothing when the file does not fit, else more for a better fit. `file`: its name or path.
std::optional<int> score(const QString& file, const Query& query);
// Whether the person's own words name the file. What they never named is neither looked for nor sent.
bool namedByPerson(const QString& name, const std::vector<QString>& said);

// Without words that say nothing of the file.
std::vector<QString> withoutFillers(std::vector<QString> words);

QString withoutEnding(const QString& name);

} // namespace orvane::FileNames
