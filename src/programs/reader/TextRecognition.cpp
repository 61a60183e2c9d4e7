#include "TextRecognition.h"

#include "PagePicture.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <thread>

#include <tesseract/baseapi.h>
#include <tesseract/ocrclass.h>

namespace orvane {

// Opens a protected iterator. The public one handles both writing directions, and takes ten seconds for a dense page.
class RecognitionEngine : public tesseract::TessBaseAPI {
public:
    using TessBaseAPI::GetLTRIterator;
};

namespace {

// The extra time in which the engine can end by itself.
constexpr std::chrono::seconds patience{2};

struct Line {
    QString text;
    // Relative to the picture's height and width.
    double centre = 0;
    double left = 0;
};

// Lines whose centres are closer than this stand beside each other.
constexpr double sameHeight = 0.01;

QString inReadingOrder(std::vector<Line> lines) {
    std::ranges::stable_sort(lines, {}, &Line::centre);
    QString text;
    for (auto first = lines.begin(); first != lines.end();) {
        auto next = std::find_if(first, lines.end(),
                                 [&](const Line& line) { return line.centre - first->centre > sameHeight; });
        std::stable_sort(first, next, [](const Line& a, const Line& b) { return a.left < b.left; });
        for (; first != next; ++first) text += first->text + "\n";
    }
    return text.trimmed();
}

// Letters of 20 to 40 pixels are read best. Screenshots have half of that, photos twice.
QImage inGoodSize(const QImage& picture) {
    auto longest = std::max(picture.width(), picture.height());
    if (longest < 1400)
        return picture.scaled(picture.size() * 2, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    if (longest > 3500) return picture.scaled(3500, 3500, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    return picture;
}

// Removes shadows from a photographed page, so that its paper becomes white everywhere.
QImage evenlyLit(QImage grey) {
    constexpr int block = 32, darkestPaper = 70;
    QImage paper((grey.width() + block - 1) / block, (grey.height() + block - 1) / block,
                 QImage::Format_Grayscale8);
    paper.fill(darkestPaper);
    for (int y = 0; y < grey.height(); ++y) {
        auto* dots = grey.constScanLine(y);
        auto* brightest = paper.scanLine(y / block);
        for (int x = 0; x < grey.width(); ++x) brightest[x / block] = std::max(brightest[x / block], dots[x]);
    }
    paper = paper.scaled(grey.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                .convertToFormat(QImage::Format_Grayscale8);
    for (int y = 0; y < grey.height(); ++y) {
        auto* dots = grey.scanLine(y);
        auto* light = paper.constScanLine(y);
        for (int x = 0; x < grey.width(); ++x)
            dots[x] = uchar(std::min(255, 255 * dots[x] / std::max<int>(light[x], darkestPaper)));
    }
    return grey;
}

std::unique_ptr<RecognitionEngine> engineFor(const char* language) {
    auto engine = std::make_unique<RecognitionEngine>();
    if (engine->Init(nullptr, language, tesseract::OEM_LSTM_ONLY) != 0) return nullptr;
    engine->SetPageSegMode(tesseract::PSM_AUTO);
    return engine;
}

// Every Vietnamese line has more than a few letters that only Vietnamese uses.
bool isVietnamese(const Line& line) {
    auto isOwn = [](QChar c) {
        return (c >= u'\u1EA0' && c <= u'\u1EF9') || QStringView(u"ăâđêôơưĂÂĐÊÔƠƯ").contains(c);
    };
    return std::ranges::count_if(line.text, isOwn) * 20 > line.text.size();
}

struct Reading {
    std::vector<Line> lines;
    // How sure the engine is of the lines, in percent.
    int confidence = 0;
    bool isWhole = false;
};

Reading read(RecognitionEngine& engine, const QImage& picture, QDeadlineTimer end) {
    engine.SetImage(picture.constBits(), picture.width(), picture.height(), 1, int(picture.bytesPerLine()));
    engine.SetSourceResolution(200);
    tesseract::ETEXT_DESC limit;
    limit.set_deadline_msecs(int(std::max<qint64>(1, end.remainingTime())));
    Reading reading{.isWhole = engine.Recognize(&limit) == 0 || !limit.deadline_exceeded()};

    std::unique_ptr<tesseract::LTRResultIterator> found(engine.GetLTRIterator());
    constexpr auto level = tesseract::RIL_TEXTLINE;
    if (found) {
        do {
            int left = 0, top = 0, right = 0, bottom = 0;
            if (!found->BoundingBox(level, &left, &top, &right, &bottom)) continue;
            std::unique_ptr<char[]> text(found->GetUTF8Text(level));
            auto line = QString::fromUtf8(text.get()).trimmed();
            if (line.isEmpty()) continue;
            reading.lines.push_back(
                {line, (top + bottom) / 2.0 / picture.height(), double(left) / picture.width()});
        } while (found->Next(level));
        reading.confidence = engine.MeanTextConf();
    }
    engine.Clear();
    return reading;
}

// The angle in degrees that turns the picture's text upright.
int turnOf(const QImage& picture) {
    tesseract::TessBaseAPI engine;
    if (engine.Init(nullptr, "osd", tesseract::OEM_TESSERACT_ONLY) != 0) return 0;
    engine.SetPageSegMode(tesseract::PSM_OSD_ONLY);
    engine.SetImage(picture.constBits(), picture.width(), picture.height(), 1, int(picture.bytesPerLine()));
    int turned = 0;
    float confidence = 0, ofScript = 0;
    const char* script = nullptr;
    constexpr float sure = 4;
    bool isFound = engine.DetectOrientationScript(&turned, &confidence, &script, &ofScript);
    return isFound && confidence > sure ? (360 - turned) % 360 : 0;
}

} // namespace

TextRecognition::TextRecognition() : m_vietnamese(engineFor("vie")) {}

TextRecognition::~TextRecognition() = default;

std::vector<std::optional<QString>>
TextRecognition::recognizeAll(size_t count, const std::function<QImage(size_t)>& picture) {
    // Shared, because a late thread may outlive this function.
    struct Work {
        std::mutex mutex;
        std::condition_variable ended;
        std::vector<std::optional<QString>> texts;
        size_t next = 0, threads = 0;
        bool isOver = false;
    };
    auto work = std::make_shared<Work>();
    work->texts.resize(count);
    auto recognizeSome = [work, count, &picture] {
        {
            TextRecognition recognition;
            while (!end.hasExpired()) {
                std::unique_lock lock(work->mutex);
                if (work->isOver || work->next == count) break;
                auto place = work->next++;
                auto image = picture(place);
                lock.unlock();
                auto keep = [&](QString text) {
                    std::unique_lock lock(work->mutex);
                    work->texts[place] = std::move(text);
                };
                keep(recognition.recognize(std::move(image), keep));
            }
        }
        std::unique_lock lock(work->mutex);
        --work->threads;
        work->ended.notify_all();
    };
    // Uses all processors, because a page takes a second.
    auto threads = std::min<size_t>({count, std::max(1u, std::thread::hardware_concurrency()), 6});
    work->threads = threads;
    for (size_t i = 0; i < threads; ++i) std::thread(recognizeSome).detach();
    // The engine checks its deadline now and then, which is too rarely on a busy computer.
    std::unique_lock lock(work->mutex);
    auto most = std::chrono::milliseconds(end.remainingTime()) + patience;
    work->ended.wait_for(lock, most, [&] { return work->threads == 0; });
    work->isOver = true;
    return work->texts;
}

QString TextRecognition::recognize(QImage picture, const std::function<void(QString)>& soFar) {
    if (picture.isNull()) return {};
    if (picture.hasAlphaChannel()) picture = PagePicture::onPaper(picture);
    picture = evenlyLit(inGoodSize(picture).convertToFormat(QImage::Format_Grayscale8));
    auto reading = m_vietnamese ? read(*m_vietnamese, picture, end) : Reading{.isWhole = true};
    constexpr int hardlyText = 60;
    if (reading.isWhole && reading.confidence < hardlyText) {
        if (auto turn = turnOf(picture); turn != 0) {
            picture = picture.transformed(QTransform().rotate(turn));
            if (m_vietnamese) reading = read(*m_vietnamese, picture, end);
        }
    }
    auto& lines = reading.lines;
    // One engine for both languages loses accents and takes as long as two. So each line is read by its own language's.
    auto others = std::ranges::partition(lines, isVietnamese);
    if (!lines.empty()) soFar(inReadingOrder(lines));
    if (reading.isWhole && (lines.empty() || others.size() * 10 > lines.size())) {
        if (!m_english) m_english = engineFor("eng");
        auto [english, confidence, isWhole] = m_english ? read(*m_english, picture, end) : Reading();
        auto isRead = [&](const Line& line) {
            return std::any_of(lines.begin(), others.begin(), [&](const Line& other) {
                return std::abs(line.centre - other.centre) < sameHeight / 2
                       && std::abs(line.left - other.left) < 0.1;
            });
        };
        std::erase_if(english, isRead);
        if (isWhole && !english.empty()) {
            lines.erase(others.begin(), lines.end());
            lines.insert(lines.end(), english.begin(), english.end());
        }
    }
    auto text = inReadingOrder(std::move(lines));
    return reading.isWhole ? text : text + "\n(No time was left to read the rest.)";
}

} // namespace orvane
