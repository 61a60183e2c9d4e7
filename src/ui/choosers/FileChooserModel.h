// Asks which file the person means.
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

    // Pictures of the first pages by path, as they arrive.
    Q_PROPERTY(QVariantMap pictures READ pictures NOTIFY picturesChanged)

public:
    FileChooserModel(Clock& clock, QString home) : ChooserModel(clock), m_home(std::move(home)) {}

    std::function<void(const QUuid& question, const FileFinder::Candidate& file)> onChoose;
    // Asks for a picture of this file, which `addPicture` then takes.
    std::function<void(const QString& path)> onNeedsPicture;

    // Each candidate has its "path", "name" and "icon", the "start" of its name that all share and the "rest", a "detail"
    // (folder, size, day), and when it was "changed".
    void show(const FileChoice::Question& question, AppLanguage language);

    void addPicture(const QString& path, const QImage& picture);
    const QVariantMap& pictures() const { return m_pictures; }

    // The common start of all names, which never ends within a word; the whole name if only the endings differ.
    static QString sharedStart(const std::vector<QString>& names);

Q_SIGNALS:
    void picturesChanged();

private:
    QVariantList rows(const FileChoice::Question& question, AppLanguage language) const;

    const QString m_home;
    QVariantMap m_pictures;
};

} // namespace orvane
