/*
 * Turns a card into the width and height of the island, from the notch, the screen and the heights
 * that the views have measured. The setters store these values and return whether something
 * changed; of() and most() only compute from them. Some cards have a fixed height below the top
 * inset. Others take the measured height or, while that is 0, an estimate.
 */
#include "ui/island/IslandSizes.h"

#include "base/Text.h"

#include <cmath>

namespace orvane {

bool IslandSizes::setNotch(QSizeF size, bool hasNotch) {
    if (m_notch == size && m_hasNotch == hasNotch) return false;
    m_notch = size;
    m_hasNotch = hasNotch;
    return true;
}

bool IslandSizes::setScreen(QSizeF size) {
    // A size of 100 or less on either side is ignored, and the last usable screen stays.
    if (size.width() <= 100 || size.height() <= 100) return false;
    return std::exchange(m_screen, size) != size;
}

bool IslandSizes::setCardHeight(double height) {
    // Rounds up to an even number, so 101 becomes 102. A height of 0 or less is never stored,
    // because 0 means that the card is not measured yet.
    double rounded = std::clamp(std::ceil(height / 2) * 2, 0.0, 340.0);
    if (height <= 0 || std::abs(rounded - m_cardHeight) < 2) return false;
    m_cardHeight = rounded;
    return true;
}

bool IslandSizes::setChatHeight(double height) {
    double rounded = std::ceil(height / 8) * 8;
    if (std::abs(rounded - m_chatHeight) < 1) return false;
    m_chatHeight = rounded;
    return true;
}

// Estimates how many lines a text takes.
static double lines(const QString& text, int perLine, int most) {
    int lines = 0;
    for (const QString& line : text.split('\n')) {
        // An empty line still takes one; 100 characters at 48 per line take 3.
        lines += std::max(1, int(std::ceil(double(Text::length(line)) / perLine)));
        if (lines >= most) return most;
    }
    return lines;
}

double IslandSizes::responsiveChatMaxContent(double screenHeight) {
    return std::clamp(std::round(screenHeight * 0.28), 240.0, 320.0);
}

double IslandSizes::responsiveChatWidth(double screenWidth) {
    // A width of 1440 gives 432, raised to 436; a width of 400 gives 376, because the screen less
    // 24 is then the smaller.
    return std::min(std::max(screenWidth - 24, 340.0),
                    std::clamp(std::round(screenWidth * 0.3), 436.0, 480.0));
}

QSizeF IslandSizes::of(const IslandCard& card) const {
    double notch = m_notch.width();
    auto measured = [this](double width, double estimate) {
        return QSizeF(width, topInset() + (m_cardHeight > 0 ? m_cardHeight : estimate));
    };
    switch (card.kind) {
    case IslandCard::Chat: {
        // setChatHeight() stores any height, so the limits are applied here, where the screen is
        // known.
        double content = std::clamp(m_chatHeight, 48.0, responsiveChatMaxContent(m_screen.height()));
        return QSizeF(responsiveChatWidth(m_screen.width()), topInset() + 97 + content);
    }
    case IslandCard::Working: {
        // Below it, Orvane asks for the screen.
        if (!card.detail.isEmpty()) return measured(std::max(430.0, notch + 260), 82);
        return QSizeF(std::max(360.0, notch + 200), topInset() + 38);
    }
    case IslandCard::Result:
        return measured(450, 112 + (card.showsSteps ? 22 : 0) + 21 * lines(card.text, 48, 4));
    case IslandCard::Question:
        return measured(450, 112 + 21 * lines(card.text, 48, 4));
    case IslandCard::Approval:
        return measured(450, 144 + 21 * lines(card.approval.preview, 46, 3));
    case IslandCard::Error:
        return measured(std::max(380.0, notch + 220), 48);
    case IslandCard::Notice:
        return measured(450, 148);
    case IslandCard::TrackBanner:
        return QSizeF(std::max(380.0, notch + 220), topInset() + 36);
    case IslandCard::Peek:
        return QSizeF(std::max(400.0, notch + 230), topInset() + 36);
    case IslandCard::ModelDownload:
        return QSizeF(std::max(370.0, notch + 210), topInset() + 38);
    case IslandCard::Track:
        return m_hasNotch ? QSizeF(notch + 70, m_notch.height()) : QSizeF(140, 32);
    case IslandCard::Listening:
        return QSizeF(notch + 150, m_hasNotch ? topInset() + 2 : 38);
    case IslandCard::Nothing:
        break;
    }
    return QSizeF(0, 0);
}

QSizeF IslandSizes::most() const {
    // The chat's content can reach 320, which is 40 more than is counted here; the 64 added below
    // covers that.
    double content = std::min(responsiveChatMaxContent(m_screen.height()), 280.0);
    return QSizeF(std::max(responsiveChatWidth(m_screen.width()), 450.0) + 50,
                  topInset() + 97 + content + 64);
}

} // namespace orvane
