// The parts that one part of an Office document refers to, by id.
#pragma once

#include "formats/XMLReader.h"

#include <map>
#include <string>

namespace orvane {

class Relations : public XMLReader {
public:
    std::map<std::string, std::string, std::less<>> targets;

private:
    void started(std::string_view name, const Attributes& attributes) override {
        auto id = attributes["Id"], target = attributes["Target"];
        if (name == "Relationship" && id.data() && target.data()) targets[std::string(id)] = target;
    }
    void ended(std::string_view) override {}
    void said(std::string_view) override {}
};

} // namespace orvane
