/*
 * Checks for and downloads updates from a small https site on this computer, with a feed signed by
 * the project's own signing tool. SetUp makes a key pair, gives the public half to the build and
 * serves the package with its signed release. Tests then change the site, the build, the settings
 * or the files on disk, and look at the outcome and at the requests that reached the site. check()
 * builds a new checker from the current build and settings, and download() uses the one from the
 * last check(), so a check has to come first.
 */
#include "updates/UpdateChecker.h"

#include "base/Crypto.h"
#include "base/Files.h"
#include "foundation/UserFacingError.h"
#include "support/Await.h"
#include "updates/AppVersion.h"
#include "web/SmallCertificate.h"
#include "web/SmallSite.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

using Kind = UpdateChecker::CheckResult::Kind;

// Missing parts count as zero and a suffix after a dash is dropped, so 1.3.0-beta.2 equals 1.3.
// Parts compare as numbers: 1.10.0 is above 1.9.9, though as text it would be below. The last of
// the refused texts is too large for 64 bits.
TEST(AppVersionTest, ReadsAndComparesReleaseNumbers) {
    auto version = AppVersion::parse;
    EXPECT_EQ(version(" v1.2\n"), version("1.2.0"));
    EXPECT_EQ(version("1.3.0-beta.2"), version("1.3"));
    EXPECT_GT(version("1.10.0"), version("1.9.9"));
    for (auto text : {"", "v", "1.2.3.4", "1..2", "1.2.3+7", "-1", "1. 2", "one", "99999999999999999999"})
        EXPECT_FALSE(version(text)) << text;
}

// A feed as setup/sign-release writes it, over https on this computer.
struct UpdateCheckerTest : testing::Test {
    // The order matters: the site needs the certificate, and the build's feed address needs the
    // port of the site.
    TemporaryFolder folder;
    SmallCertificate certificate{"localhost"};
    SmallSite site{QHostAddress::LocalHost, certificate.server()};
    // The heading of an ar archive, 8 bytes, and 300,000 random ones make 300,008, the size that
    // the range further down counts on.
    const QByteArray package = QByteArray("!<arch>\n") + Crypto::randomBytes(300'000);
    const QString key = folder.path("key"), downloaded = folder.path("Downloads/orvane_0.2_amd64.deb");
    ManualClock clock;
    Settings settings;
    bool sealed = false;
    UpdateChecker::Build build{.version = "0.1", .feed = address("/release.json")};
    std::optional<UpdateChecker> updates;

    // Waits without limit. A failing program marks the test as failed with its error text, but
    // what it wrote is still returned.
    static QByteArray output(const QString& program, const QStringList& arguments) {
        QProcess process;
        process.start(program, arguments);
        process.waitForFinished(-1);
        EXPECT_EQ(process.exitCode(), 0) << process.readAllStandardError().data();
        return process.readAllStandardOutput();
    }
    void SetUp() override {
        certificate.trust();
        output("openssl", {"genpkey", "-algorithm", "ed25519", "-out", key});
        // The DER form of an Ed25519 public key ends with the 32 bytes of the key itself, and the
        // checker takes those as Base64.
        build.publicKey =
            output("openssl", {"pkey", "-in", key, "-pubout", "-outform", "DER"}).right(32).toBase64();
        Files::write(folder.path("package"), package);
        Files::write(folder.path("notes"), "Quicker, and “quoted”\n");
        site.pages["/orvane_0.2_amd64.deb"] = {.body = package};
        site.pages["/release.json"] = {.body = release()};
    }

    QString address(const QString& path) const {
        return "https://localhost:" + QString::number(site.port()) + path;
    }
    // Signs the package from the folder whatever address is given, so a test can have a valid
    // signature over a bad address or version. The tool's path is relative, so the tests must run
    // from the folder that holds setup.
    QByteArray release(const QString& version = "0.2", QString at = {}) const {
        if (at.isEmpty()) at = address("/orvane_0.2_amd64.deb");
        return output("setup/sign-release", {key, folder.path("package"), at, version, folder.path("notes")});
    }
    // Reads the flag when asked, so a test can seal a checker that already exists.
    Task<bool> permits() { co_return !sealed; }
    UpdateChecker::CheckResult check(AppLanguage language = AppLanguage::en) {
        updates.emplace(settings, NetworkGate{[this](QString) { return permits(); }}, clock,
                        folder.path("Downloads"), build);
        return await(updates->check(language));
    }
    QString refusal() {
        auto result = check();
        EXPECT_EQ(result.kind, Kind::failed);
        return result.message;
    }
    // Gives the path of the finished file or else the message the person would read, so one
    // comparison covers both outcomes.
    QString download(const SignedReleaseManifest& release) {
        try {
            return await(updates->download(release, AppLanguage::en));
        } catch (const Error&) {
            return UserFacingError::message(std::current_exception(), AppLanguage::en);
        }
    }
};

TEST_F(UpdateCheckerTest, FindsASignedReleaseAndFetchesItsPackage) {
    auto found = check();
    ASSERT_EQ(found.kind, Kind::updateAvailable) << qPrintable(found.message);
    EXPECT_EQ(found.release.version, "0.2");
    EXPECT_EQ(found.release.notes, "Quicker, and “quoted”");
    // An older file of that name stays until the new one is whole.
    Files::write(downloaded, "older");
    // The failure must leave the older file as it was. The later success puts the new package in
    // its place.
    site.pages["/orvane_0.2_amd64.deb"].status = "503 Busy";
    EXPECT_EQ(download(found.release), "The server answered with error 503. Please try again later.");
    EXPECT_EQ(Files::read(downloaded), "older");
    site.pages["/orvane_0.2_amd64.deb"].status = "200 OK";
    EXPECT_EQ(download(found.release), downloaded);
    EXPECT_EQ(Files::read(downloaded), package);

    // The second time there is nothing to fetch.
    site.requests.clear();
    EXPECT_EQ(download(found.release), downloaded);
    EXPECT_TRUE(site.requests.empty());

    // 0.2.0 is the same release as 0.2, and 1.0 is already beyond it.
    build.version = "0.2.0";
    EXPECT_EQ(check().kind, Kind::upToDate);
    build.version = "1.0";
    EXPECT_EQ(check().kind, Kind::upToDate);
}

TEST_F(UpdateCheckerTest, RefusesWhatIsNotAsItWasSigned) {
    const auto signature = "The new version is not signed by those who release Orvane, so it was refused.";
    const auto digest = "The new version does not say how to check its download, so it was refused.";
    const auto good = *JsonValue::parse(site.pages["/release.json"].body);
    const auto size = qint64(package.size());
    struct Change {
        QString field;
        JsonValue value;
        QString reason;
    };
    // Each row spoils one field of a good release. Either signature alone is enough to refuse it
    // when damaged. Malformed fields get their own reason although the signature no longer fits
    // them either: the digest ending in "ag" has its 64 characters, but g is no hexadecimal digit.
    for (const auto& [field, value, reason] : std::vector<Change>{
             {"version", "0.3", signature},
             {"notes", "Better than ever", signature},
             {"sha256", QString("ab").repeated(32), signature},
             {"size_bytes", size + 1, signature},
             {"download_url", address("/other.deb"), signature},
             // It goes before the signed one.
             {"dmg_url", address("/other.deb"), signature},
             {"ed25519_signature", good["ed25519_signature_v2"], signature},
             {"ed25519_signature", " ", signature},
             {"ed25519_signature_v2", nullptr, signature},
             {"ed25519_signature_v2", "no Base64!", signature},
             {"sha256", QString("ab").repeated(31) + "ag", digest},
             {"sha256", nullptr, digest},
             {"download_url", nullptr, "The new version has no safe download address, so it was refused."},
             {"version", nullptr, "The update address answered with something other than a release."},
             {"size_bytes", 1.5, "The update address answered with something other than a release."}}) {
        // Starts from the good release again, so that no earlier change adds to this one.
        auto changed = good;
        changed.object()->set(field, value);
        site.pages["/release.json"].body = changed.toJson();
        EXPECT_EQ(refusal(), reason) << qPrintable(field) << " " << value.toJson().data();
    }

    // Signed, and wrong all the same.
    site.pages["/release.json"].body = release("0.2.0.1");
    EXPECT_EQ(refusal(), "The new version has no valid version number, so it was refused.");
    site.pages["/release.json"].body = release("0.2", "http://localhost/orvane.deb");
    EXPECT_EQ(refusal(), "The new version has no safe download address, so it was refused.");

    site.pages["/release.json"].body = good.toJson();
    // As long as a real key, but not the one that signed.
    build.publicKey = QByteArray(32, 7).toBase64();
    EXPECT_EQ(refusal(), signature);
    build.publicKey = " ";
    EXPECT_EQ(refusal(), "This copy of Orvane has no key to check new versions with.");
    // The key is still blank here, yet the answer is the 404: the feed is fetched before the key
    // is looked at.
    site.pages.erase("/release.json");
    EXPECT_EQ(refusal(), "The server answered with error 404. Please try again later.");
}

TEST_F(UpdateCheckerTest, RefusesAnotherPackageThanTheSignedOne) {
    auto found = check();
    auto& served = site.pages["/orvane_0.2_amd64.deb"].body;
    // One flipped bit leaves the size right, so the digest has to find it. The four bytes added
    // below are caught by the size.
    served[1000] = char(served[1000] ^ 1);
    EXPECT_EQ(download(found.release), "The download is damaged and was not used. Please download it again.");
    served = package + "more";
    EXPECT_EQ(download(found.release), "The file is not the size it should be, so it was not used.");
    EXPECT_FALSE(QFileInfo::exists(downloaded));
    served = package;
    EXPECT_EQ(download(found.release), downloaded);
}

TEST_F(UpdateCheckerTest, GoesOnWithWhatArrivedBefore) {
    auto found = check();
    const auto partial = ResumableDownloader::incompletePath(downloaded);
    auto& page = site.pages["/orvane_0.2_amd64.deb"];
    // With 1000 bytes on disk the request has to start at byte 1000. The range counts from zero
    // and includes its end, so the last byte of 300,008 is 300,007.
    Files::write(partial, package.left(1000));
    page = {.status = "206 Partial Content",
            .headers = "Content-Range: bytes 1000-300007/300008\r\n",
            .body = package.mid(1000)};
    EXPECT_EQ(download(found.release), downloaded);
    EXPECT_TRUE(site.requests.back().contains("bytes=1000-"));

    // Whole, but for its name.
    Files::remove(downloaded);
    Files::write(partial, package);
    site.requests.clear();
    EXPECT_EQ(download(found.release), downloaded);
    EXPECT_TRUE(site.requests.empty());

    // A server that goes on elsewhere is asked for the whole file.
    Files::remove(downloaded);
    // Now 2000 bytes are there, but the page still answers from byte 1000. The rest would not fit,
    // so the downloader asks again without a range, gets the same partial answer and gives up.
    Files::write(partial, package.left(2000));
    EXPECT_EQ(download(found.release), "Invalid HTTP response.");
    EXPECT_FALSE(site.requests.back().contains("bytes="));
    page = {.body = package};
    EXPECT_EQ(download(found.release), downloaded);
    EXPECT_EQ(Files::read(downloaded), package);
}

TEST_F(UpdateCheckerTest, TakesOnlyPlainFileNames) {
    // A name that is missing, hidden, or holds a slash or backslash once decoded gives way to
    // orvane.deb.
    for (auto path : {"/", "/.profile", "/x%2F.profile", "/a%5Cb"}) {
        site.pages[path] = {.body = package};
        site.pages["/release.json"].body = release("0.2", address(path));
        EXPECT_EQ(download(check().release), folder.path("Downloads/orvane.deb")) << path;
        // Otherwise the next round would find the whole package there and fetch nothing.
        Files::remove(folder.path("Downloads/orvane.deb"));
    }
    // Hidden entries have to be listed too, or a stray .profile would go unnoticed.
    EXPECT_TRUE(
        QDir(folder.path("Downloads")).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));
}

TEST_F(UpdateCheckerTest, AsksNobodyWithoutAnAddressOrInSealedMode) {
    auto found = check();
    site.requests.clear();
    // An address of the person's that is not https with a host does not fall back on the build's
    // feed, though that one works.
    for (auto feed : {"", " ", "http://localhost/release.json", "https:///release.json", "release.json"}) {
        settings.set("orvane.update.feedURL", feed);
        EXPECT_EQ(check().kind, Kind::notConfigured) << feed;
    }
    sealed = true;
    // The last bad address is still set, so sealed mode is reported ahead of it.
    EXPECT_EQ(check().kind, Kind::blockedBySealedMode);
    EXPECT_EQ(download(found.release), "Sealed mode is on, so Orvane stays offline.");
    EXPECT_TRUE(site.requests.empty());
    // The person's own address goes before the build's.
    sealed = false;
    settings.set("orvane.update.feedURL", address("/mine.json"));
    // Nothing is served at this address, so the 404 shows that it was asked. The build's feed
    // would have offered an update.
    EXPECT_EQ(refusal(), "The server answered with error 404. Please try again later.");
}

} // namespace
} // namespace orvane
