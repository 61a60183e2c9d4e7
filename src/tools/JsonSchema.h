// The values that a tool accepts. Tools declare their parameters with it, and the registry checks every call.
//
//     JsonSchema::string("The app's name")
//     JsonSchema::choice({"visible", "full"}, "How much to read")
//     JsonSchema::array(JsonSchema::integer())
#pragma once

#include "base/JsonValue.h"

#include <memory>

namespace orvane {

struct ToolParameter;

class JsonSchema {
public:
    enum class Kind { string, integer, number, boolean, array, object };

    static JsonSchema string(std::optional<QString> description = {});
    static JsonSchema choice(std::vector<QString> allowed, std::optional<QString> description = {});
    static JsonSchema integer(std::optional<QString> description = {});
    static JsonSchema number(std::optional<QString> description = {});
    static JsonSchema boolean(std::optional<QString> description = {});
    static JsonSchema array(JsonSchema of, std::optional<QString> description = {});
    static JsonSchema object(std::vector<ToolParameter> properties, std::optional<QString> description = {});

    Kind kind() const { return m_kind; }
    const std::optional<QString>& description() const { return m_description; }
    // The only texts permitted, for a choice.
    const std::optional<std::vector<QString>>& allowed() const { return m_allowed; }
    const JsonSchema& of() const { return *m_of; }
    const std::vector<ToolParameter>& properties() const { return *m_properties; }

    enum class Descriptions { included, leftOut };
    // As a JSON schema object: for the model, and without descriptions for a grammar. Properties keep their order.
    JsonObject jsonObject(Descriptions descriptions = Descriptions::included) const;
    // Absent when the value fits. Otherwise one English sentence on the first problem, starting with the path.
    std::optional<QString> validate(const JsonValue& value, const QString& path) const;

    bool operator==(const JsonSchema& other) const;

private:
    explicit JsonSchema(Kind kind, std::optional<QString> description)
        : m_kind(kind), m_description(std::move(description)) {}
    std::optional<QString> validateMembers(const JsonObject& object, const QString& path) const;

    Kind m_kind;
    std::optional<QString> m_description;
    std::optional<std::vector<QString>> m_allowed;
    std::shared_ptr<const JsonSchema> m_of;
    std::shared_ptr<const std::vector<ToolParameter>> m_properties;
};

struct ToolParameter {
    QString name;
    JsonSchema schema;
    bool required = true;
    bool operator==(const ToolParameter&) const = default;
};

} // namespace orvane
