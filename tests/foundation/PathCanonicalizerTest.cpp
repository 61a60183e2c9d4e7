/*
 * Builds a small tree with links in a temporary folder and compares canonical() with the place
 * where each path should end. The other functions, isInside() and withTilde(), work on plain text
 * and need no files. Expected paths start from the resolved root, because canonical() resolves
 * links above the test folder as well.
 */
#include "foundation/PathCanonicalizer.h"

#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

using namespace orvane;
using PathCanonicalizer::canonical;

namespace {

// home/, home/letters/ and secret/ in a folder of their own.
struct PathCanonicalizerTest : testing::Test {
    TemporaryFolder folder;
    // Resolved first, since the temporary folder may itself be reached through a link. The members
    // are initialized in this order, and each one needs the one before.
    QString root = QFileInfo(folder.path()).canonicalFilePath();
    QString home = root + "/home";

    void SetUp() override {
        QDir(root).mkpath("home/letters");
        QDir(root).mkpath("secret/deep");
    }
    // The name counts from the root, but the target is stored as given, so a relative target stays
    // relative to the folder of the link.
    void link(const QString& target, const QString& name) {
        ASSERT_TRUE(QFile::link(target, root + "/" + name));
    }
};

TEST_F(PathCanonicalizerTest, foldsTextAndFollowsLinks) {
    link(root + "/secret", "home/out");
    link("../secret/deep", "home/relative");
    // The target does not exist. The link must still be followed, with the missing rest kept in
    // the answer.
    link("new/file.txt", "home/letters/notYet");
    // ".." is folded in the text before links are followed: "~/relative/../x" is home/x, although
    // "relative" leads to secret/deep and following it first would give secret/x.
    struct {
        QString path, canonical;
    } cases[] = {
        {"~", home},
        {"~/letters/../letters/./a.txt", home + "/letters/a.txt"},
        {"/", "/"},
        {"/../..", "/"},
        {home + "/a/b/c", home + "/a/b/c"},
        {"~/out/key", root + "/secret/key"},
        {"~/relative/../x", home + "/x"},
        {"~/relative/x", root + "/secret/deep/x"},
        {"~/letters/notYet", home + "/letters/new/file.txt"},
        {QDir::currentPath() + "/x", QFileInfo(QDir::currentPath()).canonicalFilePath() + "/x"},
        {"x", QFileInfo(QDir::currentPath()).canonicalFilePath() + "/x"},
        {"~root", QFileInfo("/root").exists() ? "/root" : canonical("~root")},
    };
    for (const auto& [path, expected] : cases) EXPECT_EQ(canonical(path, home), expected) << qPrintable(path);
}

TEST_F(PathCanonicalizerTest, findsNamesWhoseAccentsAreStoredOtherwise) {
    auto apart = [](const QString& name) { return name.normalized(QString::NormalizationForm_D); };
    // The folder is stored with its accents as separate characters, while the link and the first
    // question spell them composed. The stored spelling must come back for what exists; a name
    // that does not exist keeps the spelling it was asked with.
    QDir(home).mkpath(apart("Tài liệu"));
    link("Tài liệu", "home/link");
    EXPECT_EQ(canonical("~/Tài liệu/mới.txt", home), home + "/" + apart("Tài liệu") + "/mới.txt");
    EXPECT_EQ(canonical("~/link/a", home), home + "/" + apart("Tài liệu") + "/a");
    EXPECT_EQ(canonical(apart("~/mới"), home), home + "/" + apart("mới"));
}

// home/shortcut leads into secret/deep, whose own link "up" climbs from where it really lies.
TEST_F(PathCanonicalizerTest, judgesARelativeLinkByTheFolderItLiesIn) {
    link("../secret/deep", "home/shortcut");
    link("../key", "secret/deep/up");
    // "up" holds "../key" and lies in secret/deep, so it leads to secret/key. Counted from the
    // text ~/shortcut it would give home/key.
    EXPECT_EQ(canonical("~/shortcut/up", home), root + "/secret/key");
}

TEST_F(PathCanonicalizerTest, leadsWhereTheSystemLeads) {
    // A chain that the system still follows, and one that it refuses.
    QFile(root + "/secret/key").open(QIODevice::WriteOnly);
    link("../secret/key", "home/0");
    // Link i points to i - 1, so opening "39" follows 40 links and "40" follows 41. Linux gives up
    // after 40, which puts these two names on either side of its limit.
    for (int i = 1; i <= 50; ++i) link(QString::number(i - 1), "home/" + QString::number(i));
    link("circle2", "home/circle1");
    link("circle1", "home/circle2");
    for (QString name : {"5", "39", "40", "50", "circle1"}) {
        auto path = canonical("~/" + name, home);
        QFile asked(home + "/" + name), answered(path);
        // Compares with the system's own answer instead of a fixed number: a path may open through
        // canonical() exactly when the original name opens.
        EXPECT_EQ(asked.open(QIODevice::ReadOnly), answered.open(QIODevice::ReadOnly)) << qPrintable(name);
        // Never a way around: what opens lies where the answer says.
        if (answered.isOpen()) {
            EXPECT_EQ(path, root + "/secret/key");
        }
    }
}

TEST_F(PathCanonicalizerTest, comparesWholeComponents) {
    using PathCanonicalizer::isInside;
    // A folder is inside itself, and a slash at its end makes no difference. A shared beginning is
    // not enough: /a/bc is not in /a/b.
    EXPECT_TRUE(isInside("/a/b", "/a/b"));
    EXPECT_TRUE(isInside("/a/b/c", "/a/b/"));
    EXPECT_TRUE(isInside("/a", "/"));
    EXPECT_FALSE(isInside("/a/bc", "/a/b"));
    EXPECT_FALSE(isInside("/a", "/a/b"));
}

TEST_F(PathCanonicalizerTest, showsTheHomeFolderAsTilde) {
    // The folder has to end where its name ends. A full stop that closes a sentence is such an
    // end, but ".old" continues the name, as does "na"; a path that merely contains /home/an
    // further in stays as well.
    struct {
        QString text, shown;
    } cases[] = {
        {"/home/an", "~"},
        {"/home/an/letter.txt", "~/letter.txt"},
        {"Cannot read /home/an/a.txt or '/home/an'.", "Cannot read ~/a.txt or '~'."},
        {"Nothing in /home/an.", "Nothing in ~."},
        {"/home/anna/letter.txt", "/home/anna/letter.txt"},
        {"/home/an.old/letter.txt", "/home/an.old/letter.txt"},
        {"/backup/home/an/x", "/backup/home/an/x"},
    };
    for (const auto& [text, shown] : cases) EXPECT_EQ(PathCanonicalizer::withTilde(text, "/home/an"), shown);
    // With "/" as home, replacing it would put a tilde into every absolute path, so the text is
    // left alone.
    EXPECT_EQ(PathCanonicalizer::withTilde("/a", "/"), "/a");
}

} // namespace
