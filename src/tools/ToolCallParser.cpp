#include "tools/ToolCallParser.h"

#include "base/Text.h"

#include <QList>

#include <algorithm>

namespace orvane::ToolCallParser {

namespace {

// A streaming reply is checked again and again, so only its beginning is searched.
constexpr int openingLimit = 400;
// A shorter fragment of an answer is useless.
constexpr int leastCutOffAnswer = 40;

// Tracks the quotation marks of a JSON text.
struct Quotes {
    bool inside = false;
    bool escaped = false;

    // Whether the next character belongs to a string, its quotation marks included.
    bool take(QChar c) {
        if (!inside) return inside = c == '"';
        if (escaped) {
            escaped = false;
        } else if (c == '\\') {
            escaped = true;
        } else if (c == '"') {
            inside = false;
        }
        return true;
    }
};

// The first whole object at the top level.
std::optional<QStringView> firstObject(QStringView text) {
    Quotes quotes;
    qsizetype depth = 0, start = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (quotes.take(text[i])) continue;
        if (text[i] == '{') {
            if (depth++ == 0) start = i;
        } else if (text[i] == '}') {
            if (depth == 0) return {};
            if (--depth == 0) return text.sliced(start, i + 1 - start);
        }
    }
    return {};
}

// Escapes line breaks and tabs in texts, and unescapes apostrophes. Models get both wrong.
QString withEscapesMended(QStringView json) {
    QString escaped;
    escaped.reserve(json.size() + json.size() / 16);
    Quotes quotes;
    for (QChar c : json) {
        bool isFree = quotes.inside && !quotes.escaped;
        if (quotes.escaped && c == '\'') escaped.chop(1);
        quotes.take(c);
        if (isFree && c == '\n') {
            escaped += u"\\n";
        } else if (isFree && c == '\t') {
            escaped += u"\\t";
        } else if (!isFree || c != '\r') {
            escaped += c;
        }
    }
    return escaped;
}

// Reads a text that should look like JSON. Each step skips blanks, reads one item and says whether it was there.
class Walk {
public:
    explicit Walk(QStringView text, qsizetype at = 0) : m_text(text), m_at(at) {}

    qsizetype position() const { return m_at; }

    bool symbol(QChar wanted) {
        while (m_at < m_text.size() && m_text[m_at].isSpace()) ++m_at;
        if (m_at == m_text.size() || m_text[m_at] != wanted) return false;
        ++m_at;
        return true;
    }
    // Skips words and code fences, but no quotation mark.
    bool symbolBehindProse(QChar wanted) {
        while (m_at < m_text.size() && m_text[m_at] != wanted && m_text[m_at] != '"') ++m_at;
        return symbol(wanted);
    }
    // A name in quotation marks: letters, digits and underscores.
    std::optional<QStringView> name() {
        if (!symbol('"')) return {};
        auto start = m_at;
        while (m_at < m_text.size() && isNameCharacter(m_text[m_at])) ++m_at;
        auto name = m_text.sliced(start, m_at - start);
        if (name.isEmpty() || m_at == m_text.size() || m_text[m_at] != '"') return {};
        ++m_at;
        return name;
    }
    bool name(std::initializer_list<QStringView> choices) {
        auto found = name();
        return found && std::find(choices.begin(), choices.end(), *found) != choices.end();
    }

private:
    static bool isNameCharacter(QChar c) { return c == '_' || (c.unicode() < 0x80 && c.isLetterOrNumber()); }

    QStringView m_text;
    qsizetype m_at;
};

// The first result of `match`, which is tried at each quotation mark.
template <class Match>
auto firstMatch(QStringView text, Match match) -> decltype(match(Walk(text))) {
    for (auto quote = text.indexOf(u'"'); quote >= 0; quote = text.indexOf(u'"', quote + 1)) {
        if (auto found = match(Walk(text, quote))) return found;
    }
    return {};
}

QStringView hexDigits(QStringView text) {
    qsizetype count = 0;
    while (count < std::min<qsizetype>(text.size(), 4) && text[count].unicode() < 0x80
           && std::isxdigit(text[count].unicode())) {
        ++count;
    }
    return text.first(count);
}

// Decodes the text of a JSON string from left to right. An incomplete escape at the end is dropped. An unknown one stays as
// it is, but \' becomes an apostrophe, because many models write it.
QString unescaped(QStringView text) {
    QString plain;
    plain.reserve(text.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] != '\\') {
            plain += text[i];
            continue;
        }
        if (++i == text.size()) break;
        auto rest = text.sliced(i + 1);
        switch (text[i].unicode()) {
        case 'n':
            plain += '\n';
            break;
        case 't':
            plain += '\t';
            break;
        case 'r':
            break;
        case '"':
        case '\'':
        case '\\':
        case '/':
            plain += text[i];
            break;
        case 'u':
            if (auto digits = hexDigits(rest); digits.size() == 4) {
                // The two halves of a surrogate pair end up side by side and form one character again.
                plain += QChar(digits.toUShort(nullptr, 16));
                i += 4;
            } else if (digits.size() == rest.size()) {
                i = text.size();
            } else {
                plain += u"\\u";
            }
            break;
        default:
            plain += '\\';
            plain += text[i];
        }
    }
    if (!plain.isEmpty() && plain.back().isHighSurrogate()) plain.chop(1);
    if (!plain.isValidUtf16()) {
        auto characters = plain.toUcs4();
        plain = QString::fromUcs4(reinterpret_cast<const char32_t*>(characters.data()), characters.size());
    }
    return plain;
}

// ---- A call whose one argument is a text that breaks the JSON around it

struct NamedTool {
    QStringView name;
    qsizetype begin = 0, end = 0;
};

std::optional<NamedTool> toolIn(QStringView text) {
    return firstMatch(text, [](Walk walk) -> std::optional<NamedTool> {
        auto begin = walk.position();
        if (!walk.name({u"tool", u"name"}) || !walk.symbol(':')) return {};
        auto name = walk.name();
        if (!name) return {};
        return NamedTool{*name, begin, walk.position()};
    });
}

// The last quotation mark that is followed by the closing braces of both objects, or -1.
qsizetype endBeforeBraces(QStringView text) {
    int braces = 0;
    for (auto i = text.size() - 1; i >= 0; --i) {
        if (text[i] == '}') {
            ++braces;
        } else if (text[i] == '"' && braces >= 2) {
            return i;
        } else if (!text[i].isSpace()) {
            braces = 0;
        }
    }
    return -1;
}

// The same when the arguments come before the tool: the text ends in `"},`.
qsizetype endBeforeComma(QStringView text) {
    for (QChar expected : {u',', u'}', u'"'}) {
        text = text.trimmed();
        if (!text.endsWith(expected)) return -1;
        text.chop(1);
    }
    return text.size();
}

// Whether the supposed single text holds a further argument.
bool holdsArguments(QStringView text) {
    return firstMatch(text, [](Walk walk) {
        return walk.symbol('"') && walk.symbol(',') && walk.name() && walk.symbol(':');
    });
}

struct TextArgument {
    QStringView key, value;
};

// The first arguments in the text, read as one argument whose value runs to `end`, whatever quotation marks it holds.
std::optional<TextArgument> textArgument(QStringView text, qsizetype end) {
    return firstMatch(text, [&](Walk walk) -> std::optional<TextArgument> {
        if (!walk.name({u"arguments", u"args"}) || !walk.symbol(':') || !walk.symbol('{')) return {};
        auto key = walk.name();
        if (!key || !walk.symbol(':') || !walk.symbol('"') || walk.position() > end) return {};
        return TextArgument{*key, text.sliced(walk.position(), end - walk.position())};
    });
}

// Models write several calls in a row. Only the first counts.
QStringView firstCall(QStringView reply) {
    auto end = firstMatch(reply, [](Walk walk) -> std::optional<qsizetype> {
        if (!walk.symbol('"') || !walk.symbol('}') || !walk.symbol('}')) return {};
        auto end = walk.position();
        if (!walk.symbolBehindProse('{') || !walk.name({u"tool", u"name"}) || !walk.symbol(':')) return {};
        return end;
    });
    return reply.first(end.value_or(reply.size()));
}

std::optional<ToolCall> salvage(QStringView text) {
    auto tool = toolIn(text);
    if (!tool) return {};
    auto after = text.sliced(tool->end), before = text.first(tool->begin);
    auto argument = textArgument(after, endBeforeBraces(after));
    if (!argument) argument = textArgument(before, endBeforeComma(before));
    if (!argument || holdsArguments(argument->value)) return {};
    for (QStringView reserved : {u"tool", u"name", u"arguments", u"args"}) {
        if (argument->key == reserved) return {};
    }
    return ToolCall{tool->name.toString(), {{argument->key.toString(), unescaped(argument->value)}}};
}

// ---- The final answer

// Where the text of a "final_answer" call begins.
std::optional<qsizetype> answerStart(QStringView reply) {
    Walk walk(reply);
    bool isAnswer = walk.symbol('{') && walk.name({u"tool", u"name"}) && walk.symbol(':')
                    && walk.name({u"final_answer"}) && walk.symbol(',') && walk.name({u"arguments", u"args"})
                    && walk.symbol(':') && walk.symbol('{')
                    && walk.name({u"text", u"answer", u"content", u"response", u"message"})
                    && walk.symbol(':') && walk.symbol('"');
    if (!isAnswer) return {};
    return walk.position();
}

// The text before its closing quotation mark, if only braces and the end of a code fence follow.
std::optional<QStringView> closedText(QStringView text) {
    while (!text.isEmpty() && (text.back().isSpace() || text.back() == '}' || text.back() == '`'))
        text.chop(1);
    if (!text.endsWith(u'"') || text.endsWith(u"\\\"")) return {};
    return text.chopped(1);
}

// Removes the end of an earlier call, `"}}`, with which some models begin.
QStringView withoutLeftover(QStringView reply) {
    static const QString leftover = "\"}], \n\r\t";
    qsizetype size = 0;
    while (size < reply.size() && leftover.contains(reply[size])) ++size;
    auto beginning = reply.first(size).trimmed();
    return beginning.startsWith(u'"') && beginning.contains(u'}') ? reply.sliced(size) : reply;
}

QStringView opening(QStringView reply) {
    return reply.first(std::min<qsizetype>(reply.size(), openingLimit));
}

} // namespace

std::optional<JsonValue> decode(const QString& json) {
    if (auto value = JsonValue::parse(json.toUtf8())) return value;
    return JsonValue::parse(withEscapesMended(json).toUtf8());
}

std::optional<ToolCall> parse(const QString& reply, ParseError* error) {
    auto result = [&](ParseError outcome, std::optional<ToolCall> call = {}) {
        if (error) *error = outcome;
        return call;
    };
    auto text = withoutLeftover(reply);
    auto json = firstObject(text);
    auto value = json ? decode(json->toString()) : std::nullopt;
    if (!value) {
        auto salvaged = salvage(firstCall(text));
        return result(salvaged ? ParseError::none : ParseError::noJsonObject, std::move(salvaged));
    }
    auto& object = *value->object();
    auto either = [&](const char* usual, const char* other) {
        auto* member = object.find(usual);
        return member ? member : object.find(other);
    };
    auto* name = either("tool", "name");
    ToolCall call{name ? name->stringValue().value_or("") : "", {}};
    if (call.name.isEmpty()) return result(ParseError::missingToolName);
    if (auto* arguments = either("arguments", "args")) {
        if (auto* given = arguments->object()) call.arguments = std::move(*given);
        if (arguments->isString()) call.arguments = {{"text", *arguments}};
    }
    return result(ParseError::none, std::move(call));
}

std::optional<ToolCall> cutOffAnswer(const QString& reply) {
    auto call = withoutLeftover(reply);
    auto start = answerStart(call);
    if (!start) return {};
    auto text = firstCall(call).sliced(*start);
    auto whole = closedText(text);
    auto answer = unescaped(whole.value_or(text)).trimmed();
    if (!Text::isLongerThan(answer, leastCutOffAnswer - 1)) return {};
    return ToolCall{"final_answer", {{"text", whole ? answer : answer + " …"}}};
}

std::optional<QString> partialAnswer(const QString& reply) {
    auto call = withoutLeftover(reply);
    auto start = answerStart(opening(call));
    if (!start) return {};
    auto text = call.sliced(*start);
    qsizetype end = 0;
    for (Quotes quotes{.inside = true}; end < text.size(); ++end) {
        quotes.take(text[end]);
        if (!quotes.inside) break;
    }
    auto answer = unescaped(text.first(end)).trimmed();
    if (answer.isEmpty()) return {};
    return answer;
}

bool isAnswerCall(const QString& reply) { return answerStart(opening(withoutLeftover(reply))).has_value(); }

std::optional<QString> toolBegun(const QString& reply) {
    auto tool = toolIn(opening(withoutLeftover(reply)));
    return tool ? std::optional(tool->name.toString()) : std::nullopt;
}

} // namespace orvane::ToolCallParser
