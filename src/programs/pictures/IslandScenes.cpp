#include "IslandScenes.h"

#include "safety/OutboundDraft.h"
#include "tools/StepTexts.h"

#include <QGuiApplication>
#include <QMouseEvent>
#include <QTimer>
#include <QWheelEvent>
#include <QWindow>

namespace orvane {

namespace {

ToolCall call(const char* name, JsonObject arguments = {}) { return {name, std::move(arguments)}; }

using L10n::Key;
ToolPointer tool(ToolNature nature) {
    return std::make_shared<const Tool>(Tool{.nature = std::move(nature)});
}
const auto webSearch = tool({.title = Key::stepSearch,
                             .titleDetail = StepTexts::query,
                             .doing = Key::searchingWeb,
                             .citesSources = true});
const auto fileReading =
    tool({.title = Key::stepRead, .titleDetail = StepTexts::file, .doing = Key::readingFiles});
const auto letterWriting = tool({.title = Key::stepWriteEmail, .doing = Key::writingEmail});
const auto shell = tool({.title = Key::stepShell,
                         .asks = Key::uiWillRunCommand,
                         .carriesOutInstructions = true,
                         .runsCommand = true});
const auto typing = tool({.title = Key::stepType, .asks = Key::willType, .types = true});
const auto fileWriting = tool({.title = Key::stepWrite, .titleDetail = StepTexts::file});
const auto deleting = tool({.title = Key::stepConfirmDelete, .hasPreview = true});
const auto sending = tool({.sends = true, .title = Key::stepSend, .hasPreview = true});
const auto music = tool({.playsTrack = true});

// A request that has searched, read and written by now.
void work(IslandModel& island, bool vietnamese) {
    auto happens = [&](AgentEvent::Event event) { island.apply(IslandState::Event{std::move(event)}); };
    auto search =
        call("web_answer",
             {{"query", vietnamese ? "thời tiết ở Huế cuối tuần này" : "weather in Huế this weekend"}});
    happens(AgentEvent::ToolStarted{search, webSearch});
    happens(AgentEvent::ToolFinished{
        search,
        ToolResult::ok("[1] Dự báo — nchmf.gov.vn <https://nchmf.gov.vn/hue>\n"
                       "[2] Weather — accuweather.com <https://accuweather.com/hue>"),
        webSearch});
    auto read = call("read_file", {{"path", "/home/an/Documents/trip.md"}});
    happens(AgentEvent::ToolStarted{read, fileReading});
    happens(AgentEvent::ToolFinished{read, ToolResult::failed(""), fileReading});
    happens(AgentEvent::ToolStarted{call("write_email"), letterWriting});
}

} // namespace

std::vector<IslandScene> islandScenes() {
    return {
        {"listening",
         [](IslandModel& island, bool) {
             island.setListeningLevel(0.04);
             island.apply(IslandState::Listen{});
         }},
        {"working-start", [](IslandModel& island, bool) { island.apply(IslandState::Start{}); }},
        {"working", [](IslandModel& island, bool vietnamese) { work(island, vietnamese); }},
        {"working-offline",
         [](IslandModel& island, bool vietnamese) {
             island.setNetwork(NetworkState::offline);
             work(island, vietnamese);
         }},
        {"working-waits",
         [](IslandModel& island, bool) {
             island.setNetwork(NetworkState::sealed);
             island.apply(
                 IslandState::Event{AgentEvent::AwaitingApproval{call("propose_send"), {}, {}, sending}});
         }},
        {"working-focus",
         [](IslandModel& island, bool vietnamese) {
             work(island, vietnamese);
             island.setPendingFocusRequest(IslandModel::FocusRequest{{}, "LibreOffice Writer", ""});
         }},
        {"approval-command",
         [](IslandModel& island, bool) {
             island.apply(IslandState::Event{AgentEvent::AwaitingApproval{
                 call("run_shell",
                      {{"command", "find ~/Downloads -name '*.zip' -mtime +30 -print0 | xargs -0 du -ch | "
                                   "tail -1\ndf -h /home\nls -la ~/Downloads | head -20\necho done"}}),
                 {},
                 {},
                 shell}});
         }},
        {"approval-type",
         [](IslandModel& island, bool vietnamese) {
             island.setHandTracked(true);
             island.apply(IslandState::Event{AgentEvent::AwaitingApproval{
                 call("type_text", {{"text", vietnamese ? "Chào chị Hạnh, em gửi chị bản báo cáo đã sửa."
                                                        : "Hello Hạnh, here is the corrected report."}}),
                 {},
                 {},
                 typing}});
         }},
        {"approval-other",
         [](IslandModel& island, bool) {
             island.apply(IslandState::Event{AgentEvent::AwaitingApproval{
                 call("write_file", {{"path", "~/Documents/notes.md"},
                                     {"content", "# Notes\n\n- Buy tickets\n- Call the hotel"}}),
                 {},
                 {},
                 fileWriting}});
         }},
        {"approval-preview",
         [](IslandModel& island, bool) {
             island.apply(IslandState::Event{AgentEvent::AwaitingApproval{
                 call("confirm_click", {{"summary", "Delete 12 photos"}}), {}, {}, deleting}});
         }},
        {"result",
         [](IslandModel& island, bool vietnamese) {
             work(island, vietnamese);
             island.apply(IslandState::Event{AgentEvent::Answer{
                 vietnamese ? "Cuối tuần này ở **Huế** có mưa rào nhẹ vào chiều thứ Bảy, Chủ "
                              "nhật trời quang, nhiệt độ từ **24 đến 31 °C**. Nếu đi Lăng Tự "
                              "Đức, bạn nên đi buổi sáng và mang theo một chiếc ô nhỏ."
                            : "This weekend **Huế** has light showers on Saturday afternoon; "
                              "Sunday is clear, between **24 and 31 °C**. For the tomb of Tự "
                              "Đức go in the morning, and take a small umbrella."}});
         }},
        {"result-long",
         [](IslandModel& island, bool vietnamese) {
             work(island, vietnamese);
             island.setSpeaking(true);
             auto search = call("web_answer", {{"query", "x"}});
             island.apply(IslandState::Event{AgentEvent::ToolStarted{search, webSearch}});
             island.apply(IslandState::Event{AgentEvent::ToolFinished{
                 search,
                 ToolResult::ok("[1] A — vnexpress.net <https://vnexpress.net/a>\n[2] B — tuoitre.vn "
                                "<https://tuoitre.vn>\n[3] C — en.wikipedia.org "
                                "<https://en.wikipedia.org/wiki/C>\n[4] D — "
                                "very-long-name.example-of-a-domain.org <https://d.org>"),
                 webSearch}});
             island.apply(IslandState::Event{AgentEvent::Answer{
                 QString(vietnamese
                             ? "Có nhiều việc phải làm trước chuyến đi, và tất cả đều đã được ghi lại. "
                             : "There is much to do before the trip, and all of it is written down. ")
                     .repeated(8)}});
         }},
        {"result-short",
         [](IslandModel& island, bool vietnamese) {
             island.apply(
                 IslandState::Event{AgentEvent::Answer{vietnamese ? "Bây giờ là 9 giờ 41." : "It is 9:41."}});
         }},
        {"result-list",
         [](IslandModel& island, bool vietnamese) {
             island.apply(IslandState::Event{AgentEvent::Answer{
                 vietnamese ? "Ế ẩm thì giảm giá, ĐỂ DÀNH:\n\n- Sữa\n- Bánh **mì**\n- Trứng\n- Rau"
                            : "From the market:\n\n- Milk\n- **Bread**\n- Eggs\n- Greens"}});
         }},
        {"question",
         [](IslandModel& island, bool vietnamese) {
             island.apply(IslandState::Event{AgentEvent::Answer{
                 vietnamese
                     ? "Bạn có hai người tên *Hạnh* trong danh bạ. Gửi cho **Nguyễn Hồng Hạnh** phải không?"
                     : "You know two people called *Hạnh*. Shall I write to **Nguyễn Hồng Hạnh**?"}});
         }},
        {"error",
         [](IslandModel& island, bool) {
             island.onExplain = [](AppLanguage) { return std::nullopt; };
             island.apply(IslandState::Start{});
             island.apply(IslandState::Event{AgentEvent::Failed{"the request timed out"}});
         }},
        {"error-why",
         [](IslandModel& island, bool vietnamese) {
             island.onExplain = [vietnamese](AppLanguage language) {
                 RequestTrace::Record record{.phases = {{"understand", 3}, {"work", 38}}, .seconds = 41};
                 record.models.resize(6);
                 record.tools = {{.title = vietnamese ? "Ghi trip.md" : "Write trip.md"}};
                 return record.summary(language);
             };
             island.apply(IslandState::Start{});
             island.apply(IslandState::Event{AgentEvent::Failed{"no space left on device"}});
             island.explain();
         }},
        {"peek", [](IslandModel& island, bool) { island.setPeeking(true); }},
        {"track-banner",
         [](IslandModel& island, bool) {
             island.apply(IslandState::Event{AgentEvent::ToolFinished{
                 call("play_music"), ToolResult::ok("Now playing: Diễm xưa — Khánh Ly"), music}});
         }},
        {"track",
         [](IslandModel& island, bool) {
             island.apply(IslandState::Event{AgentEvent::ToolFinished{
                 call("play_music"), ToolResult::ok("Now playing: Diễm xưa — Khánh Ly"), music}});
         },
         6s},
        {"download",
         [](IslandModel& island, bool vietnamese) {
             auto detail = vietnamese ? "1,0 / 4,0 GB · 2,0 MB/s" : "1.0 / 4.0 GB · 2.0 MB/s";
             island.setModelDownload(IslandModel::ModelDownloadProgress{0.25, detail, false});
         }},
        {"loading",
         [](IslandModel& island, bool) {
             island.setModelDownload(IslandModel::ModelDownloadProgress{1, "", true});
         }},
        {"feedback",
         [](IslandModel& island, bool vietnamese) {
             island.apply(IslandState::Event{AgentEvent::Answer{vietnamese ? "Xong." : "Done."}});
             island.copy("");
         }},
        {"notice-keychain",
         [](IslandModel& island, bool) { island.apply(IslandState::Raise{IslandState::Notice::keychain}); }},
        {"notice-microphone",
         [](IslandModel& island, bool) {
             island.apply(IslandState::Raise{IslandState::Notice::microphone});
         }},
        {"notice-camera",
         [](IslandModel& island, bool) { island.apply(IslandState::Raise{IslandState::Notice::camera}); }},
        {"notice-screen",
         [](IslandModel& island, bool) {
             island.apply(IslandState::Raise{IslandState::Notice::screenRecording});
         }},
        {"notice-accessibility",
         [](IslandModel& island, bool) {
             island.apply(IslandState::Raise{IslandState::Notice::accessibility});
         }},
        {"notice-input",
         [](IslandModel& island, bool) {
             island.apply(IslandState::Raise{IslandState::Notice::inputMonitoring});
         }},
        {"notice-model",
         [](IslandModel& island, bool) {
             island.setModelSize(6.8);
             island.apply(IslandState::Raise{IslandState::Notice::languageModel});
         }},
        {"notice-speech",
         [](IslandModel& island, bool) {
             island.offerSpeechModels(0.6);
             island.apply(IslandState::Raise{IslandState::Notice::languageModel});
         }},
        {"notice-pictures",
         [](IslandModel& island, bool) {
             island.apply(IslandState::Raise{IslandState::Notice::pictureModel});
         }},
        {"notice-tabs", [](IslandModel& island,
                           bool) { island.apply(IslandState::Raise{IslandState::Notice::browserTabs}); }},
    };
}

namespace {

// Acts with the mouse in the middle of the conversation, once the scene is shown.
void later(std::function<void(QWindow&, QPointF middle)> act) {
    QTimer::singleShot(700, qGuiApp, [act = std::move(act)] {
        QWindow& window = *QGuiApplication::topLevelWindows().first();
        act(window, QPointF(window.width() / 2.0, 140));
    });
}

ChatMessage said(QString text) {
    return {.role = ChatMessage::MessageRole::user, .content = std::move(text)};
}
ChatMessage answered(QString text) {
    return {.role = ChatMessage::MessageRole::assistant, .content = std::move(text)};
}

std::vector<ChatMessage> conversation(bool vietnamese) {
    if (vietnamese)
        return {
            said("Thời tiết ở Huế cuối tuần này thế nào?"),
            answered("Thứ Bảy có **mưa rào nhẹ** vào buổi chiều, Chủ nhật trời quang, 24–31 °C. Xem thêm ở "
                     "[nchmf.gov.vn](https://nchmf.gov.vn)."),
            said("Viết thư cho chị Hạnh, báo rằng thứ Bảy mình sẽ đến muộn khoảng một tiếng vì trời mưa, và "
                 "hỏi chị có cần mua thêm gì không.")};
    return {said("What will the weather be like in Huế this weekend?"),
            answered("Saturday has **light showers** in the afternoon, Sunday is clear, 24–31 °C. More at "
                     "[nchmf.gov.vn](https://nchmf.gov.vn)."),
            said("Write to Hạnh that I will be about an hour late on Saturday because of the rain, and ask "
                 "whether she needs anything from the market.")};
}

} // namespace

std::vector<ChatScene> chatScenes() {
    return {
        {"empty", [](IslandModel&, ChatModel&, bool) {}},
        {"typed",
         [](IslandModel&, ChatModel& chat, bool vietnamese) {
             chat.setInput(vietnamese ? "Tìm trên web về " : "Search the web for ");
         }},
        {"typed-long",
         [](IslandModel&, ChatModel& chat, bool vietnamese) {
             chat.setMessages(conversation(vietnamese));
             chat.setInput(QString(vietnamese ? "Nhắc tôi gọi cho mẹ lúc tám giờ tối. "
                                              : "Remind me to call my mother at eight. ")
                               .repeated(6));
         }},
        {"short",
         [](IslandModel&, ChatModel& chat, bool vietnamese) {
             auto messages = conversation(vietnamese);
             messages.pop_back();
             chat.setMessages(messages);
         }},
        {"working",
         [](IslandModel& island, ChatModel& chat, bool vietnamese) {
             chat.setMessages(conversation(vietnamese));
             chat.setThinking(true);
             work(island, vietnamese);
         }},
        {"approval-command",
         [](IslandModel& island, ChatModel& chat, bool vietnamese) {
             island.setHandTracked(true);
             chat.setMessages(
                 {said(vietnamese ? "Thư mục tải về nặng bao nhiêu?" : "How large is my downloads folder?")});
             chat.setThinking(true);
             chat.setPendingApproval(AgentEvent::AwaitingApproval{
                 call("run_shell", {{"command", "du -sh ~/Downloads && ls -lS ~/Downloads | head"}}),
                 {},
                 {},
                 shell});
         }},
        {"approval-preview",
         [](IslandModel&, ChatModel& chat, bool vietnamese) {
             chat.setMessages(conversation(vietnamese));
             OutboundDraft draft{
                 .recipients = {"Hạnh Nguyễn"},
                 .body = vietnamese
                             ? "Thứ Bảy em đến muộn khoảng một tiếng vì trời mưa. Chị cần mua gì không?"
                             : "I will be an hour late on Saturday. Do you need anything?",
                 .app = "Telegram"};
             auto summary = draft.summary(vietnamese ? AppLanguage::vi : AppLanguage::en);
             chat.setPendingApproval(
                 AgentEvent::AwaitingApproval{call("propose_send", {{"summary", summary}}), {}, {}, sending});
         }},
        {"answered",
         [](IslandModel& island, ChatModel& chat, bool vietnamese) {
             auto messages = conversation(vietnamese);
             chat.setMessages(messages);
             chat.setThinking(true);
             work(island, vietnamese);
             messages.push_back(answered(
                 vietnamese ? "Mình đã soạn xong thư và đang mở nó để bạn xem:\n\n- Đến muộn **một tiếng**, "
                              "khoảng 10 giờ\n- Hỏi chị cần mua gì ở chợ\n\nBạn xem lại rồi bấm gửi nhé."
                            : "The letter is written and open for you:\n\n- You come **an hour** late, about "
                              "ten\n- You "
                              "ask what she needs from the market\n\nRead it once more, then press send."));
             messages.back().isDraft = true;
             chat.setMessages(messages);
             chat.setThinking(false);
             island.apply(IslandState::Event{AgentEvent::Answer{.text = "", .showsSteps = true}});
         }},
        {"markup",
         [](IslandModel&, ChatModel& chat, bool vietnamese) {
             auto words =
                 vietnamese
                     ? "Có hai cách:\n\n1. Dùng `du`, **nhanh nhất** và luôn có sẵn trên mọi máy tính "
                       "của bạn\n   - với `-h` thì *dễ đọc*\n2. Dùng ~~chuột~~ đoạn mã này:\n\n"
                     : "There are two ways:\n\n1. Use `du`, the **quickest** one, which every computer "
                       "of yours has\n   - with `-h` it is *easy to read*\n2. Use ~~the mouse~~ this:\n\n";
             auto code = "```python\nfrom pathlib import Path\n\nfor file in Path.home().iterdir():\n    "
                         "print(file.name, file.stat().st_size)\n```\n";
             chat.setMessages({answered(words + QString(code))});
         }},
        {"history",
         [](IslandModel&, ChatModel& chat, bool vietnamese) {
             QDateTime now = QDateTime::currentDateTimeUtc();
             std::vector<ThreadStore::Thread> threads;
             auto add = [&](const char* english, const char* native, qint64 hoursAgo) {
                 ThreadStore::Thread thread;
                 thread.id = QString::number(threads.size());
                 thread.title = vietnamese ? native : english;
                 thread.updatedAt = now.addSecs(-hoursAgo * 3600);
                 threads.push_back(thread);
             };
             add("Weather in Huế", "Thời tiết ở Huế", 0);
             add("Letter to Hạnh about Saturday and everything that is still missing for the party",
                 "Thư gửi chị Hạnh về thứ Bảy và mọi thứ còn thiếu cho bữa tiệc", 1);
             add("", "", 30);
             add("Summary of the contract", "Tóm tắt hợp đồng", 24 * 20);
             add("Birthday ideas", "Ý tưởng sinh nhật", 24 * 500);
             chat.setThreads(threads, "0");
             chat.toggleHistory();
         }},
        {"history-confirm",
         [](IslandModel&, ChatModel& chat, bool) {
             ThreadStore::Thread thread;
             thread.id = "1";
             thread.updatedAt = QDateTime::currentDateTimeUtc();
             chat.setThreads({thread}, {});
             chat.toggleHistory();
             chat.clearAllThreads();
         }},
        {"history-empty", [](IslandModel&, ChatModel& chat, bool) { chat.toggleHistory(); }},
        {"scrolled",
         [](IslandModel&, ChatModel& chat, bool vietnamese) {
             auto messages = conversation(vietnamese);
             for (auto& message : conversation(vietnamese)) messages.push_back(message);
             chat.setMessages(messages);
             later([](QWindow& window, QPointF middle) {
                 QWheelEvent turn(middle, window.mapToGlobal(middle), {}, {0, 240}, {}, {}, Qt::NoScrollPhase,
                                  false);
                 QCoreApplication::sendEvent(&window, &turn);
             });
         }},
        {"pointed-at",
         [](IslandModel&, ChatModel& chat, bool vietnamese) {
             auto messages = conversation(vietnamese);
             messages.pop_back();
             chat.setMessages(messages);
             later([](QWindow& window, QPointF middle) {
                 QMouseEvent move(QEvent::MouseMove, middle, window.mapToGlobal(middle), Qt::NoButton,
                                  Qt::NoButton, Qt::NoModifier);
                 QCoreApplication::sendEvent(&window, &move);
             });
         }},
        {"muted-sealed",
         [](IslandModel& island, ChatModel& chat, bool) {
             island.setNetwork(NetworkState::sealed);
             chat.onSetMuted = [](bool) {};
             chat.onStartListening = [] {};
             chat.setMuted(true);
             chat.setListening(true, false);
         }},
    };
}

} // namespace orvane
