// Reads one file from outside and prints what it says. Orvane runs this program in its sandbox, where a file that was
// made to do harm finds nothing: no network, no other files, little memory.
//
//     orvane-reader text report.pdf            the kind of document, a line feed, its text
//     orvane-reader sheets sales.xlsx 20000    its tables with so many rows each, as Sheet::written gives them
//     orvane-reader picture plan.pdf 300 400   its first page, no larger than this: width, height, a line feed, its dots
//
// It ends with 0 when there was something to print, and with 3 when the file holds nothing that can be read.
#include "FileText.h"
#include "PagePicture.h"
#include "base/Error.h"

#include <QCoreApplication>

#include <cstdio>
#include <cstdlib>

#include <malloc.h>

using namespace orvane;

static int print(const QByteArray& bytes) {
    auto written = std::fwrite(bytes.data(), 1, size_t(bytes.size()), stdout);
    return written == size_t(bytes.size()) && std::fflush(stdout) == 0 ? 0 : 1;
}

static int answer(const QStringList& arguments) {
    if (arguments.size() == 3 && arguments[1] == "text") {
        auto text = FileText::read(arguments[2]);
        return text ? print((text->kind + "\n" + text->text).toUtf8()) : 3;
    }
    if (arguments.size() == 4 && arguments[1] == "sheets") {
        auto sheets = FileText::sheets(arguments[2], arguments[3].toLongLong());
        return sheets.empty() ? 3 : print(Sheet::written(sheets));
    }
    if (arguments.size() == 5 && arguments[1] == "picture") {
        auto picture = PagePicture::of(arguments[2], QSize(arguments[3].toInt(), arguments[4].toInt()));
        if (picture.isNull()) return 3;
        auto size = QByteArray::number(picture.width()) + " " + QByteArray::number(picture.height()) + "\n";
        return print(size
                     + QByteArray(reinterpret_cast<const char*>(picture.constBits()), picture.sizeInBytes()));
    }
    return 2;
}

int main(int argc, char** argv) {
    // Otherwise each thread would reserve memory for itself, and the sandbox has little.
    mallopt(M_ARENA_MAX, 2);

    // Libraries complain about damaged files, but only the result counts.
    if (!std::freopen("/dev/null", "w", stderr)) return 1;

    QCoreApplication app(argc, argv);
    try {
        // Ends without cleaning up, because a late thread may still be reading.
        std::_Exit(answer(app.arguments()));
    } catch (const Error&) {
        return 1;
    }
}
