// Starting at log-in, by a desktop file in the person's autostart folder.
#pragma once

#include "platform/LoginItem.h"

namespace orvane {

class LinuxLoginItem : public LoginItem {
public:
    // The program that is started, and the folder that the desktop looks into.
    explicit LinuxLoginItem(QString program, QString folder);

    // A desktop file that starts this program.
    static QByteArray entry(const QString& program);

    Status status() const override;
    void set(bool on) override;

private:
    QString m_program;
    QString m_file;
};

} // namespace orvane
