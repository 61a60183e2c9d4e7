/*
 * Turns raw reasons and exceptions into a short text for the person. classify() finds a category
 * from the exception's type, its error code or, failing these, phrases in its text. A specific
 * category gives its fixed message. For a generic one, sentence() tries everyday(), then the
 * cleaned original text if the person can read it, and last the general message. Both message()
 * overloads take this path and differ in the limit for original text: 140 for a reason, 120 for an
 * exception.
 */
#include "foundation/UserFacingError.h"

#include "base/Deadline.h"
#include "base/Text.h"
#include "foundation/L10n.h"
#include "foundation/NetworkGate.h"
#include "foundation/PathCanonicalizer.h"

#include <QDir>
#include <QNetworkReply>
#include <QRegularExpression>

#include <cerrno>

namespace orvane::UserFacingError {

namespace {

// The phrases must be in lower case, because classify() looks for them in lowercased text.
struct Phrases {
    Category category;
    std::vector<QString> phrases;
};

// The first group with a phrase in the text decides.
const std::vector<Phrases>& groups() {
    // The order matters when a text fits two groups: "sha256 check timed out" is a checksum
    // mismatch, because that group stands before the timeouts.
    static const std::vector<Phrases> groups = {
        {Category::checksumMismatch,
         {"checksum", "sha256", "sha-256", "digest mismatch", "size mismatch", "integrity", "manifest"}},
        {Category::airGapSealed, {"sealed", "airgap", "air-gap", "niêm phong"}},
        {Category::offline,
         {"not connected to the internet", "internet connection appears to be offline", "offline",
          "network connection was lost", "network connection lost", "could not connect to the server",
          "could not find host", "network unreachable", "network is unreachable", "name resolution",
          "không có mạng", "không có kết nối"}},
        {Category::timeout,
         {"timed out", "timeout", "deadline", "time limit was exceeded", "ran out of time"}},
        {Category::diskFull,
         {"no space left", "out of space", "disk full", "disk is full", "not enough disk",
          "disk quota exceeded", "không đủ dung lượng"}},
        {Category::permissionDenied,
         {"permission denied", "not authorized", "operation not permitted", "unauthorized", "thiếu quyền"}},
        {Category::memoryPressure,
         {"out of memory", "memory pressure", "insufficient memory", "cannot allocate memory", "bad_alloc",
          "iogpu", "thiếu bộ nhớ"}},
        {Category::cancelled, {"cancelled", "canceled"}},
    };
    return groups;
}

// A number has a meaning only within its domain, so the domain is tested first. Codes that are not
// listed give nothing, and the caller then goes by the words.
std::optional<Category> categoryOfCode(const Error& error) {
    if (error.domain == "posix") {
        switch (error.code) {
        case EPERM:
        case EACCES:
            return Category::permissionDenied;
        case ENOSPC:
        case EDQUOT:
            return Category::diskFull;
        case ENOMEM:
            return Category::memoryPressure;
        }
    }
    if (error.domain == "network") {
        switch (error.code) {
        case QNetworkReply::ConnectionRefusedError:
        case QNetworkReply::RemoteHostClosedError:
        case QNetworkReply::HostNotFoundError:
        case QNetworkReply::TemporaryNetworkFailureError:
        case QNetworkReply::NetworkSessionFailedError:
            return Category::offline;
        case QNetworkReply::TimeoutError:
            return Category::timeout;
        case QNetworkReply::OperationCanceledError:
            return Category::cancelled;
        }
    }
    return std::nullopt;
}

// Text for developers: error structures, and names as the compiler writes them.
bool looksLikeInternalDump(const QString& text) {
    auto lower = Text::lower(text);
    // Compared in lower case, so "_zn" finds "_ZN", with which many mangled C++ names begin.
    for (const char* mark : {"errordomain=", "error domain=", "nsunderlyingerror", "_zn", "std::"}) {
        if (lower.contains(mark)) return true;
    }
    // Tested in exact case and only at the start, since an ordinary sentence may contain the word.
    return text.startsWith("Optional(");
}

} // namespace

std::optional<QString> everyday(const QString& text, AppLanguage language) {
    // These may also follow ": ", so that a reason wrapped in another is still found: "Loading
    // failed: The model tiny is damaged" gives "tiny". The name itself cannot contain a colon.
    static const QRegularExpression damaged(R"((?:\A|: )The model ([^:]+) is damaged)"),
        unusable(R"((?:\A|: )The model ([^:]+) cannot be loaded)"), notHere(R"((?:\A|: )no model: )");
    if (auto model = damaged.match(text); model.hasMatch())
        return L10n::format(L10n::Key::errModelDamaged, language, {model.captured(1)});
    if (auto model = unusable.match(text); model.hasMatch())
        return L10n::format(L10n::Key::errModelUnusable, language, {model.captured(1)});
    if (notHere.match(text).hasMatch()) return L10n::text(L10n::Key::errModelNotHere, language);
    // These count only at the very start of the text. "HTTP status 503" puts 503 into the message.
    static const QRegularExpression refusal(R"(\A(?:The server answered with error|HTTP status) (\d+))"),
        noModel(R"(\A(?:The hub has no|The hub's answer|Missing model file))"),
        deleted(R"(\AThe download was deleted)");
    if (auto server = refusal.match(text); server.hasMatch())
        return L10n::format(L10n::Key::errServer, language, {server.captured(1)});
    if (noModel.match(text).hasMatch()) return L10n::text(L10n::Key::errNoModel, language);
    // Gives the general message rather than nothing, or sentence() would go on to the raw reason.
    if (deleted.match(text).hasMatch()) return L10n::text(L10n::Key::errGeneric, language);
    return {};
}

namespace {

// Our own texts are in the person's language; all other errors are English. Names and paths may hold any letter.
bool isVietnamese(const QString& text) {
    // The accent must come before the first slash or quotation mark, so that an accented file name
    // does not make an English error look Vietnamese: in 'Cannot open "Tài liệu"' the search stops
    // at the quotation mark. "đ" is listed because it does not decompose into a letter and a mark.
    static const QRegularExpression marked(R"(\A[^/"“]*(?:\p{M}|đ))",
                                           QRegularExpression::CaseInsensitiveOption);
    // Decomposing turns "ệ" into "e" and two marks, so one pattern finds both ways of writing it.
    return text.normalized(QString::NormalizationForm_D).contains(marked);
}

QString sentence(Category category, const QString& ownText, qsizetype limit, AppLanguage language) {
    if (category == Category::generic) {
        // Only generic reasons get here: "HTTP status 401 unauthorized" already counts as
        // permission denied and shows that message instead.
        if (auto known = everyday(ownText, language)) return *known;
        auto text = sanitize(ownText, QDir::homePath());
        // A person who uses Vietnamese gets the general message instead of an English text.
        bool isReadable = language == AppLanguage::en || isVietnamese(text);
        if (isReadable && !text.isEmpty() && !looksLikeInternalDump(text))
            return Text::shortened(text, limit);
    }
    return localizedMessage(category, language);
}

} // namespace

Category classify(const QString& rawReason) {
    auto text = Text::lower(rawReason);
    for (const auto& group : groups()) {
        for (const auto& phrase : group.phrases) {
            // Finds the phrase anywhere, even inside a longer word. A text without a known phrase,
            // such as an empty one, is generic.
            if (text.contains(phrase)) return group.category;
        }
    }
    return Category::generic;
}

// The pointer must hold an exception, since rethrowing a null one is undefined.
Category classify(const std::exception_ptr& error) {
    try {
        std::rethrow_exception(error);
    } catch (const Cancelled&) {
        return Category::cancelled;
    } catch (const DeadlineExceeded&) {
        return Category::timeout;
    } catch (const AirGapError&) {
        return Category::airGapSealed;
    } catch (const Error& failure) {
        // The code decides before the words. The domain is searched along with the description, so
        // a phrase in either one counts.
        return categoryOfCode(failure).value_or(classify(failure.domain + " " + failure.description));
    } catch (...) {
        return classify(describe(error));
    }
}

QString localizedMessage(Category category, AppLanguage language) {
    using L10n::Key;
    // Must have the order of Category, whose numbers are the indexes here. A new category needs
    // its key at the same place, or the lookup gives a wrong text or reads past the end.
    static constexpr Key keys[] = {Key::errOffline,        Key::errTimeout,       Key::errDiskFull,
                                   Key::errAirGapSealed,   Key::errModelChecksum, Key::errPermissionDenied,
                                   Key::errMemoryPressure, Key::errCancelled,     Key::errGeneric};
    return L10n::text(keys[int(category)], language);
}

QString message(const QString& rawReason, AppLanguage language) {
    return sentence(classify(rawReason), rawReason, 140, language);
}

QString message(const std::exception_ptr& error, AppLanguage language) {
    return sentence(classify(error), describe(error), 120, language);
}

QString sanitize(const QString& text, const QString& home) {
    QString line = text;
    // "\r\n" goes first, so that it becomes one space and leaves no "\r" behind.
    line = line.replace("\r\n", " ").replace('\n', ' ').trimmed();
    // Replaces this person's own home first, since it may lie outside the folders that the pattern
    // below knows.
    line = PathCanonicalizer::withTilde(line, home);
    // Other accounts' home folders contain a name too.
    static const QRegularExpression anyHome(R"((?<![\w.-])/(?:home|Users)/[^/\s]+)",
                                            QRegularExpression::UseUnicodePropertiesOption);
    // "/home/guest/a.txt" becomes "~/a.txt". "/srv/home/guest" stays, because a letter stands
    // before "/home".
    return line.replace(anyHome, "~");
}

} // namespace orvane::UserFacingError
