// The size of the island for each card and screen.
#pragma once

#include "ui/island/IslandCard.h"

#include <QSizeF>

namespace orvane {

class IslandSizes {
public:
    // These return whether anything has changed.
    bool setNotch(QSizeF size, bool hasNotch);
    bool setScreen(QSizeF size);
    // The height that the view of the card or the chat has measured.
    bool setCardHeight(double height);
    bool setChatHeight(double height);
    // Until a new card has measured itself, its height is estimated from its text.
    void forgetCardHeight() { m_cardHeight = 0; }

    QSizeF of(const IslandCard& card) const;
    // The largest size of the island on this screen.
    QSizeF most() const;

    bool hasNotch() const { return m_hasNotch; }
    QSizeF notch() const { return m_notch; }
    QSizeF screen() const { return m_screen; }
    // Where the content begins: below the camera housing.
    double topInset() const { return m_hasNotch ? m_notch.height() : 0; }

    // The largest height of the chat's content, and the width of the chat, on a screen of this size.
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
