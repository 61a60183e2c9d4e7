// A person in front of the screen: they see what stands there by name, click on it, and type.
#pragma once

#include "support/Await.h"

#include <gtest/gtest.h>

#include <QAccessible>
#include <QGuiApplication>
#include <QProcess>
#include <QWindow>

namespace orvane {

struct AtTheScreen : testing::Test {
    using Matches = std::function<bool(QAccessibleInterface&)>;
    static QAccessibleInterface* find(QAccessibleInterface* element, const Matches& matches) {
        if (!element || element->state().invisible) return nullptr;
        if (matches(*element)) return element;
        for (int i = 0; i < element->childCount(); ++i) {
            if (auto* found = find(element->child(i), matches)) return found;
        }
        return nullptr;
    }
    static QAccessibleInterface* find(const Matches& matches) {
        for (QWindow* window : QGuiApplication::allWindows()) {
            if (!window->isVisible()) continue;
            if (auto* found = find(QAccessible::queryAccessibleInterface(window), matches)) return found;
        }
        return nullptr;
    }
    static QAccessibleInterface* button(const QString& name) {
        return find([&](QAccessibleInterface& element) {
            return element.role() == QAccessible::Button && element.text(QAccessible::Name) == name
                   && element.object()->property("enabled").toBool();
        });
    }
    static bool sees(const QString& text) {
        auto shows = [&](QAccessibleInterface& element) {
            return element.text(QAccessible::Name).contains(text);
        };
        return runUntil([&] { return find(shows) != nullptr; });
    }
    // A control of any other kind, which its title beside it and its tip are not.
    static QAccessibleInterface* control(const QString& name) {
        return find([&](QAccessibleInterface& element) {
            auto role = element.role();
            return role != QAccessible::Button && role != QAccessible::StaticText
                   && role != QAccessible::ToolTip && element.text(QAccessible::Name) == name;
        });
    }
    static void tool(const QStringList& arguments) { QProcess::execute("xdotool", arguments); }
    // Waits until the thing stands still, and as long as a person takes to see it.
    static void point(const QString& name) {
        QRect place;
        QDeadlineTimer moving(600ms);
        auto stands = [&] {
            auto* element = button(name);
            if (!element) element = control(name);
            QRect now = element ? element->rect() : QRect();
            if (now != place) moving.setRemainingTime(600);
            place = now;
            return !place.isEmpty() && moving.hasExpired();
        };
        ASSERT_TRUE(runUntil(stands)) << qPrintable(name);
        auto middle = place.center();
        tool({"mousemove", QString::number(middle.x()), QString::number(middle.y())});
    }
    static void click(const QString& name) {
        point(name);
        tool({"click", "1"});
    }
    // What the person did until now has reached us, and all that comes of it has happened.
    static void allEvents() {
        QGuiApplication::sync();
        settle();
    }
    // From control to control, as people do who use no pointer.
    static bool tabTo(const QString& name) {
        for (int presses = 0; presses < 15; ++presses) {
            tool({"key", "Tab"});
            allEvents();
            if (hasKeyboard(name)) return true;
        }
        return false;
    }
    static QAccessibleInterface* focused() {
        return QAccessible::queryAccessibleInterface(QGuiApplication::focusObject());
    }
    static bool hasKeyboard(const QString& name) {
        return focused() && focused()->text(QAccessible::Name) == name;
    }
    static void type(const QString& text) { tool({"type", "--delay", "5", text}); }
};

} // namespace orvane
