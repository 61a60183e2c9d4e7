/*
 * Lists the pictures of the windows in which the person decides, as names paired with functions
 * that make the models. No model exists until a scene's function is called; it then builds a fresh
 * one, brings it into its state and hands over ownership. The send scenes go through preview(),
 * which turns a Draft into an approval event, while the choosers and the alarm set up their models
 * directly. The functions move the caller's clock forward and leave it there, so a scene needs a
 * clock of its own. Texts are picked inside the functions, so one list serves both languages.
 */
#include "PanelScenes.h"

#include "ui/alarm/AlarmModel.h"
#include "ui/choosers/FileChooserModel.h"
#include "ui/choosers/PersonChooserModel.h"
#include "ui/send/SendPreviewModel.h"

#include <QPainter>

namespace orvane {

namespace {

bool isVietnamese(AppLanguage language) { return language == AppLanguage::vi; }

// The call of a send tool, and the state in which its preview is drawn.
struct Draft {
    // Becomes the input of the approval event. The keys are plain strings that the preview reads,
    // and flags such as first_time are given as "1".
    JsonObject arguments;
    // How far the clock moves between show() and then. A scene that must look freshly opened sets
    // less than the default, as send-letter-unread does with 700ms.
    Duration after = 2s;
    bool camera = true;
    // Turned round into ToolNature::sends, so true means a tool that has a preview but sends
    // nothing.
    bool isAction = false;
    // Optional last step, run when the clock has already moved by after. It gets the clock too, so
    // it can let more time pass following a change to the model.
    std::function<void(SendPreviewModel&, ManualClock&)> then{};
};

// Wraps a Draft maker into a scene. make is moved into the closure and runs at each call, because
// the language is known only then. The name is kept as a bare pointer, so it has to be a string
// literal or live as long as the scene.
PanelScene preview(const char* name, std::function<Draft(bool vietnamese)> make) {
    auto model = [make = std::move(make)](ManualClock& clock, AppLanguage language) {
        auto draft = make(isVietnamese(language));
        ToolNature nature{.sends = !draft.isAction, .hasPreview = true};
        // The event carries the draft's arguments, a new id and a Tool made just for its nature,
        // so no registered tool is needed to draw a preview.
        AgentEvent::AwaitingApproval waiting{{"", draft.arguments},
                                             QUuid::createUuid(),
                                             1500ms,
                                             std::make_shared<const Tool>(Tool{.nature = nature})};
        auto model = std::make_unique<SendPreviewModel>(clock);
        // value() takes for granted that these arguments make a preview, so a new Draft must hold
        // what SendPreviewModel::preview() asks for.
        model->show(SendPreviewModel::preview(waiting).value(),
                    {.language = language, .cameraUsable = draft.camera});
        // Time passes only after show(), so that it counts for an open preview. Advancing first
        // would merely change the moment at which it opens.
        clock.advance(draft.after);
        if (draft.then) draft.then(*model, clock);
        return model;
    };
    return {name, "send/SendPreviewView", "model", model};
}

// The base letter. It is returned by value, so a scene can overwrite single keys with set() and
// leave the others as they are.
JsonObject letter(bool vietnamese) {
    return {{"kind", "email"},
            {"recipients", "hanh.nguyen@example.com"},
            {"subject", vietnamese ? "Thứ Bảy em đến muộn" : "Late on Saturday"},
            {"body", vietnamese
                         ? "Chào chị Hạnh,\n\nThứ Bảy em sẽ đến muộn khoảng một tiếng vì trời mưa. Chị "
                           "có cần em mua thêm gì ở chợ không?\n\nEm An"
                         : "Hello Hạnh,\n\nI will be about an hour late on Saturday because of the "
                           "rain. Do you need anything from the market?\n\nAn"},
            {"app", "Thunderbird"},
            {"window", vietnamese ? "Soạn thư: Thứ Bảy em đến muộn" : "Write: Late on Saturday"}};
}

// The same letter with a body of fourteen paragraphs, one for each day, and with attachments, to
// show how the preview copes with more text than fits at a glance.
JsonObject longLetter(bool vietnamese) {
    auto arguments = letter(vietnamese);
    QString body;
    for (int day = 1; day <= 14; ++day) {
        body += vietnamese
                    ? QString("Ngày %1: buổi sáng đi bộ dọc sông Hương, buổi chiều thăm một ngôi chùa, buổi "
                              "tối ăn cùng gia đình chị Hạnh.\n\n")
                          .arg(day)
                    : QString("Day %1: a walk along the river in the morning, a temple in the afternoon, and "
                              "dinner with Hạnh’s family in the evening.\n\n")
                          .arg(day);
    }
    arguments.set("body", body);
    // One name per line in a single string. plan.pdf stands twice on purpose in the list, so the
    // picture covers two attachments of the same name.
    arguments.set("attachments", "plan.pdf\nplan.pdf\nHuế.jpg\nprices.xlsx");
    return arguments;
}

// Gives person.1 to person.40 as one string parted by commas, the form in which a call names
// several recipients.
QString fortyPeople() {
    QStringList people;
    for (int i = 1; i <= 40; ++i) people += QString("person.%1@company.example").arg(i);
    return people.join(", ");
}

// Paints a plain window, a title bar above lines of text, so that the picture holds no real screen
// contents and comes out the same on each run.
QImage screenPicture() {
    QImage picture(900, 300, QImage::Format_RGB32);
    picture.fill("#f7f7f5");
    QPainter painter(&picture);
    painter.fillRect(0, 0, 900, 44, QColor("#dcdcd8"));
    for (int line = 0; line < 9; ++line)
        painter.fillRect(30, 70 + line * 24, 820 - line * 97 % 400, 10, QColor("#b9b9b4"));
    return picture;
}

// Paints a sheet with a heading and grey lines, used as the picture of a file in the chooser.
QImage page() {
    QImage page(336, 436, QImage::Format_RGB32);
    page.fill(Qt::white);
    QPainter painter(&page);
    painter.fillRect(36, 44, 180, 18, QColor("#3a3a3a"));
    for (int line = 0; line < 22; ++line)
        painter.fillRect(36, 90 + line * 14, 264 - line * 61 % 120, 5, QColor("#b0b0b0"));
    return page;
}

} // namespace

std::vector<PanelScene> panelScenes() {
    std::vector<PanelScene> scenes;
    scenes.push_back(preview("send-letter-unread", [](bool vietnamese) {
        return Draft{.arguments = letter(vietnamese), .after = 700ms};
    }));
    scenes.push_back(preview("send-letter", [](bool vietnamese) {
        return Draft{.arguments = letter(vietnamese),
                     .then = [](auto& model, auto&) { model.setPicture(screenPicture()); }};
    }));
    // The clock moves again after startHolding(), so the picture catches a hold that is 600ms old,
    // 2.6 seconds after the preview opened. Without that step the hold would have only just begun.
    scenes.push_back(preview("send-letter-held", [](bool vietnamese) {
        return Draft{.arguments = letter(vietnamese), .then = [](auto& model, auto& clock) {
                         model.setKnowsFinger(true);
                         model.noteRead();
                         model.startHolding();
                         clock.advance(600ms);
                     }};
    }));
    scenes.push_back(preview("send-letter-long", [](bool vietnamese) {
        return Draft{.arguments = longLetter(vietnamese),
                     .then = [](auto& model, auto&) { model.setPicture(screenPicture()); }};
    }));
    // Many recipients, a long wait and no usable camera in one picture.
    scenes.push_back(preview("send-letter-to-40", [](bool vietnamese) {
        auto arguments = letter(vietnamese);
        arguments.set("recipients", fortyPeople());
        return Draft{.arguments = arguments, .after = 95s, .camera = false};
    }));
    // Piles the long letter, forty recipients, the flags and an earlier sending time onto one
    // preview, the fullest case for the layout. The camera stays usable here but is reported as
    // dark.
    scenes.push_back(preview("send-everything", [](bool vietnamese) {
        auto arguments = longLetter(vietnamese);
        arguments.set("recipients", fortyPeople());
        for (auto flag : {"first_time", "airgap_sealed"}) arguments.set(flag, "1");
        arguments.set("already_sent", "09:12");
        return Draft{.arguments = arguments, .after = 115s, .then = [](auto& model, auto&) {
                         model.setCameraDark(true);
                         model.setPicture(screenPicture());
                     }};
    }));
    scenes.push_back(preview("send-message", [](bool vietnamese) {
        return Draft{
            .arguments = {{"kind", "message"},
                          {"recipients", "Hạnh Nguyễn"},
                          {"body", vietnamese ? "Em đến muộn 10 phút nhé 🙏" : "I am 10 minutes late 🙏"},
                          {"app", "Telegram"},
                          {"window", "Hạnh Nguyễn"},
                          {"first_time", "1"}},
            .camera = false};
    }));
    // The shortest message: a bare number, no app and no window. Nothing in it needs translating,
    // so the language is ignored.
    scenes.push_back(preview("send-message-unread", [](bool) {
        return Draft{.arguments = {{"kind", "message"}, {"recipients", "+84 90 555 0100"}, {"body", "OK"}},
                     .after = 600ms,
                     .camera = false};
    }));
    // Two pictures of one call that differ only in whether the camera is usable. camera is
    // captured by value because the function runs long after this loop has ended.
    for (bool camera : {true, false}) {
        scenes.push_back(preview(camera ? "send-call" : "send-call-click", [camera](bool) {
            return Draft{.arguments = {{"kind", "call"},
                                       {"recipients", "Nguyễn Hồng Hạnh"},
                                       {"app", "Signal"},
                                       {"window", "Signal"}},
                         .camera = camera};
        }));
    }
    // An action has a label and a summary in place of a kind and recipients. The summary is built
    // from the label, so the two agree in either language.
    scenes.push_back(preview("send-action", [](bool vietnamese) {
        QString label = vietnamese ? "Xoá vĩnh viễn" : "Delete permanently";
        return Draft{.arguments = {{"label", label},
                                   {"app", "Files"},
                                   {"window", "Downloads"},
                                   {"summary", label + " — Files — Downloads"}},
                     .isAction = true};
    }));
    scenes.push_back(
        {"choose-person", "choosers/PersonChooserView", "chooser", [](auto& clock, auto language) {
             auto model = std::make_unique<PersonChooserModel>(clock);
             model->show({.id = QUuid::createUuid(),
                          .asked = "Lan",
                          .place = "Telegram",
                          .candidates = PersonChoice::candidates(
                              "Lan", {"Lan Anh Trần", "Nguyễn Thị Ngọc Lan (công ty)", "Lan"}),
                          .expiresAt = clock.now().addSecs(120)},
                         language);
             // The choice was to expire after 120 seconds, so 106 are left in the picture.
             clock.advance(14s);
             model->select(1);
             return model;
         }});
    // picked is captured by value for the same reason as camera above; by reference it would be
    // gone when the scene is drawn.
    for (bool picked : {false, true}) {
        scenes.push_back({picked ? "choose-file-picked" : "choose-file", "choosers/FileChooserView",
                          "chooser", [picked](auto& clock, auto language) {
                              auto model = std::make_unique<FileChooserModel>(clock, "/home/an");
                              // Makes a candidate below the home folder, dated a number of days
                              // before the clock's present. The ages stay the same whatever day
                              // the pictures are drawn.
                              auto file = [&](const char* name, qint64 size, int days) {
                                  return FileFinder::Candidate{QString("/home/an/") + name, size,
                                                               clock.now().addDays(-days)};
                              };
                              model->show(
                                  {.id = QUuid::createUuid(),
                                   .asked = "report",
                                   .candidates = {file("Documents/Report 2026 final.pdf", 182'000, 2),
                                                  file("Documents/Work/Report 2026 notes.docx", 24'500, 9),
                                                  file("Downloads/Report 2026 for the meeting on Thursday "
                                                       "morning with everybody.pdf",
                                                       2'400'000, 40)},
                                   .expiresAt = clock.now().addSecs(120)},
                                  language);
                              // The path has to match the first candidate's letter for letter. The
                              // other two get no picture, so the list shows both kinds.
                              model->addPicture("/home/an/Documents/Report 2026 final.pdf", page());
                              if (picked) model->select(0);
                              return model;
                          }});
    }
    for (bool labelled : {true, false}) {
        scenes.push_back({labelled ? "alarm" : "alarm-plain", "alarm/AlarmView", "alarm",
                          [labelled](auto& clock, auto language) {
                              auto model = std::make_unique<AlarmModel>(clock);
                              QString label = isVietnamese(language) ? "Đón Minh ở sân bay"
                                                                     : "Fetch Minh from the airport";
                              // The alarm is due at the clock's present moment, so it is drawn as
                              // it goes off. alarm-plain differs only in having no label of its
                              // own.
                              model->show({.at = clock.now(), .label = labelled ? label : ""}, language);
                              return model;
                          }});
    }
    return scenes;
}

} // namespace orvane
