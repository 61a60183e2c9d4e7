#include "safety/Redactor.h"

#include <ctime>

#include <gtest/gtest.h>

namespace orvane {

TEST(Redactor, WhatIsHidden) {
    const QString letters = "abcdefghijklmnopqrstuvwxyzABCDEF0123";
    struct Case {
        QString text, redacted;
        // Contact data are no secrets.
        bool isSecret = true;
    };
    const Case cases[] = {
        {"Write to an.nguyen+work@mail.example.com today.", "Write to [email] today.", false},
        {"Gọi 0912 345 678 nhé", "Gọi [phone] nhé", false},
        {"Gọi +84.912.345.678 nhé", "Gọi [phone] nhé", false},
        {"Số căn cước: 123456789012", "Số căn cước: [id-number]"},
        {"sk-" + letters, "[api-key]"},
        {"hf_" + letters, "[api-key]"},
        {"xoxb-" + letters, "[api-key]"},
        {"glpat-" + letters, "[api-key]"},
        {"github_pat_" + letters, "[api-key]"},
        {"ghp_" + letters, "[api-key]"},
        {"AIza" + letters, "[api-key]"},
        {"AKIAABCDEFGHIJKLMNOP", "[api-key]"},
        {"curl -H 'Authorization: bearer " + letters + "=='", "curl -H 'Authorization: Bearer [token]'"},
        {"eyJhbGciOiJI.eyJzdWIiOiIx.c2lnbmF0dXJl", "[jwt]"},
        {"https://x.example/?q=tea&token=abc&page=2", "https://x.example/?q=tea&token=[secret]&page=2"},
        {"Key:\n-----BEGIN RSA PRIVATE KEY-----\nMIIE\nabc\n-----END RSA PRIVATE KEY-----\nend",
         "Key:\n[private-key]\nend"},
        {"-----BEGIN PRIVATE KEY-----\nMIIEvQIBADANBgkq", "[private-key]"},
        {"Thẻ 4111 1111 1111 1111, mã PIN: 4711", "Thẻ [card], mã PIN: [secret]"},
        {"The password is hunter2, remember it", "The password is [secret] remember it"},
        {"PASSWORD: hunter2", "PASSWORD: [secret]"},
        {"Mật khẩu của tôi là hoa-sen nhé", "Mật khẩu của tôi là [secret] nhé"},
        {QString("Mật khẩu là hoa-sen").normalized(QString::NormalizationForm_D), "Mật khẩu là [secret]"},
        {"mat khau cua toi la hoa-sen", "mat khau cua toi la [secret]"},
        {"Mã OTP là 482913", "Mã OTP là [secret]"},

        {"risk-assessment-of-the-project", "risk-assessment-of-the-project", false},
        {"Pin laptop yếu rồi", "Pin laptop yếu rồi", false},
        {"Cuộc họp lúc 9:30 ngày 2026-03-02", "Cuộc họp lúc 9:30 ngày 2026-03-02", false},
        {"Forgot your password? Ask Lan.", "Forgot your password? Ask Lan.", false},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(Redactor::redact(test.text), test.redacted);
        EXPECT_EQ(Redactor::containsSecret(test.text), test.isSecret) << test.text.toStdString();
    }
}

TEST(Redactor, LongAndHostileTextsHideNothingAndTakeNoLonger) {
    const QString secret = " password: hunter2";
    EXPECT_FALSE(Redactor::redact(QChar(0xD83D) + secret).contains("hunter2")) << "half a character";
    for (const auto& piece : {"a", "a.", "@", "0 ", "-----BEGIN PRIVATE KEY", "-----BEGIN PRIVATE KEY-----",
                              "password ", "mã ", "của ", " ", "?token"}) {
        auto text = QString(piece).repeated(400'000 / int(strlen(piece))) + secret;
        // The processor's time: others may want it too.
        auto started = std::clock();
        EXPECT_FALSE(Redactor::redact(text).contains("hunter2")) << piece;
        EXPECT_LT(std::clock() - started, 2 * CLOCKS_PER_SEC) << piece;
    }
}

} // namespace orvane
