// What an answer says of a request's orders. It is read only where an order was not carried out, or where the answer tells of
// a deed that nobody ordered.
#pragma once

#include "agent/Orders.h"

namespace orvane::AnswerReading {

enum class Stance {
    // Nothing of what follows: it passes for "done".
    claims,
    asks,
    // It was not done, cannot be, need not be, or something stands in the way.
    denies,
    // How the person does it, or what they must do first.
    instructs,
    // A letter, a draft, a long text.
    shows,
};
// Without a word of any tool, the answer cannot know what stands in the way: it only refuses, asks or claims.
Stance stanceOf(const QString& answer, const Saying& request, bool sawTools);

// Without what is quoted, and a letter or program that stands in the answer.
QString ownWords(QString answer);
// What the assistant says that it did, as the orders which that would have carried out. In a text, "I launched the app" tells
// of nobody's deed, while "I sent it" may be about the text.
std::vector<Order> toldOf(const QString& answer, WordsWanted words);
// "I checked your calendar."
bool saysItLooked(const QString& answer);
bool saysItIsOpen(const QString& answer);
// An order whose verb nobody listed may have asked for words: there the answer must say that something is different now.
bool saysSomethingChanged(const QString& answer, const Order& order);

} // namespace orvane::AnswerReading
