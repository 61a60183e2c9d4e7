// Which file was meant.
//
//     chooser.onChoose = [&](auto& id, auto& file) { choice.choose(id, file); };
//     chooser.show(question, AppLanguage::vi);
#pragma once

#include "documents/PersonFiles.h"
#include "ui/choosers/ChooserModel.h"

#include <QImage>

namespace orvane {

class FileChooserModel : public ChooserModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the application makes it")

    // Of their first pages, by path, as they arrive.
    Q_PROPERTY(QVariantMap pictures READ pictures NOTIFY picturesChanged)

public:
    FileChooserModel(Clock& clock, QString home) : ChooserModel(clock), m_home(std::move(home)) {}

    std::function<void(const QUuid& question, const FileFinder::Candidate& file)> onChoose;
    // Wants a picture of this file, for `addPicture`.
    std::function<void(const QString& path)> onNeedsPicture;

    // Each candidate has its "path", "name" and "icon", the "start" of its name that all share and the "rest", a "detail"
    // (folder, size, day), and when it was "changed".
    void show(const FileChoice::Question& question, AppLanguage language);

    void addPicture(const QString& path, const QImage& picture);
    const QVariantMap& pictures() const { return m_pictures; }

    // What all names begin with, up to a blank, a dash or the like; the whole name when only their endings differ.
    static QString sharedStart(const std::vector<QString>& names);

Q_SIGNALS:
    void picturesChanged();

private:
    QVariantList rows(const FileChoice::Question& question, AppLanguage language) const;

    const QString m_home;
    QVariantMap m_pictures;
};

} // namespace orvane
