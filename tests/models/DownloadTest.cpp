/*
 * Downloads a small model from a hub made for the tests, and checks what lands in the cache, what
 * is asked of the network, and which error the person would see. A test sets how the hub behaves,
 * such as where it breaks off or which false size it announces, calls download() or failure(), and
 * then looks at the cache and at the hub's list of requests. A second download often follows, to
 * show that a failure leaves nothing behind that stops the next attempt.
 */
#include "DownloadTest.h"

#include "foundation/HttpReply.h"

namespace orvane {

TEST_F(DownloadTest, fetchesAModelIntoTheSharedCache) {
    EXPECT_FALSE(downloader->isCached(id));
    auto files = download();

    auto repository = folder.path("hub/models--owner--model");
    EXPECT_EQ(files.folder, repository + "/snapshots/" + hub.commit);
    EXPECT_EQ(files.weights, files.folder + "/weights.gguf");
    EXPECT_EQ(files.projector, files.folder + "/mmproj-weights.gguf");
    EXPECT_EQ(Files::read(files.weights), hub.files["weights.gguf"]);
    // As every program reads this cache.
    EXPECT_EQ(Files::read(repository + "/refs/main"), hub.commit.toUtf8());
    // Contents lie under blobs by their SHA-256, and the snapshot has links to them.
    EXPECT_EQ(QFile::symLinkTarget(files.weights), blob("weights.gguf"));
    EXPECT_FALSE(QFileInfo::exists(files.folder + "/README.md"));
    // 3,000,000 bytes of weights and 5,000 of the projector; README.md is not among the pinned
    // files.
    EXPECT_EQ(progress.back().received, 3'005'000);
    EXPECT_EQ(progress.back().total, 3'005'000);

    // From now on without the network, and without being asked for it.
    EXPECT_TRUE(downloader->isCached(id));
    sealed = true;
    purposes.clear();
    hub.requests.clear();
    EXPECT_EQ(download(), files);
    EXPECT_TRUE(purposes.empty());
    EXPECT_TRUE(hub.requests.empty());
}

TEST_F(DownloadTest, goesOnWhereTheConnectionBroke) {
    // Bytes sent before each break: 1,000,000 and 500,000 make the 1,500,000 from which the next
    // request goes on. The five zeros are attempts that bring nothing; these are endured, while
    // the seven in the next test are too many.
    hub.breaksAfter = {1'000'000, 500'000, 0, 0, 0, 0, 0};
    EXPECT_EQ(Files::read(download().weights), hub.files["weights.gguf"]);
    EXPECT_TRUE(std::ranges::count(hub.requests, "GET /cdn/owner/model/x/weights.gguf from 1500000"));
}

TEST_F(DownloadTest, givesUpWhenNothingComesAndResumesNextTime) {
    hub.breaksAfter = {1'000'000, 0, 0, 0, 0, 0, 0, 0};
    EXPECT_EQ(failure(), UserFacingError::Category::offline);
    EXPECT_FALSE(downloader->isCached(id));
    EXPECT_EQ(partialSize(), 1'000'000);
    hub.breaksAfter.clear();
    EXPECT_EQ(Files::read(download().weights), hub.files["weights.gguf"]);
}

TEST_F(DownloadTest, notesThatItsFileWasDeleted) {
    auto clear = [this](const DownloadProgress&) {
        QDir(cache.repositoryFolder("owner/model")).removeRecursively();
    };
    try {
        await(downloader->download({.id = id, .progress = clear}), clock);
        ADD_FAILURE() << "it succeeded";
    } catch (const Error&) {
        EXPECT_EQ(UserFacingError::message(std::current_exception(), AppLanguage::vi),
                  "Đã có lỗi xảy ra. Bạn thử lại nhé.");
    }
    EXPECT_EQ(Files::read(download().weights), hub.files["weights.gguf"]);
}

TEST_F(DownloadTest, tellsAStandstillFromAStop) {
    QNetworkAccessManager network;
    QNetworkRequest request(hub.url().resolved(QUrl("/cdn/owner/model/x/weights.gguf")));
    // Qt aborts a transfer that stands still for 50 ms and reports it as a cancelled operation,
    // just as it does after abort(). HttpReply has to tell the two apart.
    request.setTransferTimeout(50);
    hub.stallsAfter = {1000};
    HttpReply reply(network.get(request));
    await(reply.finished({}));
    try {
        reply.throwNetworkError();
        ADD_FAILURE() << "it succeeded";
    } catch (const Error&) {
        EXPECT_EQ(UserFacingError::classify(std::current_exception()), UserFacingError::Category::timeout);
    }
}

TEST_F(DownloadTest, saysWhatTheServerAnswered) {
    QNetworkAccessManager network;
    // An address of 200 characters that the hub does not know: the message gives the status and
    // leaves the address out.
    HttpReply reply(network.get(QNetworkRequest(hub.url().resolved(QUrl("/" + QString(200, 'x'))))));
    await(reply.finished({}));
    try {
        reply.throwNetworkError();
        ADD_FAILURE() << "it succeeded";
    } catch (const Error&) {
        EXPECT_EQ(UserFacingError::message(std::current_exception(), AppLanguage::en),
                  "The server answered with error 404. Please try again later.");
    }
}

TEST_F(DownloadTest, countsNoFileWithAWrongDigest) {
    auto right = hub.files["weights.gguf"];
    // Taken before the byte is changed, so the hub goes on announcing the digest of the right
    // contents.
    hub.claimedSha256["weights.gguf"] = hub.sha256("weights.gguf");
    // One flipped bit leaves the size as it was; only the digest can tell.
    hub.files["weights.gguf"][1'234'567] = char(hub.files["weights.gguf"][1'234'567] ^ 1);
    EXPECT_EQ(failure(), UserFacingError::Category::checksumMismatch);
    EXPECT_FALSE(downloader->isCached(id));

    hub.files["weights.gguf"] = right;
    EXPECT_EQ(Files::read(download().weights), right);

    // Another file than the one we know is not even fetched.
    pin({{"weights.gguf", QString("ab").repeated(32)}});
    Files::remove(folder.path("hub"));
    hub.requests.clear();
    EXPECT_EQ(failure(), UserFacingError::Category::checksumMismatch);
    // The pinned digest, "ab" 32 times, differs from the announced one, so the file is refused
    // before it is asked for.
    EXPECT_EQ(hub.downloads(), 0);
}

TEST_F(DownloadTest, whatFailsItsCheckIsFetchedAnew) {
    pin({{"weights.gguf", hub.sha256("weights.gguf")}, {"mmproj-*.gguf", ""}});
    for (const char* damaged : {"weights.gguf", "mmproj-weights.gguf"}) {
        download();
        // Changed behind its name, or cut short.
        auto path = blob(damaged);
        Files::write(path, hub.files[damaged].chopped(100));
        // The first call reports the damage; the one after it fetches the damaged file again, and
        // that file alone.
        EXPECT_EQ(failure(), UserFacingError::Category::checksumMismatch);
        EXPECT_FALSE(downloader->isCached(id)) << damaged;
        hub.requests.clear();
        EXPECT_EQ(Files::read(download().folder + "/" + damaged), hub.files[damaged]);
        EXPECT_EQ(hub.downloads(), 1);
        EXPECT_FALSE(QFileInfo::exists(path + ".damaged")) << "its successor is there";
    }

    // Neither size nor time tell of it; the model did.
    auto weights = blob("weights.gguf");
    auto time = QFileInfo(weights).lastModified();
    QFile file(weights);
    ASSERT_TRUE(file.open(QFile::ReadWrite) && file.seek(1'000'000) && file.write("damage") == 6
                && file.flush());
    // Set after flush(), since a later write would change the time again.
    ASSERT_TRUE(file.setFileTime(time, QFile::FileModificationTime));
    file.close();
    EXPECT_TRUE(downloader->isCached(id));
    download();
    // With size and time unchanged, isCached() and download() have just accepted the file.
    // distrust() makes the next download go by the contents.
    downloader->distrust(id);
    EXPECT_EQ(failure(), UserFacingError::Category::checksumMismatch);
    EXPECT_FALSE(downloader->isCached(id));
}

TEST_F(DownloadTest, takesNoMoreThanWasAnnounced) {
    hub.claimedSize["weights.gguf"] = 1'000'000;
    hub.hidesLength = true;
    EXPECT_EQ(failure(), UserFacingError::Category::checksumMismatch);
    // The hub has 3,000,000 bytes but announced 1,000,000, and no more than that may reach the
    // disk.
    EXPECT_LE(partialSize(), 1'000'000);
}

// The owner uploads a new version, and other programs fetch it into the shared cache.
TEST_F(DownloadTest, staysWithTheVersionThatItKnows) {
    auto ours = hub.files;
    hub.before["00ff"] = {{"weights.gguf", "the first attempt"}, {"mmproj-weights.gguf", "x"}};
    hub.before["0a0a"] = ours;
    hub.files["weights.gguf"] = Crypto::randomBytes(2'000'000);
    // The newest weights are now others. The pinned digest leads to the earlier commit that has
    // ours, not to the one with the first attempt.
    auto files = download();
    EXPECT_EQ(Files::read(files.weights), ours["weights.gguf"]);
    EXPECT_EQ(files.weightsSha256, QString::fromLatin1(Crypto::sha256(ours["weights.gguf"]).toHex()));

    GatedHubDownloader::Request newest{.id = "owner/model"};
    // Asked for by repository instead of by the pinned id, the newest version goes into the same
    // cache, in a snapshot folder of its own. Ours must still be found there afterwards.
    ASSERT_NE(await(downloader->download(newest), clock).folder, files.folder);
    hub.requests.clear();
    EXPECT_TRUE(downloader->isCached(id));
    EXPECT_EQ(download(), files);
    EXPECT_TRUE(hub.requests.empty());
}

TEST_F(DownloadTest, saysThatTheDiskIsFull) {
    // 2^60 bytes are more than the disk has room for, which is noticed before any download starts.
    hub.claimedSize["weights.gguf"] = qint64(1) << 60;
    EXPECT_EQ(failure(), UserFacingError::Category::diskFull);
    EXPECT_EQ(hub.downloads(), 0);

    // It fills up on the way.
    hub.claimedSize.clear();
    auto partial = blob("weights.gguf") + ".incomplete";
    Files::remove(partial);
    // On Linux, writing to /dev/full fails as on a full disk, and the link leads the partial file
    // there.
    ASSERT_TRUE(QFile::link("/dev/full", partial));
    EXPECT_EQ(failure(), UserFacingError::Category::diskFull);
    EXPECT_FALSE(downloader->isCached(id));
}

TEST_F(DownloadTest, saysWhatIsMissing) {
    auto describeFailure = [&](const QString& id) {
        try {
            await(downloader->download({.id = id}), clock);
        } catch (const Error& error) {
            return error.description;
        }
        return QString();
    };
    EXPECT_EQ(describeFailure("owner/other"), "The hub has no repository owner/other at main.");
    EXPECT_EQ(describeFailure("no repository"), "Not a repository id: no repository");
    EXPECT_EQ(describeFailure("../.."), "Not a repository id: ../..");
    // The line break at the end is a case of its own: in many regular expressions $ also matches
    // just before it.
    EXPECT_EQ(describeFailure("owner/model\n"), "Not a repository id: owner/model\n");
    sealed = true;
    EXPECT_EQ(describeFailure(id), "Air-gapped: the model " + id
                                       + " is not on this computer, and sealed mode does "
                                         "not allow downloading it.");
    EXPECT_EQ(purposes.back(), "download model " + id);
}

TEST_F(DownloadTest, takesNoNamesThatLeadOutOfTheCache) {
    hub.files["../../../stolen"] = "x";
    hub.files["/tmp/stolen"] = "x";
    hub.files["sub/../../stolen"] = "x";
    hub.files["sub/fine"] = "y";
    // Asked for by repository, so README.md comes too. Names that climb out of the folder or start
    // at the root are left out, while "sub/fine" shows that folders as such are allowed.
    auto files = await(downloader->download({.id = "owner/model"}), clock);
    EXPECT_EQ(HubCache::filesIn(files.folder),
              (std::vector<QString>{"README.md", "mmproj-weights.gguf", "sub/fine", "weights.gguf"}));
    EXPECT_EQ(Files::read(files.folder + "/sub/fine"), "y");
}

TEST_F(DownloadTest, endsWhenSealedAndWhenStopped) {
    // The file has begun to arrive, and nothing more comes.
    auto onceUnderWay = [&](std::function<void()> act) {
        hub.requests.clear();
        hub.stallsAfter = {1'000'000};
        return [this, act, done = false]() mutable {
            settle();
            if (hub.downloads() && !std::exchange(done, true)) act();
            if (auto next = clock.nextTimer()) clock.advance(*next);
        };
    };
    EXPECT_THROW(await(downloader->download({.id = id}), onceUnderWay([&] { sealed = true; })), AirGapError);
    EXPECT_FALSE(downloader->isDownloading());

    sealed = false;
    // Stopping is a task of its own, started beside the download that await() is still waiting
    // for.
    auto stop = [&] { spawn(downloader->stopDownloads(), "test"); };
    EXPECT_THROW(await(downloader->download({.id = id}), onceUnderWay(stop)), Cancelled);
    EXPECT_FALSE(downloader->isDownloading());
    EXPECT_EQ(Files::read(download().weights), hub.files["weights.gguf"]);
}

} // namespace orvane
