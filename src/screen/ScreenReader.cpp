#include "screen/ScreenReader.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

QString ScreenReader::inReadingOrder(std::vector<RecognisedText> texts) {
    auto middle = [](const RecognisedText& one) { return one.box.center().y(); };
    std::ranges::stable_sort(texts, {}, middle);
    // Texts form a row if their middles are at most a hundredth of the picture below the first one's.
    for (auto row = texts.begin(); row != texts.end();) {
        auto end = std::find_if(row, texts.end(), [&, top = middle(*row)](const RecognisedText& one) {
            return middle(one) - top > 0.01;
        });
        std::ranges::stable_sort(row, end, {}, [](const RecognisedText& one) { return one.box.left(); });
        row = end;
    }
    std::vector<QString> lines;
    for (auto& one : texts) lines.push_back(std::move(one.text));
    return Text::joined(lines, "\n");
}

Task<QString> ScreenReader::text(TextRecognition& recognition, QByteArray picture, std::stop_token stop) {
    auto texts = co_await recognition.recognise(std::move(picture), stop);
    co_return inReadingOrder(std::move(texts));
}

} // namespace orvane
