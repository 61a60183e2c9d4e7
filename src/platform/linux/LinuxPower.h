// The battery from the kernel; staying awake by the desktop's own inhibitors.
#pragma once

#include "platform/Power.h"

#include <QObject>

namespace orvane {

class LinuxPower : public QObject, public Power {
    Q_OBJECT

public:
    explicit LinuxPower(QString supplies = "/sys/class/power_supply");

    std::optional<Battery> battery() const override;
    Subscription keepAwake(const QString& reason) override;

private Q_SLOTS:
    void sleeps(bool begins) {
        if (!begins) woke.send();
    }

private:
    QString m_supplies;
};

} // namespace orvane
