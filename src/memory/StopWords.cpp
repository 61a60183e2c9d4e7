#include "memory/StopWords.h"

#include <QSet>

namespace orvane {

bool isStopWord(const QString& word) {
    static const QSet<QString> words = {
        "của",  "cho",  "tôi",   "bạn",   "mình",  "không", "được", "một",   "những",  "các",   "này",
        "kia",  "đó",   "với",   "trong", "trên",  "dưới",  "khi",  "nếu",   "thì",    "là",    "có",
        "và",   "hay",  "hoặc",  "nhưng", "rồi",   "đã",    "đang", "sẽ",    "vào",    "ra",    "từ",
        "đến",  "ở",    "về",    "như",   "rất",   "lắm",   "nhé",  "nha",   "ạ",      "ơi",    "gì",
        "nào",  "đâu",  "sao",   "thế",   "vậy",   "cũng",  "chỉ",  "lại",   "hãy",    "giúp",  "hỏi",

        "cua",  "toi",  "ban",   "minh",  "khong", "duoc",  "mot",  "nhung", "cac",    "nay",   "do",
        "voi",  "tren", "duoi",  "neu",   "thi",   "la",    "co",   "va",    "hoac",   "roi",   "da",
        "se",   "vao",  "tu",    "den",   "ve",    "nhu",   "rat",  "lam",   "nhe",    "gi",    "nao",
        "dau",  "the",  "vay",   "cung",  "chi",   "lai",   "giup", "hoi",

        "the",  "and",  "for",   "that",  "this",  "with",  "from", "are",   "was",    "were",  "have",
        "has",  "had",  "not",   "but",   "you",   "your",  "can",  "will",  "would",  "could", "should",
        "what", "when", "where", "why",   "how",   "who",   "into", "about", "please", "just",  "some",
        "any",  "its",  "our",   "their", "does",  "did",   "or",
    };
    return words.contains(word);
}

bool isEnglishParticle(const QString& word) {
    static const QSet<QString> words = {"am", "an", "as", "at", "be", "by", "do", "go",
                                        "he", "if", "in", "is", "it", "me", "my", "no",
                                        "of", "on", "so", "to", "up", "us", "we"};
    return words.contains(word);
}

} // namespace orvane
