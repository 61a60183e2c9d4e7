// How large the island is with each of its cards, on the screen that it is on.
#pragma once

#include "ui/island/IslandCard.h"

#include <QSizeF>

namespace orvane {

class IslandSizes {
public:
    // Each says whether anything changes by it.
    bool setNotch(QSizeF size, bool hasNotch);
    bool setScreen(QSizeF size);
    // What the card or the chat needs, as their views measure it.
    bool setCardHeight(double height);
    bool setChatHeight(double height);
    // Another card is about as high as its text suggests, until it has measured itself.
    void forgetCardHeight() { m_cardHeight = 0; }

    QSizeF of(const IslandCard& card) const;
    // The largest that the island can become on this screen.
    QSizeF most() const;

    bool hasNotch() const { return m_hasNotch; }
    QSizeF notch() const { return m_notch; }
    QSizeF screen() const { return m_screen; }
    // Where the content begins: below the camera housing.
    double topInset() const { return m_hasNotch ? m_notch.height() : 0; }

    // How high the middle of the chat may grow on a screen of this height, and how wide the chat is.
    static double responsiveChatMaxContent(double screenHeight);
    static double responsiveChatWidth(double screenWidth);

private:
    QSizeF m_notch{190, 32};
    bool m_hasNotch = false;
    QSizeF m_screen{1440, 900};
    double m_cardHeight = 0;
    double m_chatHeight = 0;
};

} // namespace orvane
