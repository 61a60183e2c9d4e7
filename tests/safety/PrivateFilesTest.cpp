#include "safety/PrivateFiles.h"

#include "base/Files.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(PrivateFiles, FindsWhatStaysClosedAndWhatGitKnowsOfAccounts) {
    TemporaryFolder home;
    auto write = [&](const QString& name) { Files::write(home.path(name), "[core]\n"); };
    for (auto* name : {"app/.git/HEAD", "app/.git/config", "app/.git/modules/lib/part/HEAD",
                       "app/.git/modules/lib/part/config", "app/.git/objects/config", "mirror/HEAD",
                       "mirror/config", "mirror/.env", "app/config", "app/deep/.ENV.local"})
        write(name);
    auto found = PrivateFiles::below({home.path()}, {});
    auto all = [&](std::initializer_list<const char*> names) {
        std::set<QString> paths;
        for (auto* name : names) paths.insert(home.path(name));
        return paths;
    };
    EXPECT_EQ(std::set(found.secrets.begin(), found.secrets.end()),
              all({"mirror/.env", "app/deep/.ENV.local"}))
        << "also in what only looks like a repository";
    EXPECT_EQ(found.gitPlaces, all({"app/.git"}));
    std::set<QString> settings;
    for (const auto& [path, text] : found.gitSettings) settings.insert(path);
    EXPECT_EQ(settings, all({"app/.git/config", "app/.git/modules/lib/part/config", "mirror/config"}));
}

TEST(PrivateFiles, GitsSettingsLoseWhatOpensAccounts) {
    const std::pair<const char*, const char*> lines[] = {
        {"\turl = https://an:ghp_secret@github.com/an/app.git", "\turl = https://github.com/an/app.git"},
        {"\turl = https://secret@github.com/an/app.git", "\turl = https://github.com/an/app.git"},
        {"[url \"https://secret@github.com/\"]", "[url \"https://github.com/\"]"},
        {"\turl = git@github.com:an/app.git", "\turl = git@github.com:an/app.git"},
        {"\textraheader = AUTHORIZATION: basic c2VjcmV0", "\textraheader ="},
        {"\textraHeader = \"AUTHORIZATION: \\\n  basic secret\"", "\textraHeader ="},
        {"[http] extraheader = secret", "[http] extraheader ="},
        {"\thelper = \"!f() { echo password=secret; }; f\"", "\thelper ="},
        {"\tsmtpPass = secret", "\tsmtpPass ="},
        {"\tmy-token=secret", "\tmy-token="},
        {"\tfetch = +refs/heads/*:refs/remotes/origin/*", "\tfetch = +refs/heads/*:refs/remotes/origin/*"},
        {"\tname = Nguy\xC3\xAA\xCC\x83n \xFF", "\tname = Nguy\xC3\xAA\xCC\x83n \xFF"},
    };
    for (const auto& [line, left] : lines) {
        QByteArray before = "[core]\n", after = "\n\tbare = false\n";
        EXPECT_EQ(PrivateFiles::withoutPasswords(before + line + after), before + left + after);
    }
}

} // namespace orvane
