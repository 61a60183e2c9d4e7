// Reads what an element of another app's window is, in our words. Toolkits differ in what they tell: what one of them
// does in its own way stands here.
#pragma once

#include "platform/linux/AtSpi.h"

namespace orvane {

class ElementReader {
public:
    struct Answer {
        // Nothing for one that has gone, or that nobody can see.
        std::optional<ElementFacts> facts;
        std::vector<ElementHandle> children;
        // It was left out for want of a place.
        bool isNowhere = false;
    };
    using Then = std::function<void(Answer answer)>;

    // Of an element that makes them only when they are asked for. Sheets have billions.
    static constexpr int mostManagedChildren = 300;

    explicit ElementReader(AtSpi::Questions& questions) : m_questions(questions) {}

    // The app draws the frame of its window itself, with the buttons that close it.
    bool drawsOwnFrame = false;
    // A browser: some of the buttons in its pages take files.
    bool showsPages = false;
    // GTK 2 says of no entry of a menu that it is showing, and keeps the places of those that were: one of its menus is open.
    bool hasOpenMenu = false;
    // GTK 4 says it of no element, and calls those without a name by their class.
    bool isGtk4 = false;
    bool isQt = false;
    // Else places are told as they are in the window.
    bool knowsPlaces = true;

    // Where the element stands: inside a window that is read whole, or anywhere.
    struct Place {
        // Whether it is part of something that can be scrolled. Absent for an element that is read alone: then it is
        // told of in any case, without what stands in it.
        std::function<bool()> mayScroll;
        // In a closed menu that is read all the same.
        bool isInMenu = false;
    };
    // Calls `then` from one of the next answers.
    void read(const ElementHandle& element, Place place, Then then);

private:
    struct Reading;
    struct TextPiece;
    using Store = void (*)(Reading& reading, const QVariant& answer);
    void ask(const std::shared_ptr<Reading>& reading, const QString& interface, const QString& method,
             QVariantList arguments, Store store);
    void property(const std::shared_ptr<Reading>& reading, const QString& interface, const QString& name,
                  Store store);
    AtSpi::Questions::Then stored(std::shared_ptr<Reading> reading, Store store);

    void goOn(const std::shared_ptr<Reading>& reading);
    void readFacts(const std::shared_ptr<Reading>& reading);
    void readContents(const std::shared_ptr<Reading>& reading);
    void readCorners(const std::shared_ptr<Reading>& reading);
    void readCells(const std::shared_ptr<Reading>& reading);
    void readChoice(const std::shared_ptr<Reading>& reading, const ElementHandle& list);
    void readText(const std::shared_ptr<Reading>& reading);
    void readEditor(const std::shared_ptr<Reading>& reading);
    void readEdited(const std::shared_ptr<Reading>& reading);
    void readWritten(const std::shared_ptr<Reading>& reading);
    void readInside(const std::shared_ptr<Reading>& reading, const ElementHandle& element, TextPiece& piece);
    void readPiece(const std::shared_ptr<Reading>& reading, const ElementHandle& element, TextPiece& piece);
    void tell(const std::shared_ptr<Reading>& reading);

    AtSpi::Questions& m_questions;
    // That can be seen of a sheet, where the window has one.
    std::optional<ElementHandle> m_firstCell;
};

} // namespace orvane
