// How people call their files, and which file a name fits: "my CV", "the budget spreadsheet", "báo cáo quý 3.docx".
#pragma once

#include <QStringList>

#include <optional>
#include <set>
#include <vector>

namespace orvane::FileNames {

struct Query {
    // Folded and without duplicates. Words that say nothing about the file ("my", "file") are left out.
    std::vector<QString> words;
    // The endings that its words mean: a "spreadsheet" is an xlsx, xls, csv or numbers.
    std::set<QString> kinds;
    bool wantsCV = false;
    // The ending that the name gives.
    std::optional<QString> ending;

    bool isEmpty() const { return words.empty() && !wantsCV; }
    bool operator==(const Query&) const = default;
};

// Folded, also where only a capital or a digit begins a word: "Q3_budgetMarch" is "q", "3", "budget", "march".
std::vector<QString> words(const QString& text);
// With `said`, "the plan pdf" names its ending as "plan.pdf" does. In "phone numbers" and "answer key" the last word
// counts as an ending only if no file has it in its name.
enum class Endings { written, said };
Query query(const QString& name, Endings counted = Endings::said);

// Nothing when the file does not fit, else more for a better fit. `file`: its name or path.
std::optional<int> score(const QString& file, const Query& query);
// Whether the words stand in the file's name by themselves. "pho" also fits "Phone list", but "Pho bo" is meant if it exists.
bool holdsWords(const QString& file, const Query& query);
// Whether the person's own words name the file. Files that they never named are neither searched for nor sent.
bool namedByPerson(const QString& name, const std::vector<QString>& said);

// Leaves out words that say nothing about the file.
std::vector<QString> withoutFillers(std::vector<QString> words);

QString withoutEnding(const QString& name);

} // namespace orvane::FileNames
