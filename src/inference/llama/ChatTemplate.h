// How a model wants a conversation written, from the template that comes with it.
#pragma once

#include "inference/InferenceProvider.h"

#include <string>

namespace orvane {

class ChatTemplate {
public:
    struct Part {
        std::string text;
        // Words of a message, which are plain text whatever they look like.
        bool isPlain = false;
        // The place of the picture.
        bool isPicture = false;
    };

    // Throws an Error when the template cannot be read.
    ChatTemplate(const std::string& source, std::string beginOfText, std::string endOfText);
    ~ChatTemplate();

    // The conversation, up to where the model's reply begins. `withPicture`: before the words of the last
    // message. Throws an Error when the template refuses the conversation.
    std::vector<Part> write(const std::vector<Message>& messages, bool withPicture = false) const;

private:
    std::vector<Part> write(const std::vector<Message>& messages, bool withPicture, bool withMarks) const;

    struct Program;
    std::unique_ptr<Program> m_program;
    std::string m_beginOfText, m_endOfText;
};

} // namespace orvane
