/*
 * Checks the rules that decide on a command before it runs: how a line is split into words, which
 * options are refused, which words are text and not files, which policy the settings choose, and
 * how the rules are written as a sandbox profile. These are plain functions, so no command is
 * started. The option checks take a line already split, with the command's name apart from the
 * words after it.
 */
#include "system/ShellPolicy.h"

#include "system/ShellOptions.h"

#include <gtest/gtest.h>

namespace orvane {

// Brackets show where one word ends and the next begins, and a refusal comes back as its
// description, so one table can hold both.
static QString words(const QString& line) {
    try {
        QString all;
        for (const auto& word : ShellPolicy::split(line)) all += "[" + word + "]";
        return all;
    } catch (const ShellPolicy::Refusal& refusal) {
        return refusal.description;
    }
}

TEST(ShellPolicyTest, SplitsALineWithoutAShell) {
    auto unsupported = [](const QString& character) {
        return "\"" + character
               + "\" is not supported: commands run without a shell, so pipes, redirection and substitution "
                 "are "
                 "unavailable.";
    };
    // Quoted pieces that touch form one word, so 'a'"b"c gives abc, and an empty pair of quotes
    // gives none. A backslash is an ordinary character. A pipe is refused even inside quotes, and
    // a line break between words is refused, though one among blanks at the ends is not.
    const std::pair<QString, QString> cases[] = {
        {"ls\t -l   ~/Documents", "[ls][-l][~/Documents]"},
        {"grep \"it's here\" 'a'\"b\"c", "[grep][it's here][abc]"},
        {"cat \"\" x\\ y", "[cat][x\\][y]"},
        {" \r\n ", ""},
        {"grep \"a|b\" x", unsupported("|")},
        {"ls\nrm x", unsupported("\n")},
        {"ls $HOME", unsupported("$")},
        {"ls \"x", "Unbalanced quote in the command."},
    };
    for (const auto& [line, expected] : cases) EXPECT_EQ(words(line), expected) << qPrintable(line);
}

TEST(ShellPolicyTest, KnowsTheOptionsThatDoMoreThanLook) {
    // An empty text means that the command passes. Short options may be run together: in -nrox the
    // o is sort's output option with x as its file, while in -to the o is the separator given to
    // -t. Long names may be shortened, as --ou shows. For uniq the 1 after -f is a value, so "uniq
    // -f 1 x" has one file and passes.
    const std::pair<const char*, const char*> cases[] = {
        {"find ~ -name x -exec", "find -exec changes files"},
        {"find ~ -files0-from x", "find -files0-from reads files that the command does not name"},
        {"find ~ -name -o", ""},
        {"sort -o x y", "sort -o writes files"},
        {"sort -nrox y", "sort -o writes files"},
        {"sort --ou=x y", "sort -o writes files"},
        {"sort -k2 -to x", ""},
        {"sort --compress-program=sh x", "sort --compress-program starts other programs"},
        {"wc --files0-from=x", "wc --files0-from reads files that the command does not name"},
        {"df --output=size", ""},
        {"uniq -c x", ""},
        {"uniq -f 1 x", ""},
        {"uniq x y", "uniq with a second file writes to it"},
        {"uniq -cf 1 -- x y", "uniq with a second file writes to it"},
        {"file -C -m x", "file -C writes files"},
        {"date -f x", "date -f reads files that the command does not name"},
        {"date +%F", ""},
    };
    for (const auto& [line, expected] : cases) {
        auto words = ShellPolicy::split(line);
        auto name = words.front();
        words.erase(words.begin());
        EXPECT_EQ(ShellOptions::refusal(name, words).value_or(""), expected) << qPrintable(line);
    }
}

TEST(ShellPolicyTest, TellsSeparatorsAndPatternsFromFiles) {
    // The right side lists the words taken as text. In "cut -d -d /x" the second -d is the
    // separator, after -- nothing is an option, and in "grep -A 2 /b/ /x" the 2 belongs to -A,
    // which leaves /b/ as the pattern. With -e or --reg, grep has its pattern already, so /x must
    // not pass for one.
    const std::pair<const char*, const char*> cases[] = {
        {"tr / x", "/ x"},          {"cut -d/ -f 2 /x", "-d/"},  {"cut -d / -f2 /x", "-d /"},
        {"cut -d -d /x", "-d -d"},  {"sort -t / /x", "-t /"},    {"sort -- -t /x", ""},
        {"grep -rn /b/ /x", "/b/"}, {"grep -A 2 /b/ /x", "/b/"}, {"grep -Dread /b/ /x", "/b/"},
        {"grep -ne /b/ /x", ""},    {"grep --reg=b /x", ""},     {"cat /x", ""},
    };
    for (const auto& [line, expected] : cases) {
        auto words = ShellPolicy::split(line);
        auto name = words.front();
        words.erase(words.begin());
        QStringList texts;
        // The place is handed over with the words, because the same word can be a separator or a
        // file depending on what stands before it.
        for (size_t i = 0; i < words.size(); ++i) {
            if (ShellOptions::isText(name, words, i)) texts.append(words[i]);
        }
        EXPECT_EQ(texts.join(' '), expected) << line;
    }
}

TEST(ShellPolicyTest, FollowsTheSettings) {
    Settings settings;
    EXPECT_EQ(ShellPolicy::configured(settings), ShellPolicy::standard());
    settings.set("orvane.shell.developer", true);
    EXPECT_EQ(ShellPolicy::configured(settings), ShellPolicy::developer());
    // The developer setting is still on here, so this shows that the sealed mode outweighs it.
    settings.set("orvane.airgap.mode", "sealed");
    EXPECT_EQ(ShellPolicy::configured(settings), ShellPolicy::standard());
}

TEST(ShellPolicyTest, WritesItsRulesAsAProfile) {
    // The quotation mark in the folder's name shows that paths are escaped; a bare one would end
    // the text early in the profile.
    PathPolicy paths({.readable = {"/home/an/Docu\"ments", "/srv"}, .blocked = {"/home/an/.ssh"}},
                     "/home/an");
    auto profile =
        ShellPolicy::sandboxProfile(ShellPolicy::sandboxRules(paths, "/scratch/1", false), "/home/an");
    EXPECT_TRUE(profile.startsWith("(version 1)\n(allow default)\n(deny network*)\n"));
    // In such a profile a later rule overrides an earlier one, so the order is part of the
    // expectation: the home folder is closed, Documents opened again, and then .ssh and the .git
    // and .env rules laid over that.
    EXPECT_TRUE(profile.endsWith(
        R"x((deny file-write* (require-not (require-any (literal "/dev/null") (literal "/dev/tty") (subpath "/scratch/1"))))
(deny file-read* (subpath "/home/an"))
(allow file-read* (subpath "/home/an/Docu\"ments"))
(deny file-read* (subpath "/home/an/.ssh"))
(deny file-write* (regex #"/\.git(/|$)"))
(deny file-read* file-write* (regex #"/\.env($|\.)")))x"))
        << profile.toStdString();
}

} // namespace orvane
