/*
 * Checks how a folder of model files is compared with what a manifest knows of the model. The
 * tests at either end ask manifests for their entries, while the fixture between them writes small
 * files into a temporary folder and has them verified. Verification throws when something is
 * wrong, which the fixture turns into a text; the question of completeness is answered with yes or
 * no. Digests are remembered from one verification to the next, so the steps of a test build on
 * each other.
 */
#include "models/ModelManifest.h"
#include "base/Files.h"
#include "base/JsonValue.h"
#include "models/ModelCatalogue.h"
#include "support/TemporaryFolder.h"

#include <QDateTime>
#include <QFile>
#include <QtEndian>

#include <gtest/gtest.h>

namespace orvane {

TEST(ModelManifest, knowsTheFilesOfEveryModelThatIsOffered) {
    auto models = ModelCatalogue::selectable();
    models.push_back(ModelCatalogue::separateVision());
    for (const auto& model : models) {
        const auto* entry = ModelManifest::standard().entry(model.id);
        ASSERT_TRUE(entry) << model.id.toStdString();
        // What reads pictures needs a projector.
        bool sees = ModelCatalogue::handlesVision(model.id) || model == ModelCatalogue::separateVision();
        EXPECT_EQ(entry->files.size(), sees ? 2u : 1u) << model.id.toStdString();
        // A digest may be left empty; otherwise it has the 64 hexadecimal digits of a SHA-256.
        for (const auto& file : entry->files) EXPECT_TRUE(file.sha256.isEmpty() || file.sha256.size() == 64);
    }
    EXPECT_EQ(ModelManifest::standard().revision("somebody/else"), "main");
}

// A model that the manifest does not know, in safetensors.
struct VerificationTest : testing::Test {
    TemporaryFolder folder;
    // Without entries there are no published digests, so the first verification has nothing to
    // compare the contents with.
    ModelManifest manifest{{}};

    void put(const QString& name, const QByteArray& bytes) { Files::write(folder.path(name), bytes); }
    // A safetensors file starts with the length of its header in 8 little-endian bytes. 100 bytes
    // follow here, so lengths from 1 to 100 fit into the file.
    static QByteArray weights(quint64 headerLength, char content = 'x') {
        QByteArray bytes(8, 0);
        qToLittleEndian(headerLength, bytes.data());
        return bytes + QByteArray(100, content);
    }
    void putIndex(const std::vector<QString>& shards) {
        JsonObject map;
        // The growing size of the map gives each tensor a key of its own, so one shard can be
        // listed for several tensors.
        for (const auto& shard : shards) map.set("tensor" + QString::number(map.size()), shard);
        put("model.safetensors.index.json", JsonValue(JsonObject{{"weight_map", map}}).toJson());
    }
    // What is wrong; empty when nothing is.
    QString problem() {
        // Only a VerificationError becomes text; another exception escapes and fails the test.
        try {
            manifest.verify(folder.path(), "some/model");
        } catch (const VerificationError& error) {
            return error.description;
        }
        return {};
    }
    // Sets the time explicitly, since two writes in quick succession could carry the same one.
    // ReadWrite leaves the contents as they are.
    void touch(const QString& name, int seconds) {
        QFile file(folder.path(name));
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        file.setFileTime(QDateTime::currentDateTime().addSecs(seconds), QFile::FileModificationTime);
    }
};

TEST_F(VerificationTest, vouchesForWhatItHashedAndNoticesEveryChange) {
    EXPECT_EQ(problem(), "");
    EXPECT_FALSE(QFile::exists(folder.path(".orvane-shard-digests.json")));

    putIndex({"a.safetensors", "b.safetensors", "a.safetensors"});
    put("a.safetensors", weights(20));
    EXPECT_EQ(problem(), "Missing model file 'b.safetensors' for some/model.");
    // 100 is the longest header that still fits.
    put("b.safetensors", weights(100));
    EXPECT_EQ(problem(), "");

    // Touched but the same; then another content of the same size at another time.
    touch("a.safetensors", 60);
    EXPECT_EQ(problem(), "");
    put("a.safetensors", weights(20, 'y'));
    touch("a.safetensors", 120);
    EXPECT_TRUE(problem().startsWith("SHA-256 mismatch for 'a.safetensors' in some/model: expected "));
}

TEST_F(VerificationTest, whatIsSeenFirstMustBeWhatItsMakerPublished) {
    constexpr auto digestOfSpeech = "f3690b9c34140c9e338436491b2e56ea6410dd7e";
    // The SHA-256 is empty, which leaves the SHA-1 to decide, even on the first verification.
    manifest = ModelManifest({{.id = "some/model",
                               .repository = "some/model",
                               .revision = "main",
                               .files = {{"ggml-x.bin", "", digestOfSpeech}}}});
    put("ggml-x.bin", "screech");
    EXPECT_TRUE(problem().startsWith("SHA-1 checksum mismatch for 'ggml-x.bin' in some/model: expected "));
    put("ggml-x.bin", "speech");
    EXPECT_EQ(problem(), "");
}

TEST_F(VerificationTest, refusesDamagedHeadersAndNamesThatLeadElsewhere) {
    // No header, one byte more than there is, and a length far beyond the file.
    for (quint64 length : {quint64(0), quint64(101), quint64(1) << 60}) {
        put("model.safetensors", weights(length));
        EXPECT_EQ(problem(), "Cannot inspect model file 'model.safetensors' for some/model.") << length;
    }
    for (const char* name : {"/etc/passwd", "../secret", "a/../../b"}) {
        putIndex({name});
        EXPECT_EQ(problem(), "Cannot inspect model file '" + QString(name) + "' for some/model.");
        // With the config there, its absence cannot be the reason for the answer below.
        put("config.json", "{}");
        EXPECT_FALSE(manifest.isComplete(folder.path(), "some/model"));
    }
}

TEST_F(VerificationTest, tellsWhetherAllIsThere) {
    auto complete = [&] { return manifest.isComplete(folder.path(), "some/model"); };
    // Empty files will do, because completeness asks whether files are there and not what they
    // hold.
    put("x.safetensors", "");
    EXPECT_FALSE(complete());
    put("config.json", "{}");
    EXPECT_TRUE(complete());
    putIndex({"x.safetensors", "y.safetensors"});
    // A link that leads nowhere has a name in the folder but no file behind it, so it counts as
    // missing.
    ASSERT_TRUE(QFile::link("/nowhere", folder.path("y.safetensors")));
    EXPECT_FALSE(complete());
    Files::remove(folder.path("y.safetensors"));
    put("y.safetensors", "");
    EXPECT_TRUE(complete());
    putIndex({""});
    EXPECT_FALSE(complete());
}

// Who tries a model is not told that another one answers.
TEST(ModelManifest, AFileThatIsTriedHasItsOwnName) {
    // The entry keeps the model's id but takes its file from another repository; the name of that
    // file is what gets shown.
    ModelManifest tries({{"owner/Model", "local/small.gguf", "main", {{"small.gguf", ""}}}});
    EXPECT_EQ(tries.triedFile("owner/Model"), "small.gguf");
    EXPECT_EQ(ModelManifest::standard().triedFile(ModelCatalogue::compactText().id), "");
}

} // namespace orvane
