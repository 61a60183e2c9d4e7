// One JSON value. Integers stay apart from fractions, and an object keeps its keys in order.
//
//     JsonValue call = JsonObject{{"tool", "open_app"}, {"arguments", JsonObject{{"name", "Mail"}}}};
//     auto name = call["arguments"]["name"].stringValue();       // optional: nothing when absent or no text
//     QByteArray line = call.toJson({.sortKeys = true});
#pragma once

#include <QAnyStringView>
#include <QByteArray>
#include <QString>

#include <initializer_list>
#include <optional>
#include <variant>
#include <vector>

namespace orvane {

class JsonValue;
struct JsonEntry;

// A key to look up: a plain literal or a QString, neither of them copied.
using JsonKey = QAnyStringView;

using JsonArray = std::vector<JsonValue>;

// A map from text to value that remembers the order in which its keys came. Equal when its entries are, in
// any order.
class JsonObject {
public:
    JsonObject();
    JsonObject(std::initializer_list<JsonEntry> entries);
    // For equal keys, the last value counts, at the place of the first.
    explicit JsonObject(std::vector<JsonEntry> entries);
    JsonObject(const JsonObject&);
    JsonObject(JsonObject&&) noexcept;
    JsonObject& operator=(const JsonObject&);
    JsonObject& operator=(JsonObject&&) noexcept;
    ~JsonObject();

    const JsonValue* find(JsonKey key) const;
    JsonValue* find(JsonKey key);
    bool contains(JsonKey key) const { return find(key); }
    // The value, or null when the key is absent.
    const JsonValue& operator[](JsonKey key) const;
    // The text under the key; empty when the key is absent or holds no text.
    QString text(JsonKey key) const;
    // Adds the key at the end, or replaces its value in place.
    void set(const QString& key, JsonValue value);
    bool remove(JsonKey key);

    std::vector<QString> keys() const;
    size_t size() const;
    bool empty() const { return size() == 0; }
    std::vector<JsonEntry>::const_iterator begin() const;
    std::vector<JsonEntry>::const_iterator end() const;

    bool operator==(const JsonObject& other) const;

private:
    std::vector<JsonEntry> m_entries;
};

struct JsonFormat {
    bool sortKeys = false;
    bool escapeSlashes = false;
    // Two blanks for each level, for files that people read.
    bool indented = false;
};

class JsonValue {
public:
    JsonValue() = default;
    JsonValue(std::nullptr_t) {}
    JsonValue(bool value) : m_value(value) {}
    JsonValue(int value) : m_value(qint64(value)) {}
    JsonValue(qint64 value) : m_value(value) {}
    JsonValue(double value) : m_value(value) {}
    JsonValue(QString value) : m_value(std::move(value)) {}
    JsonValue(const char* value) : m_value(QString::fromUtf8(value)) {}
    JsonValue(JsonArray value) : m_value(std::move(value)) {}
    JsonValue(JsonObject value) : m_value(std::move(value)) {}
    JsonValue(const std::vector<QString>& texts) : m_value(JsonArray(texts.begin(), texts.end())) {}

    bool isNull() const { return std::holds_alternative<std::monostate>(m_value); }
    bool isString() const { return std::holds_alternative<QString>(m_value); }
    bool isInteger() const { return std::holds_alternative<qint64>(m_value); }
    bool isNumber() const { return std::holds_alternative<double>(m_value); }

    // The value when it is of that kind. No conversion from other kinds, but for the two numbers: a whole
    // number below 9e15 reads as an integer, every integer as a double.
    std::optional<QString> stringValue() const;
    std::optional<qint64> intValue() const;
    std::optional<double> doubleValue() const;
    std::optional<bool> boolValue() const;
    const JsonArray* array() const { return std::get_if<JsonArray>(&m_value); }
    const JsonObject* object() const { return std::get_if<JsonObject>(&m_value); }
    JsonObject* object() { return std::get_if<JsonObject>(&m_value); }
    JsonArray* array() { return std::get_if<JsonArray>(&m_value); }

    // A member of an object; null when this is no object or lacks the key.
    const JsonValue& operator[](JsonKey key) const;

    // "string", "integer", "number", "boolean", "array", "object" or "null".
    QString typeName() const;
    // One line for people: a text without quotes, everything else as compact JSON with sorted keys.
    QString auditDescription() const;

    // Throws an Error for a number that JSON cannot hold (infinity, not-a-number).
    QByteArray toJson(JsonFormat format = {}) const;
    // Nothing when the bytes are not exactly one JSON value, or nest deeper than the limit.
    static std::optional<JsonValue> parse(QByteArrayView json, int depthLimit = 200);

    // An integer and a number are never equal.
    bool operator==(const JsonValue& other) const { return m_value == other.m_value; }

private:
    std::variant<std::monostate, bool, qint64, double, QString, JsonArray, JsonObject> m_value;
};

struct JsonEntry {
    QString key;
    JsonValue value;
    bool operator==(const JsonEntry& other) const = default;
};

inline size_t JsonObject::size() const { return m_entries.size(); }
inline std::vector<JsonEntry>::const_iterator JsonObject::begin() const { return m_entries.begin(); }
inline std::vector<JsonEntry>::const_iterator JsonObject::end() const { return m_entries.end(); }

// The text as a JSON string, with its quotation marks.
QString jsonQuoted(const QString& text);

} // namespace orvane
