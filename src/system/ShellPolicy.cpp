/*
 * Holds the rules for running one inspection command, but starts none itself. A policy names the
 * allowed programs and limits; split turns a line into words, and locate finds the program on
 * disk. What the process may touch is derived in two steps: sandboxRules reduces the path policy
 * to lists of folders, and sandboxProfile writes these as text for the macOS sandbox.
 */
#include "system/ShellPolicy.h"

#include "base/Text.h"
#include "foundation/PathCanonicalizer.h"
#include "safety/AirGap.h"

#include <QDir>
#include <QFileInfo>

namespace orvane {

const ShellPolicy& ShellPolicy::standard() {
    static const ShellPolicy policy{
        .allowedExecutables = {"ls",   "cat",  "head", "tail",  "wc",     "grep", "find",     "file",
                               "stat", "sort", "uniq", "cut",   "tr",     "diff", "basename", "dirname",
                               "date", "df",   "du",   "uname", "whoami", "pwd",  "echo"},
        .timeout = 30s,
        .outputLimit = 20'000};
    return policy;
}

const std::set<QString>& ShellPolicy::developerExecutables() {
    static const std::set<QString> names{"git", "python3", "swift", "xcodebuild"};
    return names;
}

const ShellPolicy& ShellPolicy::developer() {
    // Starts from a copy of the standard policy, so programs added there are allowed here too, and
    // the output limit stays at 20,000. The lambda runs once, on first use.
    static const ShellPolicy policy = [] {
        auto policy = standard();
        policy.allowedExecutables.insert(developerExecutables().begin(), developerExecutables().end());
        policy.timeout = 120s;
        return policy;
    }();
    return policy;
}

ShellPolicy ShellPolicy::configured(const Settings& settings) {
    // Comes first so that sealed mode overrides the developer setting. Without a stored setting
    // the standard policy applies.
    if (AirGap::storedModeIsSealed(settings)) return standard();
    return settings.boolean(developerSetting).value_or(false) ? developer() : standard();
}

// Gives no words for a blank line, so a caller must check before it takes the first word as the
// program.
std::vector<QString> ShellPolicy::split(const QString& line) {
    // Searches the raw line before any quotation marks are read, so these characters are refused
    // even inside quotes: grep "a|b" does not pass.
    for (qsizetype i = 0; i < line.size(); ++i) {
        // "\r\n" counts as one character, which is white space.
        if (!QString(";|&$`><\n").contains(line[i]) || (line[i] == '\n' && i > 0 && line[i - 1] == '\r'))
            continue;
        throw Refusal("\"" + line.mid(i, 1)
                      + "\" is not supported: commands run without a "
                        "shell, so pipes, redirection and substitution are unavailable.");
    }
    std::vector<QString> words;
    QString word;
    QChar quote;
    // Drops empty words, so several spaces in a row add nothing.
    auto finish = [&] {
        if (!word.isEmpty()) words.push_back(word);
        word.clear();
    };
    for (auto character : line) {
        // Inside quotes, spaces and the other kind of quotation mark are plain characters. A
        // closing mark does not end the word: a"b c"d becomes the single word ab cd.
        if (!quote.isNull()) {
            if (character == quote) {
                quote = {};
            } else {
                word += character;
            }
        } else if (character == '"' || character == '\'') {
            quote = character;
        } else if (character.isSpace()) {
            finish();
        } else {
            word += character;
        }
    }
    if (!quote.isNull()) throw Refusal("Unbalanced quote in the command.");
    finish();
    return words;
}

// Expects a bare name such as "ls", which is joined to each folder as it is. The first folder that
// has an executable file of that name wins.
std::optional<QString> ShellPolicy::locate(const QString& executable) {
    for (auto folder : {"/bin/", "/usr/bin/", "/usr/local/bin/", "/opt/homebrew/bin/"}) {
        QFileInfo file(folder + executable);
        if (file.isFile() && file.isExecutable()) return file.filePath();
    }
    return {};
}

SandboxRules ShellPolicy::sandboxRules(const PathPolicy& paths, const QString& scratch,
                                       bool allowTempWrites) {
    const auto& roots = paths.canonicalRoots();
    auto temporary = PathCanonicalizer::canonical(QDir::tempPath());
    SandboxRules rules{.blocked = roots.blocked, .scratch = {scratch}};
    // Folders that the path policy makes writable are merely readable for a command; writing is
    // limited to the scratch list.
    for (const auto* list : {&roots.readable, &roots.writable}) {
        for (const auto& root : *list) {
            // A command may not read the temporary files of other programs.
            if (root != temporary && root != "/tmp") rules.readable.push_back(root);
        }
    }
    if (allowTempWrites) rules.scratch.push_back(temporary);
    return rules;
}

static QString subpaths(const std::vector<QString>& paths) {
    std::vector<QString> clauses;
    for (auto path : paths) {
        // Backslashes must be doubled first. The other way round, the backslash put before a
        // quotation mark would be doubled too, and the mark would end the string early.
        path.replace("\\", "\\\\").replace("\"", "\\\"");
        clauses.push_back("(subpath \"" + path + "\")");
    }
    return Text::joined(clauses, " ");
}

// Takes the rules by value, because it removes folders from its own copy.
QString ShellPolicy::sandboxProfile(SandboxRules rules, const QString& home) {
    // That sandbox leaves everything outside the home folder readable.
    auto folder = PathCanonicalizer::canonical(home);
    std::erase_if(rules.readable,
                  [&](const QString& path) { return !PathCanonicalizer::isInside(path, folder); });
    // An empty list must give no rule at all: without a path, the rule would apply to every file,
    // as "(deny network*)" does to all networking.
    auto line = [](const QString& rule, const std::vector<QString>& paths) {
        return paths.empty() ? QString() : "(" + rule + " file-read* " + subpaths(paths) + ")";
    };
    // In this language the last matching rule wins, so the order carries the meaning: the home
    // folder is closed, readable folders are opened, and blocked ones inside them are closed
    // again. The last two rules hold even in the scratch folder; they cover ".env" and
    // ".env.local" but not ".envrc". Passing all four texts to one arg call matters, since a path
    // that contains "%1" is then not filled in a second time.
    return QString(R"profile((version 1)
(allow default)
(deny network*)
(deny appleevent-send)
(deny mach-lookup)
(allow mach-lookup
    (global-name "com.apple.system.logger")
    (global-name "com.apple.system.notification_center")
    (global-name "com.apple.system.opendirectoryd.libinfo")
    (global-name "com.apple.bsd.dirhelper")
    (global-name "com.apple.cfprefsd.daemon")
    (global-name "com.apple.cfprefsd.agent")
    (global-name "com.apple.diagnosticd")
    (global-name "com.apple.CoreServices.coreservicesd")
    (global-name "com.apple.FSEvents"))
(deny process-exec (literal "/usr/bin/osascript") (literal "/usr/bin/open") (literal "/usr/bin/shortcuts") (literal "/usr/bin/pbcopy") (literal "/usr/bin/pbpaste") (literal "/usr/bin/screencapture"))
(deny file-write* (require-not (require-any (literal "/dev/null") (literal "/dev/tty") %1)))
(deny file-read* %2)
%3
%4
(deny file-write* (regex #"/\.git(/|$)"))
(deny file-read* file-write* (regex #"/\.env($|\.)")))profile")
        .arg(subpaths(rules.scratch), subpaths({folder}), line("allow", rules.readable),
             line("deny", rules.blocked));
}

} // namespace orvane
