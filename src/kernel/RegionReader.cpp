#include "kernel/RegionReader.h"

#include "base/Files.h"
#include "foundation/L10n.h"
#include "foundation/UserFacingError.h"
#include "phantom/PhantomScreenCapture.h"
#include "screen/ScreenReader.h"

namespace orvane {

namespace {

// Deletes the picture from the disk, however the request ends.
struct Picture {
    explicit Picture(QString path) : path(std::move(path)) {}
    Picture(const Picture&) = delete;
    ~Picture() { Files::remove(path); }
    const QString path;
};

} // namespace

// "10,21 300x40"
static QString inShort(const QRectF& region) {
    auto whole = [](double number) { return QString::number(number, 'f', 0); };
    return whole(region.x()) + "," + whole(region.y()) + " " + whole(region.width()) + "x"
           + whole(region.height());
}

// Empty when there is no text, or no text recognition.
static Task<QString> recognised(const KernelServices& kernel, QString path, std::stop_token stop) {
    QString text;
    try {
        auto picture = Files::read(path).value_or(QByteArray());
        text = co_await ScreenReader::text(kernel.computer.textRecognition, std::move(picture), stop);
    } catch (const Error&) {
    }
    text = text.trimmed();
    co_return text.isEmpty() ? QString() : "Text in the region (read by on-device OCR):\n" + text;
}

Task<QString> RegionReader::read(const KernelServices& kernel, AuditLedger* ledger, PhantomSelection region,
                                 AppLanguage language, RequestScope scope) {
    std::optional<QString> file;
    if (region.isBigEnoughToMean())
        file = co_await PhantomScreenCapture::capture(kernel.computer, kernel.clock.now(), region.rect(),
                                                      region.displayID,
                                                      kernel.paths.dataRoot + "/phantom_captures");
    if (!file) throw Error(L10n::text(L10n::Key::cardNotCaptured, language));
    Picture picture(*file);
    throwIfStopped(scope.stop);
    scope->context.markTainted();
    if (ledger) {
        ledger->note("phantom", "screen_capture",
                     {{"rect", inShort(region.rect())},
                      {"display", region.displayID},
                      {"file", picture.path.section('/', -1)}},
                     AuditLedger::Outcome::succeeded);
    }

    const auto& catalogue = kernel.catalogue;
    if (ModelCatalogue::usesOCROnlyVision(catalogue.physicalGiB(), catalogue.resolveAutomatic(false).id)) {
        auto text = co_await recognised(kernel, picture.path, scope.stop);
        if (!text.isEmpty()) co_return text;
    }
    QString failure;
    try {
        co_return co_await kernel.provider.describeImage(
            picture.path,
            "Transcribe and describe everything visible in this image, including any numbers, tables and "
            "labels. Be exact.",
            scope);
    } catch (const Error& error) {
        failure = UserFacingError::message(error.description, language);
    }
    auto text = co_await recognised(kernel, picture.path, scope.stop);
    if (!text.isEmpty()) co_return text;
    if (ledger) ledger->note("phantom", "screen_read", {}, AuditLedger::Outcome::failed);
    throw Error(L10n::format(L10n::Key::cardNotRead, language, {failure}));
}

} // namespace orvane
