/*
 * Checks how a reason or an exception becomes something a person can read. First classify() finds
 * a category, from an error's code or from the words; then message() shows the reason itself when
 * it reads like a sentence in the right language, or else a prepared text. Paths in the home
 * folder are shortened on the way, and long texts are cut.
 */
#include "foundation/UserFacingError.h"

#include "base/Deadline.h"
#include "foundation/NetworkGate.h"

#include <gtest/gtest.h>

#include <QNetworkReply>

#include <cerrno>

using namespace orvane;
using namespace orvane::UserFacingError;

namespace {

TEST(UserFacingError, findsTheCategoryOfAReason) {
    // Several reasons name two causes, and these rows fix which one wins: the checksum over the
    // timeout, being offline over the timeout, the full disk over the missing permission. Case
    // does not matter, in Vietnamese either.
    struct {
        const char* reason;
        Category category;
    } cases[] = {
        {"timed out while computing the checksum", Category::checksumMismatch},
        {"Timeout: the server is OFFLINE", Category::offline},
        {"permission denied, and no space left", Category::diskFull},
        {"OPERATION NOT PERMITTED", Category::permissionDenied},
        {"Tải xuống thất bại: KHÔNG ĐỦ DUNG LƯỢNG", Category::diskFull},
        {"Memory query failed: database or disk is full", Category::diskFull},
        {"The request broke off: Network unreachable", Category::offline},
        {"The request broke off: the time limit was exceeded", Category::timeout},
        {"The request broke off: std::bad_alloc", Category::memoryPressure},
        {"Request canceled", Category::cancelled},
        {"the envelope was unsealed", Category::airGapSealed},
        {"The page has no text", Category::generic},
        {"", Category::generic},
    };
    for (const auto& [reason, category] : cases) EXPECT_EQ(classify(reason), category) << reason;
    // The same words with separately stored accents must match too.
    EXPECT_EQ(classify(QString("không có mạng").normalized(QString::NormalizationForm_D)), Category::offline);
}

TEST(UserFacingError, findsTheCategoryOfAnError) {
    // Takes the error by value as its own type, because make_exception_ptr copies the static type;
    // through a base class the derived type would be lost.
    auto is = [](auto error, Category category) {
        EXPECT_EQ(classify(std::make_exception_ptr(error)), category) << error.what();
    };
    is(Cancelled(), Category::cancelled);
    is(DeadlineExceeded(), Category::timeout);
    is(AirGapError("the model x"), Category::airGapSealed);
    // The code outweighs the text: ENOSPC means a full disk, although the word "checksum" alone
    // would decide otherwise.
    is(Error::fromErrno("Could not write the checksum file", ENOSPC), Category::diskFull);
    is(Error::fromErrno("Could not read", EACCES), Category::permissionDenied);
    is(Error::fromErrno("Could not start", ENOMEM), Category::memoryPressure);
    is(Error("network", QNetworkReply::HostNotFoundError, "timed out"), Category::offline);
    is(Error("network", QNetworkReply::ContentNotFoundError, "Not found"), Category::generic);
    // This code stands for no category, so the words decide, as they do for an exception without a
    // code.
    is(Error("network", QNetworkReply::ContentNotFoundError, "The checksum is wrong"),
       Category::checksumMismatch);
    is(std::runtime_error("connection timed out"), Category::timeout);
}

TEST(UserFacingError, showsOnlyWhatReadsLikeASentence) {
    auto generic = localizedMessage(Category::generic, AppLanguage::vi);
    auto shown = [](const QString& reason) { return message(reason, AppLanguage::vi); };
    EXPECT_EQ(message("The page\r\nhas no text\n", AppLanguage::en), "The page has no text");
    // The home folder of another user is shortened as well, not only that of the person running
    // the program.
    EXPECT_EQ(message("No such file: /home/someone.else/a.txt", AppLanguage::en), "No such file: ~/a.txt");
    EXPECT_EQ(shown("The page has no text"), generic) << "English in a Vietnamese window";
    // The accents in the file name do not make an English sentence Vietnamese.
    EXPECT_EQ(shown("No such file: /home/an/Tài liệu/Hợp đồng.txt"), generic);
    EXPECT_EQ(shown("Không chụp được phần màn hình đó."), "Không chụp được phần màn hình đó.");
    EXPECT_EQ(shown(" \n "), generic);
    EXPECT_EQ(shown("Error Domain=Some Code=3"), generic);
    EXPECT_EQ(shown("at _ZN6orvane5ErrorC1Ev"), generic);
    EXPECT_EQ(shown("disk full"), localizedMessage(Category::diskFull, AppLanguage::vi));
    // Known English reasons get a Vietnamese sentence of their own, which keeps the particulars,
    // here the number 503.
    EXPECT_EQ(shown("The server answered with error 503 Service Unavailable"),
              "Máy chủ báo lỗi 503. Bạn thử lại sau nhé.");

    // The name is carried over whole, although it contains spaces and a full stop that could pass
    // for its end.
    EXPECT_EQ(shown("The model did not answer: The model Qwen 3.5 4B is damaged."),
              "Mô hình Qwen 3.5 4B bị hỏng. Bạn tải lại trong phần cài đặt nhé.");
    EXPECT_EQ(
        shown("The model Qwen 3.5 4B cannot be loaded: llama_model_load: error: unknown architecture"),
        "Mô hình Qwen 3.5 4B không dùng được trên máy tính này. Hãy chọn mô hình khác trong phần cài đặt.");
    EXPECT_EQ(shown("no model: somebody/model is not on this computer."),
              "Việc này cần một mô hình chưa có trên máy tính. Bạn có thể tải nó trong phần cài đặt.");

    // Lengths count what people see: "ế" is one character, however it is encoded.
    auto text = QString("ế").normalized(QString::NormalizationForm_D);
    // Decomposed, "ế" takes three code units, so this text has 420 of them but 140 visible
    // characters, the most that is shown of a reason.
    EXPECT_EQ(shown(text.repeated(140)), text.repeated(140));
    // One more, and 139 characters remain with the ellipsis as the 140th.
    EXPECT_EQ(shown(text.repeated(141)), text.repeated(139) + "…");
    auto error = [](const QString& text) { return std::make_exception_ptr(Error(text)); };
    // For an exception the limit is 120 instead, again with the ellipsis counted.
    EXPECT_EQ(message(error(text.repeated(120)), AppLanguage::en), text.repeated(120));
    EXPECT_EQ(message(error(text.repeated(121)), AppLanguage::en), text.repeated(119) + "…");
}

TEST(UserFacingError, hidesTheHomeFolder) {
    // The folder must match as a whole: /data/an is hidden, /data/anna is not.
    EXPECT_EQ(sanitize("Cannot open /data/an/x and /data/anna/y", "/data/an"),
              "Cannot open ~/x and /data/anna/y");
    // Without a known home, a folder directly under /home is still hidden.
    EXPECT_EQ(sanitize("file:///home/anna/y", ""), "file://~/y");
    // "/" as home must not turn every slash into a tilde, and a "home" deeper in a path is an
    // ordinary folder.
    EXPECT_EQ(sanitize("/srv/home/pages", "/"), "/srv/home/pages");
}

} // namespace
