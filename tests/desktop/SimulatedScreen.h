// The accessibility port for the simulated windows, and the keys and clicks that reach them.
#pragma once

#include "desktop/SimulatedApps.h"
#include "desktop/SimulatedMachine.h"
#include "platform/Input.h"

#include <atomic>

namespace orvane {

class SimulatedAccessibility : public Accessibility {
public:
    SimulatedAccessibility(SimulatedApps& apps, Clock& clock) : m_apps(apps), m_clock(clock) {}

    bool isOn = false;
    // Apps that need longer than this give no answer.
    Duration patience = 300ms;

    // Windows of the same title cannot be told apart until one of them has the keyboard.
    void switchOn() override { isOn = true; }
    Task<std::vector<ElementHandle>> windows(int pid) override;
    Task<std::vector<quint64>> windowIds(ElementHandle window) override;
    Task<std::optional<ElementHandle>> focused(int pid) override;
    Task<std::optional<QUrl>> page(ElementHandle window) override;
    Task<ElementTree> tree(ElementHandle root, ElementTree::Limits limits, std::stop_token stop) override;
    Task<std::optional<ElementFacts>> read(ElementHandle element) override;
    Task<std::optional<ElementHandle>> parent(ElementHandle element) override;
    Task<std::vector<Choice>> choices(ElementHandle list) override;
    Task<bool> press(ElementHandle element, std::stop_token stop) override;
    Task<bool> focus(ElementHandle element, std::stop_token stop) override;
    Task<bool> setText(ElementHandle field, QString text, std::stop_token stop) override;
    Task<bool> insertText(ElementHandle field, QString text, std::stop_token stop) override;

private:
    struct Place;
    std::optional<Place> find(const ElementHandle& handle);
    // False when the app takes too long.
    Task<bool> answers(QString app);

    SimulatedApps& m_apps;
    Clock& m_clock;
};

// Keys and clicks work as in real apps: they write, erase, select all, paste and press.
class SimulatedInput : public Input {
public:
    SimulatedInput(SimulatedApps& apps, SimulatedClipboard& clipboard)
        : m_apps(apps), m_clipboard(clipboard) {}

    bool playerRuns = true;
    std::vector<MediaKey> pressed;
    // Whether apps behind others accept clicks that are sent to them.
    bool takesSentClicks = true;
    Duration idle = 1h;
    // An open menu takes every key, and Escape closes it.
    bool isMenuOpen = false;
    std::function<void()> onMenuClosed;
    // The process that owns the menu. Absent: any process.
    std::optional<int> menuOwner;
    // The window manager still handles a press.
    bool isPressPending = false;
    std::vector<quint64> spared;
    // The person's typing is held back.
    bool isHolding = false;
    Duration keysWait{0};
    std::vector<QKeyCombination> keysInMenu;

    // Everything that was sent, in order.
    std::vector<QKeyCombination> keys;
    std::vector<QPointF> clicks;
    std::vector<int> scrolled;
    QPointF pointerAt;
    // Atomic, because the hand's pointer works on another thread.
    std::atomic<bool> isButtonDown = false;

    Task<bool> press(MediaKey key) override {
        pressed.push_back(key);
        co_return playerRuns;
    }
    Duration sinceLastInput() const override { return idle; }
    bool menuHasKeyboard(std::optional<int> process = {}) const override {
        return isMenuOpen && (!process || !menuOwner || process == menuOwner);
    }
    Subscription spare(std::vector<quint64> windows) override {
        spared = std::move(windows);
        return Subscription([this] { spared.clear(); });
    }
    bool isPointerBusy() const override { return isPressPending; }
    bool closeMenu(int process) override { return menuHasKeyboard(process) && press(Qt::Key_Escape); }
    Task<Subscription> holdPersonsKeys() override {
        isHolding = true;
        co_return Subscription([this] { isHolding = false; });
    }
    Duration personsKeysWait() const override {
        return isHolding || (m_apps.keptBehind && isMenuOpen) ? keysWait : Duration(0);
    }
    bool press(QKeyCombination key, Target window = {}) override;
    Task<bool> type(QString text, Target window, std::stop_token stop) override;
    bool button(bool down, QPointF at, Target window = {}) override;
    bool movePointer(QPointF to) override;
    bool scroll(int lines, std::optional<QPointF> at = {}, Target window = {}) override;

private:
    SimulatedWindow* reached(Target window);

    SimulatedApps& m_apps;
    SimulatedClipboard& m_clipboard;
};

} // namespace orvane
