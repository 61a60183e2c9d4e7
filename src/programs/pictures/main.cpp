// orvane-pictures FOLDER [WORD]: draws the icons, the controls and every state of every window into PNG files, in both
// languages, with and without a camera housing, on a dark and a light desktop. With a word, it draws only the pictures
// whose names contain it. Needs a display; QT_SCALE_FACTOR=2 shows more.
#include "HandScenes.h"
#include "IslandScenes.h"
#include "PanelScenes.h"
#include "SettingsScenes.h"
#include "SetupScenes.h"
#include "ui/QmlModule.h"
#include "ui/settings/SettingsModel.h"
#include "ui/theme/OrvaneTheme.h"

#include <QCommandLineParser>
#include <QDir>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QQuickView>

using namespace orvane;

namespace {

// Draws one view after another in a single window. Language and darkness belong to its engine and
// last from picture to picture, so whoever changes the darkness has to set it back.
class Studio {
public:
    Studio(QDir folder, QString word) : m_folder(std::move(folder)), m_word(std::move(word)) {
        // Must come before the first view is loaded, since the views, the theme and the language
        // all live in this module.
        QmlModule::add(*m_view.engine());
    }

    // An empty word is contained in any name, so without a word everything is drawn. Upper and
    // lower case count as different.
    bool wants(const QString& name) const { return name.contains(m_word); }
    void setDark(bool dark) { QmlModule::theme(*m_view.engine()).setDark(dark); }

    // Shows a view until it stands still, and saves the picture.
    void take(const QString& name, const char* view, const QVariantMap& properties, AppLanguage language,
              const std::function<void()>& onceShown = {}) {
        QmlModule::setLanguage(*m_view.engine(), language);
        // Initial properties reach only a view that is loaded afterwards, so they have to be set
        // before the source. The language is set earlier still, so the first frame already has the
        // right texts.
        m_view.setInitialProperties(properties);
        m_view.setSource(QUrl(QString("qrc:/") + view));
        m_view.show();
        // Runs with the view loaded and shown, for states that must arrive while it is watching.
        if (onceShown) onceShown();
        // Waits until nothing has moved for a while. A view that never stands still is drawn as it moves.
        QElapsedTimer shown, still;
        shown.start();
        still.start();
        // On a busy computer the first frame comes late, and animations begin only with it.
        bool begun = false;
        // Every frame restarts the still timer, and the first one also restarts the shown timer,
        // so slow loading does not use up the waiting time.
        auto drawn = QObject::connect(&m_view, &QQuickView::frameSwapped, &m_view, [&] {
            if (!std::exchange(begun, true)) shown.restart();
            still.restart();
        });
        // After the first frame it waits at least one second, then until 300ms pass without a
        // frame, but no longer than 2.5 seconds. If the last frame comes at 900ms, the picture is
        // taken at about 1200ms; an endless animation is caught at about 2500ms.
        while (!begun || shown.elapsed() < 1000 || (still.elapsed() < 300 && shown.elapsed() < 2500))
            QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
        // The handler refers to the local timers, so it must be gone before this method returns.
        QObject::disconnect(drawn);
        m_view.grabWindow().save(m_folder.filePath(name + ".png"));
        // Unloads the view while the caller's models are still alive. They are mostly local
        // variables there, and a view left loaded would go on using them after their end.
        m_view.setSource({});
    }

private:
    QDir m_folder;
    QString m_word;
    QQuickView m_view;
};

// Draws the panes in one brightness. The dark picture has the plain name, as in settings-voice-en,
// and the other ends in -light.
void takeSettings(Studio& studio, AppLanguage language, bool dark) {
    studio.setDark(dark);
    for (const auto& scene : settingsScenes(language)) {
        QString name = QString("settings-%1-%2%3").arg(scene.name, rawValue(language), dark ? "" : "-light");
        if (!studio.wants(name)) continue;
        // The form is passed as a pointer to this local object, which works because take() returns
        // only after it has unloaded the view.
        FormModel form;
        form.setForm(scene.form);
        const std::vector<SettingsPane> panes(allSettingsPanes.begin(), allSettingsPanes.end());
        QVariantMap settings{{"panes", SettingsModel::list(panes, language)},
                             {"current", int(scene.pane)},
                             {"title", title(scene.pane, language)},
                             {"version", "0.1"},
                             {"failure", ""},
                             {"form", QVariant::fromValue(&form)}};
        studio.take(name, "Settings.qml", {{"settings", settings}}, language);
    }
    // Back to dark, because the hand, island and chat pictures do not choose a brightness
    // themselves.
    studio.setDark(true);
}

void takeSetup(Studio& studio, AppLanguage language, bool dark) {
    studio.setDark(dark);
    for (const auto& scene : setupScenes(language)) {
        QString name = QString("setup-%1-%2%3").arg(scene.name, rawValue(language), dark ? "" : "-light");
        if (!studio.wants(name)) continue;
        FormModel form;
        form.setForm(scene.form);
        auto setup = scene.setup;
        // The one form is offered under each page's name, so the code need not know which page a
        // step shows. The map is a copy, as the scene itself is const.
        for (const char* page : {"permissions", "you", "model"}) setup[page] = QVariant::fromValue(&form);
        studio.take(name, "qt-project.org/imports/Orvane/setup/SetupAssistantView.qml", {{"setup", setup}},
                    language);
    }
    studio.setDark(true);
}

void takePanels(Studio& studio, AppLanguage language, bool dark) {
    studio.setDark(dark);
    for (const PanelScene& scene : panelScenes()) {
        QString name = QString("panel-%1-%2%3").arg(scene.name, rawValue(language), dark ? "" : "-light");
        if (!studio.wants(name)) continue;
        // Starts at the present but moves only when a scene advances it, so a countdown stands
        // still while take() waits. It is declared before the model, which refers to it, and so is
        // destroyed after it.
        ManualClock standing(SystemClock().now(), QTimeZone::systemTimeZone());
        auto model = scene.model(standing, language);
        studio.take(name, "PanelDesk.qml",
                    {{"view", scene.view},
                     {"properties", QVariantMap{{scene.property, QVariant::fromValue(model.get())}}}},
                    language);
    }
    studio.setDark(true);
}

void takeIsland(Studio& studio, AppLanguage language, bool hasNotch) {
    for (const auto& scene : islandScenes()) {
        QString name =
            QString("island-%1-%2%3").arg(scene.name, rawValue(language), hasNotch ? "-notch" : "");
        if (!studio.wants(name)) continue;
        ManualClock standing(SystemClock().now());
        IslandModel island(standing, language);
        island.updateNotch(hasNotch ? QSizeF(200, 32) : QSizeF(190, 28), hasNotch);
        island.setChatKey("Alt+Space");
        // Answers at once that the text was seen, so a scene can insert something without another
        // program being involved. It captures nothing, which a coroutine kept beyond this scope
        // could lose.
        island.onInsert = [](QString) -> Task<IslandModel::Insertion> {
            co_return IslandModel::Insertion::seen;
        };
        scene.set(island, language == AppLanguage::vi);
        // Comes after set(), so the time passes for the state that the scene has just made.
        standing.advance(scene.after);
        studio.take(name, "Desk.qml", {{"island", QVariant::fromValue(&island)}}, language);
    }
}

// Unlike the island, the chat runs on the real clock, and its scene is set only once the open chat
// is on the screen.
void takeChat(Studio& studio, AppLanguage language, bool hasNotch) {
    SystemClock clock;
    for (const auto& scene : chatScenes()) {
        QString name = QString("chat-%1-%2%3").arg(scene.name, rawValue(language), hasNotch ? "-notch" : "");
        if (!studio.wants(name)) continue;
        IslandModel island(clock, language);
        ChatModel chat(clock, island);
        island.updateNotch(hasNotch ? QSizeF(200, 32) : QSizeF(190, 28), hasNotch);
        island.setChatOpen(true);
        studio.take(name, "Desk.qml",
                    {{"island", QVariant::fromValue(&island)}, {"conversation", QVariant::fromValue(&chat)}},
                    language, [&] { scene.set(island, chat, language == AppLanguage::vi); });
    }
}

} // namespace

int main(int argc, char** argv) {
    // Has to happen before Qt Quick picks its backend. A value that the user has set is left
    // alone.
    if (qEnvironmentVariableIsEmpty("QT_QUICK_BACKEND")) qputenv("QT_QUICK_BACKEND", "rhi");
    QGuiApplication application(argc, argv);
    QCommandLineParser parser;
    parser.setApplicationDescription("Draws every state of every window into PNG files.");
    parser.addHelpOption();
    parser.addPositionalArgument("folder", "Where the pictures go.");
    parser.addPositionalArgument("word", "Only the pictures whose name holds it.", "[word]");
    parser.process(application);
    auto arguments = parser.positionalArguments();
    // showHelp() ends the program with code 2, so front() below always has an argument to return.
    if (arguments.isEmpty()) parser.showHelp(2);
    QDir folder(arguments.front());
    // Creates the folder and any missing parents, since saving an image does not.
    folder.mkpath(".");
    Studio studio(folder, arguments.value(1));
    if (studio.wants("gallery")) studio.take("gallery", "Gallery.qml", {}, AppLanguage::en);

    for (AppLanguage language : {AppLanguage::en, AppLanguage::vi}) {
        for (bool dark : {true, false}) {
            takeSettings(studio, language, dark);
            takeSetup(studio, language, dark);
        }
        // These scenes arrive through a callback, so the word is checked here rather than in a
        // take function.
        HandScenes::takeAll(language,
                            [&](const QString& scene, const char* view, const QVariantMap& properties) {
                                auto name = scene + "-" + rawValue(language);
                                if (studio.wants(name)) studio.take(name, view, properties, language);
                            });
        for (bool dark : {true, false}) takePanels(studio, language, dark);
        // Island and chat vary by housing instead of brightness, and are drawn in the dark that
        // takePanels() leaves behind.
        for (bool hasNotch : {false, true}) {
            takeIsland(studio, language, hasNotch);
            takeChat(studio, language, hasNotch);
        }
    }
}
