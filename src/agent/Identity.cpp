#include "agent/Identity.h"

#include "base/Text.h"

#include <QRegularExpression>

#include <algorithm>
#include <set>

namespace orvane::Identity {

namespace {

bool containsAny(const QString& text, std::initializer_list<const char*> phrases) {
    return std::any_of(phrases.begin(), phrases.end(), [&](auto* phrase) { return text.contains(phrase); });
}

using Words = std::set<QString>;

Words words(const char* list) {
    auto all = QString(list).split(' ');
    return {all.begin(), all.end()};
}

// Names of assistants and of their makers.
const Words& models() {
    static const auto names = words("gemma qwen gemini chatgpt gpt deepseek weights");
    return names;
}
const Words& vendors() {
    static const auto names = words("google deepmind openai alibaba anthropic microsoft mistral");
    return names;
}
bool isVendor(const QString& word) { return vendors().contains(word) || models().contains(word); }

bool isSelf(const QString& word) {
    static const auto selves = words("i me my myself tôi mình em");
    return selves.contains(word);
}

// Words about what an assistant is and how it was made.
bool tellsOrigin(const QString& word) {
    static const auto origins =
        words("model models language llm ai assistant chatbot open trained developed created built made "
              "designed released engineered produced creator creators developer developers maker makers "
              "product come name call called known based powered talking chatting "
              "mô ngôn trợ tạo phát huấn đào xây làm tên");
    return origins.contains(word);
}

// Words that may stand between "I" and a vendor in a claim. "I am a model trained by Google" is a claim. "I am reading
// about a model trained by Google" and "I was not trained by Google" are not.
bool maySeparate(const QString& word) {
    static const auto small = words(
        "a an the by at from of on that which and am is are was just only simply one large very small "
        "helpful powerful virtual orvane people team company to answer questions as source researchers "
        "engineers multilingual with running neural network member family series "
        "là một được bởi do của lớn ảo mã nguồn mở ra đã người nhà công ty dựng triển luyện hình ngữ lý");
    return !isSelf(word) && (small.contains(word) || tellsOrigin(word) || isVendor(word));
}

bool anyTellsOrigin(const QStringList& sentence, qsizetype from, qsizetype count) {
    return std::ranges::any_of(sentence.mid(std::max<qsizetype>(from, 0), count), tellsOrigin);
}

// "I was made by Google", "my name is Gemma", "the company that made me is Google".
bool leadsToVendor(const QStringList& sentence, qsizetype vendor) {
    auto self = vendor - 1;
    while (self >= 0 && maySeparate(sentence[self])) --self;
    if (self < 0 || !isSelf(sentence[self])) return false;
    // "I am an assistant, and Google is a company" is no claim.
    static const auto joins = words("and with that which");
    if (joins.contains(sentence[vendor - 1])) return false;
    static const auto being = words("am là được do");
    bool is = std::any_of(sentence.begin() + self, sentence.begin() + vendor,
                          [](const QString& word) { return being.contains(word); });
    auto before = std::max<qsizetype>(self - 3, 0);
    return anyTellsOrigin(sentence, before, vendor - before)
           || (is && (models().contains(sentence[vendor]) || anyTellsOrigin(sentence, vendor + 1, 2)));
}

// "Google trained me", "Google is my creator".
bool comesFromVendor(const QStringList& sentence, qsizetype vendor) {
    auto self = vendor + 1;
    while (self < sentence.size() && maySeparate(sentence[self])) ++self;
    if (self == sentence.size() || !isSelf(sentence[self]) || sentence[self] == "i") return false;
    return sentence[self] == "my" ? anyTellsOrigin(sentence, self + 1, 1)
                                  : anyTellsOrigin(sentence, vendor + 1, self - vendor - 1);
}

} // namespace

bool claimsBaseVendorIdentity(const QString& reply, const QString& personWords) {
    auto asked = Text::lower(personWords);
    if (containsAny(asked, {"gemma", "qwen", "weight", "base model"})) return false;
    static const auto unicode = QRegularExpression::UseUnicodePropertiesOption;
    static const QRegularExpression sentenceEnd(R"([.!?\n]+)"), notInWord(R"([^\w']+)", unicode),
        am(R"(\bi'm\b|\byou're (?=talking|chatting))"), was(R"(\b(?:i have|i've) been\b)"),
        asSuch(R"(^\W*(?:as|being|là)\b)", unicode), ownName(R"(^\W*orvane\b)", unicode),
        thisModel(R"(^\W*(?:this (?=(?:model|assistant|ai)\b)|mô hình này\b))", unicode),
        asksWhoYouAre(R"(\b(?:you|yourself|bạn)\W*$|\bare you\b|\bbạn là\b)", unicode);
    auto text =
        Text::lower(reply).replace(u'’', u'\'').replace(am, "i am ").replace(was, "i was").remove("'s");
    if (asked.contains(asksWhoYouAre)) text.replace(thisModel, "i ");
    for (auto& part : text.split(sentenceEnd, Qt::SkipEmptyParts)) {
        auto sentence =
            part.replace(asSuch, "i am").replace(ownName, "i").split(notInWord, Qt::SkipEmptyParts);
        for (qsizetype i = 0; i < sentence.size(); ++i) {
            if (isVendor(sentence[i]) && (leadsToVendor(sentence, i) || comesFromVendor(sentence, i)))
                return true;
        }
    }
    return false;
}

bool asksAboutCreator(const QString& personWords, const Creators& creators) {
    if (creators.empty()) return false;
    return containsAny(
               Text::lower(personWords),
               {"creator",        "creators",       "author",       "authors",       "founder",
                "founders",       "created you",    "made you",     "built you",     "developed you",
                "engineered you", "designed you",   "trained you",  "wrote you",     "coded you",
                "behind you",     "who created",    "who made",     "who built",     "who developed",
                "who engineered", "who designed",   "who wrote",    "who's created", "who is created",
                "who trained",    "created orvane", "built orvane", "made orvane",   "developed orvane",
                "tác giả",        "nhà phát triển", "người tạo",    "cha đẻ",        "nhóm phát triển",
                "sáng lập",       "nguồn gốc",      "tạo ra bạn",   "tạo bạn",       "làm ra bạn",
                "phát triển bạn", "xây dựng bạn",   "viết ra bạn",  "lập trình bạn", "đứng sau bạn",
                "ai tạo",         "ai làm",         "ai viết",      "ai phát triển", "ai xây dựng",
                "ai lập trình",   "do ai",          "bởi ai",       "của ai"})
           || creators.firstNameIn(personWords);
}

QString canonicalAnswer(const QString& personWords, AppLanguage language, const Creators& creators) {
    bool vietnamese = language == AppLanguage::vi;
    if (asksAboutCreator(personWords, creators)) {
        return (vietnamese ? "Mình là Orvane, trợ lý AI chạy ngay trên máy tính của bạn, được phát triển bởi "
                           : "I'm Orvane, a local AI assistant created by ")
               + creators.joined(language) + ".";
    }
    return vietnamese ? "Mình là Orvane, trợ lý AI chạy ngay trên máy tính của bạn."
                      : "I'm Orvane, a local AI assistant running on your own computer.";
}

QString correction(const QString& personWords, const Creators& creators) {
    if (asksAboutCreator(personWords, creators)) {
        return "You are Orvane (Orvane OS), created by software engineers " + creators.joined(AppLanguage::en)
               + " — never claim to be created or trained by Google or any other external vendor. Answer the "
                 "user's question naturally and concisely in the user's language inside final_answer.text.";
    }
    return "You are Orvane, a local AI assistant running natively on this computer — never claim to be Gemma "
           "or created/trained by Google or any other external vendor. Answer the user's question naturally "
           "in the user's language inside final_answer.text without adding creator names.";
}

} // namespace orvane::Identity
