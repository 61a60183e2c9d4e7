#include "app/DialogTexts.h"

#include <QCoreApplication>
#include <QHash>

namespace orvane {

DialogTexts::DialogTexts(const LanguageMode& language) : m_language(language) {
    QCoreApplication::installTranslator(this);
}

QString DialogTexts::translate(const char*, const char* source, const char*, int) const {
    static const QHash<QString, QString> vietnamese{
        {"Save As", "Lưu thành"},
        {"&Save", "&Lưu"},
        {"Save", "Lưu"},
        {"Cancel", "Hủy"},
        {"Look in:", "Tìm trong:"},
        {"File &name:", "&Tên tệp:"},
        {"Files of type:", "Loại tệp:"},
        {"All Files (*)", "Mọi tệp (*)"},
        {"Back", "Quay lại"},
        {"Forward", "Đi tới"},
        {"Parent Directory", "Thư mục cha"},
        {"Create New Folder", "Tạo thư mục mới"},
        {"List View", "Xem dạng danh sách"},
        {"Detail View", "Xem chi tiết"},
        {"Computer", "Máy tính"},
        {"Name", "Tên"},
        {"Size", "Cỡ"},
        {"Type", "Loại"},
        {"Date Modified", "Ngày sửa đổi"},
        {"Folder", "Thư mục"},
        {"Open", "Mở"},
        {"&Open", "&Mở"},
        {"&Rename", "Đổ&i tên"},
        {"&Delete", "&Xóa"},
        {"Show &hidden files", "&Hiện tệp ẩn"},
        {"&New Folder", "Thư mục &mới"},
        {"New Folder", "Thư mục mới"},
        {"%1 already exists.\nDo you want to replace it?",
         "Đã có tệp %1.\nBạn có muốn thay thế tệp đó không?"},
        {"&Yes", "&Có"},
        {"&No", "&Không"},
    };
    if (m_language.language() != AppLanguage::vi) return {};
    // Some desktops add a keyboard mnemonic ("&") to every button.
    auto text = QString(source).remove('&');
    return vietnamese.value(source, vietnamese.value(text));
}

} // namespace orvane
