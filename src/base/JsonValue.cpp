/*
 * Reads JSON bytes into values and writes values back as bytes. In parsing, the events of
 * nlohmann's parser drive a Reader, which keeps a stack of open arrays and objects and hands each
 * finished one to its parent. In writing, a Writer walks the value recursively and appends to one
 * byte array. An object is a plain list of entries with unique keys, searched from the front, and
 * a lookup by brackets that misses gives a reference to one shared null.
 */
#include "base/JsonValue.h"

#include "base/Error.h"

#include <QHash>

#include <nlohmann/json.hpp>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace orvane {

// Lives as long as the program, so that a failed lookup can return a reference and be chained: on
// an empty object, ["a"]["b"] gives this null twice.
static const JsonValue absent;

JsonObject::JsonObject() = default;
JsonObject::JsonObject(std::initializer_list<JsonEntry> entries)
    : JsonObject(std::vector<JsonEntry>(entries)) {}
JsonObject::JsonObject(std::vector<JsonEntry> entries) {
    m_entries.reserve(entries.size());
    // For so few entries the linear search in set() is cheap: 16 different keys take at most 0 + 1
    // + ... + 15 = 120 comparisons.
    if (entries.size() <= 16) {
        for (auto& entry : entries) set(entry.key, std::move(entry.value));
        return;
    }
    // A hash finds equal keys: comparing each with all others would let a hostile object of a hundred thousand
    // keys take minutes.
    QHash<QStringView, size_t> places;
    for (auto& entry : entries) {
        auto place = places.constFind(entry.key);
        if (place != places.cend()) {
            m_entries[*place].value = std::move(entry.value);
        } else {
            m_entries.push_back(std::move(entry));
            // The view must come from the key in its new place, because the move has taken the
            // text out of `entry`. The views stay good while `places` lives, since only values are
            // replaced here.
            places.insert(m_entries.back().key, m_entries.size() - 1);
        }
    }
}
JsonObject::JsonObject(const JsonObject&) = default;
JsonObject::JsonObject(JsonObject&&) noexcept = default;
JsonObject& JsonObject::operator=(const JsonObject&) = default;
JsonObject& JsonObject::operator=(JsonObject&&) noexcept = default;
JsonObject::~JsonObject() = default;

const JsonValue* JsonObject::find(JsonKey key) const {
    for (const auto& entry : m_entries) {
        if (entry.key == key) return &entry.value;
    }
    return nullptr;
}

// as_const picks the const overload; without it this method would call itself forever. The cast is
// sound because this object is not const.
JsonValue* JsonObject::find(JsonKey key) { return const_cast<JsonValue*>(std::as_const(*this).find(key)); }

// The reference may point into the entries, so it must not be kept across a set() or remove().
const JsonValue& JsonObject::operator[](JsonKey key) const {
    auto* value = find(key);
    return value ? *value : absent;
}

void JsonObject::set(const QString& key, JsonValue value) {
    if (auto* existing = find(key)) {
        *existing = std::move(value);
    } else {
        // Growing the list can move the entries, which ends the pointers that find() gave before.
        m_entries.push_back({key, std::move(value)});
    }
}

bool JsonObject::remove(JsonKey key) {
    return std::erase_if(m_entries, [&](const JsonEntry& entry) { return entry.key == key; }) > 0;
}

std::vector<QString> JsonObject::keys() const {
    std::vector<QString> keys;
    keys.reserve(m_entries.size());
    for (const auto& entry : m_entries) keys.push_back(entry.key);
    return keys;
}

// Objects in the same order are settled by the first comparison. Otherwise every key is looked up
// in the other object. As keys are unique and the sizes equal, one direction is enough.
bool JsonObject::operator==(const JsonObject& other) const {
    if (m_entries == other.m_entries) return true;
    return size() == other.size() && std::all_of(begin(), end(), [&](const JsonEntry& entry) {
               auto* value = other.find(entry.key);
               return value && *value == entry.value;
           });
}

std::optional<QString> JsonValue::stringValue() const {
    if (auto* text = std::get_if<QString>(&m_value)) return *text;
    return {};
}

std::optional<qint64> JsonValue::intValue() const {
    if (auto* integer = std::get_if<qint64>(&m_value)) return *integer;
    if (auto* number = std::get_if<double>(&m_value)) {
        // Below 9e15, which is just under 2^53, a double holds every whole number exactly. So 3.0
        // gives 3, while 3.5, infinity and not-a-number give nothing.
        if (std::fabs(*number) < 9e15 && *number == std::round(*number)) return qint64(*number);
    }
    return {};
}

std::optional<double> JsonValue::doubleValue() const {
    if (auto* number = std::get_if<double>(&m_value)) return *number;
    // Beyond 2^53 this rounds: 9007199254740993 becomes 9007199254740992.
    if (auto* integer = std::get_if<qint64>(&m_value)) return double(*integer);
    return {};
}

std::optional<bool> JsonValue::boolValue() const {
    if (auto* value = std::get_if<bool>(&m_value)) return *value;
    return {};
}

QString JsonObject::text(JsonKey key) const { return (*this)[key].stringValue().value_or(QString()); }

const JsonValue& JsonValue::operator[](JsonKey key) const {
    auto* members = object();
    return members ? (*members)[key] : absent;
}

QString JsonValue::typeName() const {
    // The order must follow the alternatives of the variant m_value, whose index picks the name.
    static constexpr const char* names[] = {"null",   "boolean", "integer", "number",
                                            "string", "array",   "object"};
    return names[m_value.index()];
}

namespace {

QByteArray numberText(double number) {
    // Enough for both forms: 19 digits with a sign below 2^63, and 24 characters for the longest
    // shortest form of a double.
    char digits[32];
    // A whole number keeps its fraction, so that it reads back as a number and not as an integer.
    if (std::fabs(number) < 0x1p63 && number == std::trunc(number)) {
        auto end = std::to_chars(digits, digits + sizeof digits, number, std::chars_format::fixed).ptr;
        return QByteArray(digits, end - digits) + ".0";
    }
    auto end = std::to_chars(digits, digits + sizeof digits, number).ptr;
    return QByteArray(digits, end - digits);
}

// Works on UTF-8 bytes. Those of letters beyond ASCII are all 0x80 or above, so they match no case
// and are copied as they are.
void appendQuoted(QByteArray& out, QStringView text, bool escapeSlashes) {
    static constexpr char hex[] = "0123456789abcdef";
    out += '"';
    for (char byte : text.toUtf8()) {
        switch (byte) {
        case '"':
            out += "\\\"";
            break;
        case '\\':
            out += "\\\\";
            break;
        case '\n':
            out += "\\n";
            break;
        case '\r':
            out += "\\r";
            break;
        case '\t':
            out += "\\t";
            break;
        case '/':
            out += escapeSlashes ? "\\/" : "/";
            break;
        default:
            if (uchar(byte) < 0x20) {
                out += "\\u00";
                out += hex[uchar(byte) >> 4];
                out += hex[uchar(byte) & 15];
            } else {
                out += byte;
            }
        }
    }
    out += '"';
}

struct Writer {
    JsonFormat format;
    QByteArray out;
    int depth = 0;

    void lineBreak() {
        if (format.indented) out += '\n' + QByteArray(2 * depth, ' ');
    }

    // The depth falls before the last line break, so that the closing bracket lines up with the
    // line that opened it. An empty collection gets no line break and stays "[]" or "{}".
    template <class Items, class Write>
    void writeAll(char open, char close, const Items& items, Write write) {
        out += open;
        ++depth;
        bool first = true;
        for (const auto& item : items) {
            if (!std::exchange(first, false)) out += ',';
            lineBreak();
            write(item);
        }
        --depth;
        if (!first) lineBreak();
        out += close;
    }

    void write(const JsonValue& value) {
        if (auto text = value.stringValue()) return appendQuoted(out, *text, format.escapeSlashes);
        // The kind is asked first because intValue() also accepts whole doubles: 5.0 must be
        // written as "5.0", not "5".
        if (value.isInteger()) return void(out += QByteArray::number(*value.intValue()));
        if (value.isNumber()) {
            double number = *value.doubleValue();
            if (!std::isfinite(number)) throw Error("json", 1, "JSON has no such number");
            return void(out += numberText(number));
        }
        if (auto truth = value.boolValue()) return void(out += *truth ? "true" : "false");
        if (auto* array = value.array()) {
            return writeAll('[', ']', *array, [this](const JsonValue& item) { write(item); });
        }
        auto* object = value.object();
        if (!object) return void(out += "null");
        // Pointers are sorted instead of entries, so the object keeps its own order and nothing is
        // copied.
        std::vector<const JsonEntry*> entries;
        for (const auto& entry : *object) entries.push_back(&entry);
        if (format.sortKeys) {
            std::sort(entries.begin(), entries.end(), [](auto* a, auto* b) { return a->key < b->key; });
        }
        writeAll('{', '}', entries, [this](const JsonEntry* entry) {
            appendQuoted(out, entry->key, format.escapeSlashes);
            out += format.indented ? ": " : ":";
            write(entry->value);
        });
    }
};

// Builds a JsonValue from the parser's events.
struct Reader {
    using number_integer_t = nlohmann::json::number_integer_t;
    using number_unsigned_t = nlohmann::json::number_unsigned_t;
    using number_float_t = nlohmann::json::number_float_t;
    using string_t = nlohmann::json::string_t;
    using binary_t = nlohmann::json::binary_t;

    // An array or object whose end has not come yet. An array fills `items`; an object fills
    // `entries`, with `key` waiting for its value.
    struct Level {
        bool isArray;
        JsonArray items;
        std::vector<JsonEntry> entries;
        QString key;
    };
    int depthLimit;
    std::vector<Level> levels;
    JsonValue result;

    // Puts a finished value where it belongs: into the innermost open level, or into `result` when
    // none is open.
    bool add(JsonValue value) {
        if (levels.empty()) {
            result = std::move(value);
        } else if (auto& level = levels.back(); level.isArray) {
            level.items.push_back(std::move(value));
        } else {
            level.entries.push_back({std::move(level.key), std::move(value)});
        }
        return true;
    }
    bool open(bool isArray) {
        levels.push_back({isArray, {}, {}, {}});
        // False stops the parser. With a limit of 200, the 200th nested level still passes and the
        // 201st ends the parse.
        return int(levels.size()) <= depthLimit;
    }
    bool close() {
        // The level must leave the stack before add() runs, or the value would be added to itself
        // and not to its parent. Equal keys are merged by the JsonObject constructor.
        auto level = std::move(levels.back());
        levels.pop_back();
        return level.isArray ? add(std::move(level.items)) : add(JsonObject(std::move(level.entries)));
    }

    bool null() { return add(nullptr); }
    bool boolean(bool value) { return add(value); }
    bool number_integer(number_integer_t value) { return add(qint64(value)); }
    bool number_unsigned(number_unsigned_t value) {
        // The parser reports whole numbers without a minus sign here. Those above INT64_MAX, such
        // as 9223372036854775808, become doubles and may lose their last digits.
        return value <= quint64(INT64_MAX) ? add(qint64(value)) : add(double(value));
    }
    bool number_float(number_float_t value, const string_t&) { return add(value); }
    bool string(string_t& value) { return add(QString::fromUtf8(value.data(), qsizetype(value.size()))); }
    bool binary(binary_t&) { return false; }
    bool start_object(size_t) { return open(false); }
    bool key(string_t& key) {
        levels.back().key = QString::fromUtf8(key.data(), qsizetype(key.size()));
        return true;
    }
    bool end_object() { return close(); }
    bool start_array(size_t) { return open(true); }
    bool end_array() { return close(); }
    // Returning false makes sax_parse report failure, so bad input gives no value instead of an
    // exception.
    bool parse_error(size_t, const std::string&, const nlohmann::json::exception&) { return false; }
};

} // namespace

QString JsonValue::auditDescription() const {
    if (auto text = stringValue()) return *text;
    // Goes past the Writer, which would throw for infinity; here it reads "inf". Inside an array
    // or object it still throws and ends in the catch below.
    if (isNumber()) return QString::fromLatin1(numberText(*doubleValue()));
    try {
        return QString::fromUtf8(toJson({.sortKeys = true}));
    } catch (const Error&) {
        return "<unencodable>";
    }
}

QByteArray JsonValue::toJson(JsonFormat format) const {
    Writer writer{format, {}, 0};
    writer.write(*this);
    return writer.out;
}

// Programs that cut a text anywhere may leave half of a surrogate pair ("\ud83d"). It becomes "�".
static QByteArray withWholeLetters(QByteArrayView json) {
    auto whole = json.toByteArray();
    auto unit = [&](qsizetype at) {
        bool isUnit = whole.size() >= at + 6 && whole[at] == '\\' && whole[at + 1] == 'u';
        return isUnit ? QByteArrayView(whole).sliced(at + 2, 4).toUShort(nullptr, 16) : ushort(0);
    };
    for (auto at = whole.indexOf('\\'); at >= 0; at = whole.indexOf('\\', at)) {
        auto first = unit(at);
        if (QChar::isHighSurrogate(first) && QChar::isLowSurrogate(unit(at + 6))) {
            // Skips both halves of a whole pair, six characters each.
            at += 12;
            continue;
        }
        // Four digits replace four, so the length and all later places stay the same.
        if (QChar::isSurrogate(first)) whole.replace(at + 2, 4, "fffd");
        at += 2;
    }
    return whole;
}

std::optional<JsonValue> JsonValue::parse(QByteArrayView json, int depthLimit) {
    auto read = [depthLimit](QByteArrayView text) -> std::optional<JsonValue> {
        Reader reader{depthLimit, {}, {}};
        if (!nlohmann::json::sax_parse(text.begin(), text.end(), &reader)) return {};
        return std::move(reader.result);
    };
    // Valid text is read once and never copied for repair. The second attempt is made only if the
    // repair changed something, since the same bytes would fail again.
    if (auto value = read(json)) return value;
    auto whole = withWholeLetters(json);
    return whole == json ? std::nullopt : read(whole);
}

QString jsonQuoted(const QString& text) {
    QByteArray out;
    appendQuoted(out, text, false);
    return QString::fromUtf8(out);
}

} // namespace orvane
