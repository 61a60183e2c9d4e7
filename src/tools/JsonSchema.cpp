#include "tools/JsonSchema.h"

#include "base/Text.h"

#include <algorithm>

namespace orvane {

JsonSchema JsonSchema::string(std::optional<QString> description) {
    return JsonSchema(Kind::string, std::move(description));
}

JsonSchema JsonSchema::choice(std::vector<QString> allowed, std::optional<QString> description) {
    JsonSchema schema(Kind::string, std::move(description));
    schema.m_allowed = std::move(allowed);
    return schema;
}

JsonSchema JsonSchema::integer(std::optional<QString> description) {
    return JsonSchema(Kind::integer, std::move(description));
}

JsonSchema JsonSchema::number(std::optional<QString> description) {
    return JsonSchema(Kind::number, std::move(description));
}

JsonSchema JsonSchema::boolean(std::optional<QString> description) {
    return JsonSchema(Kind::boolean, std::move(description));
}

JsonSchema JsonSchema::array(JsonSchema of, std::optional<QString> description) {
    JsonSchema schema(Kind::array, std::move(description));
    schema.m_of = std::make_shared<const JsonSchema>(std::move(of));
    return schema;
}

JsonSchema JsonSchema::object(std::vector<ToolParameter> properties, std::optional<QString> description) {
    JsonSchema schema(Kind::object, std::move(description));
    schema.m_properties = std::make_shared<const std::vector<ToolParameter>>(std::move(properties));
    return schema;
}

static QString typeWord(JsonSchema::Kind kind) {
    static constexpr const char* words[] = {"string", "integer", "number", "boolean", "array", "object"};
    return words[int(kind)];
}

JsonObject JsonSchema::jsonObject(Descriptions descriptions) const {
    std::vector<JsonEntry> schema{{"type", typeWord(m_kind)}};
    if (m_description && descriptions == Descriptions::included) {
        schema.push_back({"description", *m_description});
    }
    if (m_allowed) schema.push_back({"enum", *m_allowed});
    if (m_kind == Kind::array) schema.push_back({"items", m_of->jsonObject(descriptions)});
    if (m_kind == Kind::object) {
        std::vector<JsonEntry> properties;
        JsonArray required;
        for (const auto& property : *m_properties) {
            properties.push_back({property.name, property.schema.jsonObject(descriptions)});
            if (property.required) required.push_back(property.name);
        }
        schema.push_back({"properties", JsonObject(std::move(properties))});
        schema.push_back({"required", std::move(required)});
        schema.push_back({"additionalProperties", false});
    }
    return JsonObject(std::move(schema));
}

std::optional<QString> JsonSchema::validate(const JsonValue& value, const QString& path) const {
    auto shouldBe = [&](const QString& kind) {
        return path + " should be " + kind + ", got " + value.typeName();
    };
    switch (m_kind) {
    case Kind::string:
        if (!value.isString()) return shouldBe("a string");
        if (m_allowed
            && std::find(m_allowed->begin(), m_allowed->end(), value.stringValue()) == m_allowed->end()) {
            return path + " should be one of " + Text::joined(*m_allowed, ", ") + ", got \""
                   + *value.stringValue() + "\"";
        }
        return {};
    case Kind::integer:
        if (!value.intValue()) return shouldBe("an integer");
        return {};
    case Kind::number:
        if (!value.doubleValue()) return shouldBe("a number");
        return {};
    case Kind::boolean:
        if (!value.boolValue()) return shouldBe("a boolean");
        return {};
    case Kind::array: {
        auto* items = value.array();
        if (!items) return shouldBe("an array");
        for (size_t i = 0; i < items->size(); ++i) {
            if (auto problem = m_of->validate((*items)[i], path + "[" + QString::number(i) + "]"))
                return problem;
        }
        return {};
    }
    case Kind::object:
        if (!value.object()) return shouldBe("an object");
        return validateMembers(*value.object(), path);
    }
    return {};
}

std::optional<QString> JsonSchema::validateMembers(const JsonObject& object, const QString& path) const {
    for (const auto& property : *m_properties) {
        auto memberPath = path + "." + property.name;
        if (auto* member = object.find(property.name)) {
            if (auto problem = property.schema.validate(*member, memberPath)) return problem;
        } else if (property.required) {
            return memberPath + " is required";
        }
    }
    // Names the first unknown key in alphabetical order, so that the message does not depend on the model's order.
    const QString* unknown = nullptr;
    for (const auto& entry : object) {
        bool isKnown = std::any_of(m_properties->begin(), m_properties->end(),
                                   [&](const ToolParameter& property) { return property.name == entry.key; });
        if (!isKnown && (!unknown || entry.key < *unknown)) unknown = &entry.key;
    }
    if (unknown) return path + "." + *unknown + " is not an argument of this tool";
    return {};
}

bool JsonSchema::operator==(const JsonSchema& other) const {
    auto equal = [](const auto& a, const auto& b) { return a == b || (a && b && *a == *b); };
    return m_kind == other.m_kind && m_description == other.m_description && m_allowed == other.m_allowed
           && equal(m_of, other.m_of) && equal(m_properties, other.m_properties);
}

} // namespace orvane
