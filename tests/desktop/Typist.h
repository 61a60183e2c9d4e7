// Types on the real desktop's own keyboard, like a person and unlike a program that sends keys.
#pragma once

#include "platform/linux/XKeys.h"

#include <chrono>
#include <functional>
#include <thread>

#include <xcb/xinput.h>
#include <xcb/xtest.h>

namespace orvane {

class Typist {
public:
    using Pause = std::chrono::milliseconds;
    // The number after the two masters and the programs' pointer and keyboard.
    static constexpr uint8_t ownKeyboard = 7;

    // Types this text repeatedly, with a pause after each letter.
    Typist(QString text, std::function<Pause(QChar letter, int count)> pause)
        : m_text(std::move(text)),
          m_pause(std::move(pause)),
          m_thread([this](std::stop_token stop) { work(stop); }) {}
    // Stops and returns everything that was typed.
    QString end() {
        m_thread.request_stop();
        m_thread.join();
        return m_typed;
    }
    static void press(const XServer& server, bool isDown, xcb_keycode_t key) {
        auto* connection = server.connection();
        const auto* input = xcb_get_extension_data(connection, &xcb_input_id);
        int event = isDown ? XCB_INPUT_DEVICE_KEY_PRESS : XCB_INPUT_DEVICE_KEY_RELEASE;
        xcb_test_fake_input(connection, uint8_t(input->first_event + event), key, XCB_CURRENT_TIME, XCB_NONE,
                            0, 0, ownKeyboard);
        xcb_flush(connection);
    }

private:
    void work(std::stop_token stop) {
        auto shift = XKeys::keycode(m_server, XKeys::symbol(Qt::Key_Shift));
        for (int i = 0; !stop.stop_requested(); ++i) {
            QChar letter = m_text[i % m_text.size()];
            if (letter.isUpper() != m_isShifted) {
                m_isShifted = letter.isUpper();
                press(m_server, m_isShifted, shift);
            }
            auto key = XKeys::keycode(m_server, letter.toLower().unicode());
            press(m_server, true, key);
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            press(m_server, false, key);
            m_typed += letter;
            std::this_thread::sleep_for(m_pause(letter, i));
        }
        if (m_isShifted) press(m_server, false, shift);
    }

    XServer m_server;
    QString m_text, m_typed;
    bool m_isShifted = false;
    std::function<Pause(QChar, int)> m_pause;
    std::jthread m_thread;
};

} // namespace orvane
