#include "safety/Redactor.h"

#include "base/Text.h"

#include <QRegularExpression>

#include <vector>

namespace orvane::Redactor {

namespace {

struct Rule {
    const char* pattern;
    const char* replacement;
};

// The order matters: each rule works on the result of the ones before.
constexpr Rule contacts[] = {
    {R"((?<![A-Za-z0-9._%+\-])[A-Za-z0-9._%+\-]++@[A-Za-z0-9.\-]+\.[A-Za-z]{2,})", "[email]"},
    // In Vietnam, with the leading zero or the country code.
    {R"((?:0|\+84)(?:[\s.\-]?\d){9,10})", "[phone]"},
};

constexpr Rule secrets[] = {
    {R"(\b\d{12}\b)", "[id-number]"},
    // Keys and tokens, by the prefixes that services publish for theirs.
    // In this order: OpenAI and others, Hugging Face, Slack, GitLab, GitHub (two forms), Google, AWS.
    // A prefix begins a word: "risk-assessment-2026" is no key.
    {R"((?<![A-Za-z0-9])sk-[A-Za-z0-9_\-]{16,})", "[api-key]"},
    {R"((?<![A-Za-z0-9])hf_[A-Za-z0-9]{20,})", "[api-key]"},
    {R"((?<![A-Za-z0-9])xox[abprs]-[A-Za-z0-9\-]{10,})", "[api-key]"},
    {R"((?<![A-Za-z0-9])glpat-[A-Za-z0-9_\-]{16,})", "[api-key]"},
    {R"((?<![A-Za-z0-9])github_pat_[A-Za-z0-9_]{20,})", "[api-key]"},
    {R"((?<![A-Za-z0-9])gh[oprsu]_[A-Za-z0-9]{20,})", "[api-key]"},
    {R"((?<![A-Za-z0-9])AIza[A-Za-z0-9_\-]{30,})", "[api-key]"},
    {R"((?<![A-Za-z0-9])AKIA[A-Z0-9]{16})", "[api-key]"},
    {R"((?i)Bearer\s+[A-Za-z0-9\-._~+/]{16,}=*)", "Bearer [token]"},
    {R"(\beyJ[A-Za-z0-9_\-]{8,}\.eyJ[A-Za-z0-9_\-]{8,}\.[A-Za-z0-9_\-]{8,})", "[jwt]"},
    {R"((?i)([?&](?:api_key|token|secret|password|access_token|key)=)[^&\s]+)", R"(\1[secret])"},
    // Also matches when the text was cut before the end of the key.
    {R"(-----BEGIN (?:[A-Z]+ )*PRIVATE KEY-----[\s\S]*?(?:-----END (?:[A-Z]+ )*PRIVATE KEY-----|\z))",
     "[private-key]"},
    {R"(\b(?:\d[ -]?){13,16}\b)", "[card]"},
    // "The password is …", "Mật khẩu của tôi là …", also without accents: "mat khau la …". A "la" must end there: "pin
    // laptop" is a battery.
    {R"((?i)((?:password|m[ậa]t\s+kh[ẩa]u|otp|pin|secret(?:\s+key)?)\s*(?:(?:c[ủu]a\s+\S+\s+)?(?:is|là|la\b)|:)\s*)\S+)",
     R"(\1[secret])"},
};

using Compiled = std::vector<std::pair<QRegularExpression, QString>>;

template <class Rules>
Compiled compiled(const Rules& rules) {
    Compiled all;
    for (const auto& rule : rules) {
        all.emplace_back(QRegularExpression(rule.pattern, QRegularExpression::UseUnicodePropertiesOption),
                         rule.replacement);
        all.back().first.optimize();
    }
    return all;
}

QString apply(const Compiled& rules, const QString& text) {
    // The rules only know composed accents.
    auto composed = Text::composed(text);
    // Half a surrogate pair would keep every pattern from matching. UTF-8 cannot hold one, so the conversion replaces it.
    if (!composed.isValidUtf16()) composed = QString::fromUtf8(composed.toUtf8());
    auto masked = composed;
    for (const auto& [pattern, replacement] : rules) masked.replace(pattern, replacement);
    return masked == composed ? text : masked;
}

} // namespace

QString redact(const QString& text) {
    static const auto rules = compiled(contacts);
    return redactSecrets(apply(rules, text));
}

QString redactSecrets(const QString& text) {
    static const auto rules = compiled(secrets);
    return apply(rules, text);
}

bool containsSecret(const QString& text) { return redactSecrets(text) != text; }

} // namespace orvane::Redactor
