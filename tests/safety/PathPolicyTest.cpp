/*
 * Asks a PathPolicy about paths as a model or a person may write them, and compares the refusals
 * word for word, because the model is told the reason. A path is first brought to its real form,
 * with "~", "..", links and folder names resolved, and only then held against the roots and the
 * places that are never touched. The fixture builds a home in a temporary folder, where links and
 * folders are laid out for each test. Many of the files asked about do not exist, as the policy
 * must also answer for those still to be written.
 */
#include "safety/PathPolicy.h"

#include "base/Files.h"
#include "support/TemporaryFolder.h"

#include <QFile>

#include <gtest/gtest.h>

namespace orvane {

using Operation = PathPolicy::Operation;

struct PathPolicyTest : testing::Test {
    TemporaryFolder folder;
    const QString home = folder.path("home");

    // The standard one, for a desktop in Vietnamese. The test's own home lies in "/tmp", which may be read.
    PathPolicy policy() const {
        auto folders = PersonFolders::below(home);
        folders.documents = home + "/Tài liệu";
        // Data, logs, settings and secrets get places inside this home, two of them under
        // Projects, so that a readable root has something forbidden in it.
        auto roots = PathPolicy::standard(folders, {.dataRoot = home + "/.local/share/OrvaneOS",
                                                    .logsRoot = home + "/logs",
                                                    .home = home,
                                                    .settingsFile = home + "/Projects/settings.json",
                                                    .secretsFolder = home + "/Projects/secrets"})
                         .roots();
        // Left in, this root would make every path of the temporary home readable, and no refusal
        // for lying outside could show.
        std::erase(roots.readable, "/tmp");
        return PathPolicy(roots, home);
    }
    // The first path is the place of the link below home. The second is stored as given, so a
    // relative one counts from the folder of the link.
    void link(const QString& from, const QString& to) const {
        // All but the last part: for "Desktop/keys" it makes "Desktop".
        Files::makeFolder(home + "/" + from.section('/', 0, -2));
        ASSERT_TRUE(QFile::link(to, home + "/" + from));
    }
};

TEST_F(PathPolicyTest, WhichPathsMayBeReadAndWritten) {
    link("Desktop/keys", home + "/.aws");
    link("Desktop/notes", "../Projects/notes");
    link("Desktop/loop", "loop");
    link("Tài liệu/new.txt", home + "/.bashrc");
    link("Tài liệu/out", "/etc");

    const QString outside = "reading is only allowed under user folders";
    // Its name has a number where another account was first.
    auto shared = this->policy().roots().writable.back();
    const QString readOnly =
        "writing is only allowed under Desktop, Tài liệu, Downloads, Pictures, Movies, Music, "
        + shared.section('/', -1);
    // An empty string stands for a path that may be used.
    struct Case {
        QString path;
        // What the model is told; nothing where it may.
        QString read, write;
    };
    // Names are compared whole, so ".sshx" is not ".ssh" and "Documents2" is not "Documents", but
    // without regard to case, so ".ENV" is caught. A link counts as what it points to:
    // "Desktop/notes" leads into Projects and may be read, not written. The ".." is taken away
    // before links are followed: "out/../passwd" is "passwd" in the documents, although "out"
    // points to "/etc". What is off limits is refused for that reason even inside a readable root.
    const Case cases[] = {
        {"~/Tài liệu/Báo cáo.docx", "", ""},
        {"~/Tài liệu", "", ""},
        {"~/Desktop/a/new/folder/a.txt", "", ""},
        {shared + "/sketch.png", "", ""},
        {"~/Projects/app/main.c", "", readOnly},
        {"~/Projects/app/.gitignore", "", readOnly},
        {"~/Projects/app/.envrc", "", readOnly},
        {"~/Documents2/a.txt", outside, readOnly},
        {"~/.bashrc", outside, readOnly},
        {"~", outside, readOnly},
        {"/", outside, readOnly},

        // Never touched.
        {"~/.ssh/id_ed25519", ".ssh is off limits", ".ssh is off limits"},
        {"~/.sshx/file", outside, readOnly},
        {"~/.bash_history", ".bash_history is off limits", ".bash_history is off limits"},
        {"~/.mozilla/firefox/cookies.sqlite", ".mozilla is off limits", ".mozilla is off limits"},
        {"~/.local/share/keyrings/login.keyring", "share is off limits", "share is off limits"},
        {"~/.local/share/OrvaneOS/memory.sqlite", "OrvaneOS is off limits", "OrvaneOS is off limits"},
        {"~/Projects/secrets/key", "secrets is off limits", "secrets is off limits"},
        {"~/Projects/app/.env.local", ".env.local is off limits", ".env.local is off limits"},
        {"~/Tài liệu/.ENV", ".ENV is off limits", ".ENV is off limits"},
        {"~/Projects/app/.git/config", ".git metadata is off limits", ".git metadata is off limits"},
        {"/etc/passwd", "etc is off limits", "etc is off limits"},

        // By detours.
        {"~/Desktop/../Projects/a.txt", "", readOnly},
        {"~/Desktop/../.ssh/id_ed25519", ".ssh is off limits", ".ssh is off limits"},
        {"~/Desktop/keys/credentials", ".aws is off limits", ".aws is off limits"},
        {"~/Desktop/notes/a.txt", "", readOnly},
        {"~/Tài liệu/new.txt", outside, readOnly},
        {"~/Tài liệu/out/../passwd", "", ""},
        {"~/Tài liệu/out/passwd", "etc is off limits", "etc is off limits"},
    };
    auto policy = this->policy();
    auto reason = [&](const QString& path, Operation operation) {
        auto refusal = policy.refusal(path, operation);
        return refusal ? refusal->reason : QString();
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.path.toStdString());
        EXPECT_EQ(reason(test.path, Operation::read), test.read);
        EXPECT_EQ(reason(test.path, Operation::write), test.write);
    }
}

TEST_F(PathPolicyTest, ACheckGivesThePathToOpenOrSaysWhyNot) {
    link("Desktop/notes", "../Projects/notes");
    // The temporary folder may itself lie behind a link, so the expected path starts from its real
    // place.
    auto real = QFileInfo(folder.path()).canonicalFilePath() + "/home/Projects/notes/a.txt";
    // The resolved path comes back, and that is the one to open; the written one would go through
    // the link again.
    EXPECT_EQ(policy().check("~/Desktop/notes/a.txt", Operation::read), real);
    try {
        policy().check("~/.ssh/config", Operation::read);
        FAIL();
    } catch (const PathPolicy::Refusal& refusal) {
        // The refusal names the path as it was asked for, not as it was resolved.
        EXPECT_EQ(refusal.path, "~/.ssh/config");
        EXPECT_STREQ(refusal.what(), "~/.ssh/config: .ssh is off limits");
    }
    // Tools with folders of their own ask only for what is never touched.
    EXPECT_FALSE(policy().blockedRefusal("/srv/project/main.c"));
    // Such names are refused anywhere, also far from the home and its roots.
    EXPECT_TRUE(policy().blockedRefusal("/srv/project/.env"));
}

TEST_F(PathPolicyTest, KnowsThePersonsFoldersByTheirEnglishNames) {
    auto folders = PersonFolders::below(home);
    folders.documents = home + "/Tài liệu";
    auto policy = PathPolicy::standard(folders, {home + "/data", home + "/logs", home});
    // There is no folder "Documents" in this home, so the English name is taken for the one that
    // the person has.
    EXPECT_EQ(policy.check("~/Documents/a.txt", Operation::write), home + "/Tài liệu/a.txt");
    // Only the whole name is translated, not one that begins like it.
    EXPECT_EQ(policy.canonical("~/Documents2"), home + "/Documents2");
    Files::makeFolder(home + "/Documents");
    EXPECT_EQ(policy.canonical("~/Documents/a.txt"), home + "/Documents/a.txt") << "there is one";
}

// Models know how folders are called, and not whose home this is.
TEST_F(PathPolicyTest, KnowsTheFoldersThatAModelMeans) {
    auto policy = PathPolicy::standard(PersonFolders::below(home), {home + "/data", home + "/logs", home});
    // The left side is what a model writes, the right side what it means below this home. A home
    // that is not there is replaced by this one, so "/home/nobody-here/Documents/b/c.txt" becomes
    // "Documents/b/c.txt" in it.
    for (const auto& [written, meant] : std::map<QString, QString>{
             {"Desktop/a.txt", "/Desktop/a.txt"},
             {"/Downloads", "/Downloads"},
             {"/home/nobody-here/Documents/b/c.txt", "/Documents/b/c.txt"},
             {"/Users/minh/Pictures/../.ssh/key", "/.ssh/key"},
         })
        EXPECT_EQ(policy.canonical(written), home + meant);
    // Being moved into this home does not get a path past what is off limits there.
    EXPECT_TRUE(policy.refusal("/Users/minh/.ssh/key", Operation::read));
    // A known folder name further down a real path changes nothing.
    EXPECT_EQ(policy.canonical("/tmp/Desktop/a.txt"), "/tmp/Desktop/a.txt");
    // A bare name has no folder to go by; the refusal ends with a path that the model could use
    // instead.
    EXPECT_TRUE(policy.refusal("a.txt", Operation::write)->reason.endsWith("~/Documents/a.txt"));
}

TEST_F(PathPolicyTest, RootsMayBeLinks) {
    Files::makeFolder(folder.path("disk/music"));
    link("Music", folder.path("disk/music"));
    // The root and the path are both resolved, so the file is accepted by the name of the link and
    // by its real place.
    EXPECT_FALSE(policy().refusal("~/Music/song.ogg", Operation::write));
    EXPECT_FALSE(policy().refusal(folder.path("disk/music/song.ogg"), Operation::write));
    // The link opens the folder it points to, not the one around it.
    EXPECT_TRUE(policy().refusal(folder.path("disk/film.mkv"), Operation::read));
}

} // namespace orvane
