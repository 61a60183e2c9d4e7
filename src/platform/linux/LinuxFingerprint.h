// The fingerprint reader through fprintd, which knows the fingers that the person has registered with the desktop.
#pragma once

#include "platform/Fingerprint.h"
#include "platform/linux/Bus.h"

#include <QObject>

namespace orvane {

class LinuxFingerprint : public QObject, public Fingerprint {
    Q_OBJECT

public:
    LinuxFingerprint();

    Task<bool> isReady() override;
    Task<bool> recognise(std::stop_token stop) override;

private Q_SLOTS:
    void verified(const QString& result, bool isOver);

private:
    Completion<QString> m_result;
};

} // namespace orvane
