#include "safety/SendGuard.h"

#include <gtest/gtest.h>

namespace orvane {

using SendGuard::Kind;

TEST(SendGuard, WhichControlsSendCallOrPost) {
    struct Case {
        QString label;
        Role role;
        std::optional<Kind> blocked;
        QString reason;
    };
    const Case cases[] = {
        {"Send", Role::button, Kind::message, "“Send” sends (send)"},
        {"SEND  NOW!", Role::button, Kind::message, "“SEND  NOW!” sends (send)"},
        {"Gửi", Role::button, Kind::message, "“Gửi” sends (gửi)"},
        {"Gui", Role::button, Kind::message, "“Gui” sends (gửi)"},
        {"Nhấn Enter để gửi", Role::button, Kind::message, "“Nhấn Enter để gửi” sends (gửi)"},
        {"Send feedback now", Role::button, Kind::message, "“Send feedback now” sends (send)"},
        {"Call", Role::button, Kind::call, "“Call” starts a call (call)"},
        {"Gọi video", Role::button, Kind::call, "“Gọi video” starts a call (gọi)"},
        {"Post", Role::button, Kind::post, "“Post” posts (post)"},
        {"Đăng bài", Role::button, Kind::post, "“Đăng bài” posts (đăng)"},
        {"Xác nhận", Role::button, Kind::post, "“Xác nhận” posts (xác nhận)"},
        // Accents written apart from their letters, and a mark that nobody sees.
        {QString("Gửi").normalized(QString::NormalizationForm_D), Role::button, Kind::message, {}},
        {"Se\u00ADnd\u200E", Role::button, Kind::message, {}},
        {"➤ Gửi", Role::button, Kind::message, {}},
        {"Send\uFE0F", Role::button, Kind::message, {}},
        {"✉️Send", Role::button, Kind::message, {}},
        {"#️⃣Gửi", Role::button, Kind::message, {}},

        // Only look alike.
        {"Sender", Role::button, {}, {}},
        {"Send to Back", Role::button, {}, {}},
        {"Gói", Role::button, {}, {}},
        {"Gói hàng", Role::button, {}, {}},
        {"Sent", Role::row, {}, {}},
        {"Đã gửi", Role::row, {}, {}},
        {"Send feedback", Role::button, {}, {}},
        {"📞 Missed call", Role::button, {}, {}},
        {"Gửi phản hồi", Role::button, {}, {}},
        {"Nhật ký cuộc gọi", Role::tab, {}, {}},
        {"Reply", Role::button, {}, {}},
        // A tick only states something, unless its label says what it does.
        {"I confirm that all of this is true", Role::checkBox, {}, {}},
        {"Gửi cho tôi một bản sao", Role::checkBox, {}, {}},
        {"Send", Role::checkBox, Kind::message, {}},
        {"Share my screen", Role::checkBox, Kind::post, {}},
        // The button of a list, which is called by the text before it.
        {"Allow:", Role::checkBox, {}, {}},
        {"", Role::button, {}, {}},
        // A click only places the cursor.
        {"Message", Role::textField, {}, {}},
        {"Send a message", Role::textArea, {}, {}},
    };
    for (const auto& test : cases) {
        auto verdict = SendGuard::click(test.label, test.role);
        EXPECT_EQ(verdict.blocked, test.blocked) << test.label.toStdString();
        if (!test.reason.isEmpty()) {
            EXPECT_EQ(verdict.reason, test.reason);
        }
    }
}

TEST(SendGuard, WhichKeysCouldSend) {
    struct Case {
        QString key;
        SendGuard::Focus focus;
        // Empty where the key may be pressed.
        QString reason;
    };
    auto field = [](QString label) { return SendGuard::Focus{.role = Role::textField, .label = label}; };
    auto with = [&](QString label, auto change) {
        auto focus = field(label);
        change(focus);
        return focus;
    };
    const Case cases[] = {
        {"Tab", {}, ""},
        {"Return", {}, "Return with nothing readable in focus could send"},
        {"space", {}, "Space with nothing readable in focus could send"},
        {"space", field("Message"), ""},
        {"Return", field("Message"), "Return in “Message” sends what is written there"},
        {"Enter", field("Nhắn tin cho Lan"), "Return in “Nhắn tin cho Lan” sends what is written there"},
        {"Return", field("Search"), ""},
        {"Return", field("Tìm kiếm trong thư"), ""},
        {"Return", {.role = Role::searchField, .label = "Message"}, ""},
        {"Cmd + Return", field("Search"), "Cmd + Return sends or submits"},
        {"ctrl+enter", field("Tên"), "ctrl+enter sends or submits"},
        {"Return", with("Message", [](auto& focus) { focus.inToolbar = true; }), ""},
        {"Return", field("Tên"), ""},
        {"Return", with("Tên", [](auto& focus) { focus.typedHere = true; }),
         "Return would submit the text Orvane just typed there"},
        {"Return", with("Tên", [](auto& focus) { focus.windowHasSendControl = true; }),
         "Return in a text box next to a send button could send it"},
        {"Return", {.role = Role::button, .label = "Gửi"}, "“Gửi” sends (gửi)"},
        {"space", {.role = Role::button, .label = "Cancel"}, ""},
        {"Return",
         {.role = Role::group},
         "Return with no field or button in focus (only AXGroup) could send"},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(SendGuard::key(test.key, test.focus).reason, test.reason)
            << test.key.toStdString() << " in " << test.focus.label.toStdString();
    }
}

TEST(SendGuard, WhichControlsDeleteOrPay) {
    struct Case {
        QString label;
        bool deletes, commits;
    };
    const Case cases[] = {
        {"Delete", true, false},
        {"Xoá vĩnh viễn", true, false},
        {"Xóa", true, false},
        {"Bỏ bản nháp", true, false},
        {"🗑️Delete", true, false},
        {"Pay now", false, true},
        {"Thanh toán", false, true},
        {"Chuyển khoản", false, true},
        {"Deleted items", false, false},
        {"Cancel", false, false},
        {"Huỷ", false, false},
        {"Delete " + QString(53, 'x'), true, false},
        {"Delete " + QString(54, 'x'), false, false},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(SendGuard::deletes(test.label, Role::button), test.deletes) << test.label.toStdString();
        EXPECT_EQ(SendGuard::commits(test.label, Role::button), test.commits) << test.label.toStdString();
        EXPECT_FALSE(SendGuard::deletes(test.label, Role::textArea));
    }
}

} // namespace orvane
