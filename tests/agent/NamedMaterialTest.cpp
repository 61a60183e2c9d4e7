/*
 * Turns what an understanding names (files, links, a pasted text) into material, and checks the
 * briefing that is made from it. The fixture joins simulated processes, web and model, and its
 * gather() runs one fresh NamedMaterial over a copy of the understanding. File contents come from
 * the scripted reader and not from the disk, where a file needs just the right name. For a letter,
 * a model is then asked for facts and for the one thing missing. The last test needs no fixture,
 * as briefing() is static and works on material filled in by hand.
 */
#include "agent/NamedMaterial.h"

#include "base/Files.h"
#include "desktop/SimulatedDesktop.h"
#include "inference/ScriptedProvider.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"
#include "web/SmallSite.h"

#include <gmock/gmock.h>

namespace orvane {

using testing::ElementsAre;

class NamedMaterialTest : public testing::Test {
protected:
    void SetUp() override {
        // The first line of the reader's output becomes the material's kind and the rest its text,
        // so this gives "PDF, 1 page" and "Five years in Huế." for whichever file is read. A test
        // that wants another text changes scripts[0].
        desktop.processes.scripts.push_back(
            {.program = "orvane-reader",
             .ended = {.status = 0, .output = "PDF, 1 page\nFive years in Huế."}});
    }
    // The understanding is taken by value and filled in place, so a test has to look at what is
    // returned. The progress list is not cleared between calls within one test.
    Understanding gather(Understanding understanding, std::vector<QString> said) {
        NamedMaterial material({.documents = documents,
                                .web = web,
                                .gate = gate,
                                .provider = provider,
                                .clock = desktop.clock,
                                .onProgress = [this](const QString& reading) { progress.push_back(reading); },
                                .earlier = "User: did Anna write?"});
        await(material.gather(understanding, said, scope));
        return understanding;
    }
    QString add(const QString& name) {
        Files::write(folders.documents + "/" + name, "x");
        return folders.documents + "/" + name;
    }

    // Members are built in this order, and later ones use earlier ones: folders needs home, paths
    // needs folders, documents needs desktop, paths and folders, and web needs clock. Moving one
    // up would hand on something not yet built.
    TemporaryFolder home;
    SimulatedDesktop desktop;
    PersonFolders folders = PersonFolders::below(home.path());
    PathPolicy paths{{.readable = {folders.documents}}, home.path()};
    Documents documents{{.computer = desktop.ports(),
                         .processes = desktop.processes,
                         .sandbox = desktop.processes,
                         .clock = desktop.clock,
                         .paths = paths,
                         .folders = folders}};
    SystemClock clock;
    Web web{clock, SmallSite::internet()};
    NetworkGate gate = NetworkGate::open();
    ScriptedProvider provider{desktop.clock};
    RequestScope scope = RequestScope::background(desktop.clock);
    std::vector<QString> progress;
};

TEST_F(NamedMaterialTest, ReadsTheFilesThatARequestNames) {
    auto cv = add("My CV.pdf");
    // No file fits "the lost letter", so it adds neither material nor progress, and the file that
    // was found is still read.
    auto read = gather({.files = {{.name = "CV", .attach = true}, {.name = "the lost letter"}}},
                       {"what does my CV say"});
    EXPECT_THAT(read.material, ElementsAre(Understanding::Material{"My CV.pdf", "PDF, 1 page",
                                                                   "Five years in Huế.", false, cv}));
    EXPECT_THAT(progress, ElementsAre("My CV.pdf"));

    // Which of two is meant only the person knows.
    add("Old CV.pdf");
    // Two files now fit "CV" and nobody is there to be asked, so neither is read.
    EXPECT_TRUE(gather({.files = {{.name = "CV"}}}, {"my CV"}).material.empty());
    // The answer is given from within the question itself, so gather() ends without a second task
    // that chooses.
    documents.choice.present = [&](const FileChoice::Question& question) {
        documents.choice.choose(question.id, question.candidates[0]);
    };
    EXPECT_EQ(gather({.files = {{.name = "CV"}}}, {"my CV"}).material.size(), 1u);
}

TEST_F(NamedMaterialTest, FindsFilesThatTheModelOverlooked) {
    add("Annual Sales Plan.docx");
    // The model named no file here. The name is found in the person's own words, without its
    // ending .docx, and is added to the files of the understanding.
    auto read = gather({}, {"what does the annual sales plan report say"});
    EXPECT_EQ(read.material.size(), 1u);
    EXPECT_EQ(read.files.at(0).name, "Annual Sales Plan");
    // The same words find nothing once the needs are known and hold only system.
    EXPECT_TRUE(gather({.needs = std::set{Need::system}}, {"what does the annual sales plan report say"})
                    .material.empty());
}

TEST_F(NamedMaterialTest, ReadsThePagesThatThePersonGave) {
    SmallSite site;
    // The menu in nav is dropped, which leaves exactly the 100 letters of the paragraph. The five
    // characters of "Soon." on the other page are too few to count as material, so two links give
    // one entry.
    site.pages["/job"] = {.body = "<nav>Home</nav><p>" + QByteArray(100, 'x') + "</p>"};
    site.pages["/empty"] = {.body = "<p>Soon.</p>"};
    Understanding asked{.links = {site.url("jobs.example", "/job"), site.url("jobs.example", "/empty")}};
    auto read = gather(asked, {"is this job for me?"}).material;
    ASSERT_EQ(read.size(), 1u);
    EXPECT_EQ(read[0].text, QString(100, 'x'));
    EXPECT_EQ(progress.front(), "jobs.example");
    // Each gather() builds its material anew, so the closed gate holds from the next call on and
    // the same links give nothing.
    gate = NetworkGate::closed();
    EXPECT_TRUE(gather(asked, {"is this job for me?"}).material.empty());
}

TEST_F(NamedMaterialTest, KeepsAPastedTextAndCutsLongOnes) {
    // The pasted text is a message of its own after the request. At 299 characters it is not taken
    // as material, at 300 it is.
    auto pasted = [&](int length) {
        return gather({.pasted = true}, {"summarise:", QString(length, 'x')}).material;
    };
    EXPECT_TRUE(pasted(299).empty());
    EXPECT_EQ(pasted(300).at(0).name, "the text they pasted");

    // The line "text" is the kind and does not count towards the length, so 12,001 characters
    // remain, one more than is kept.
    desktop.processes.scripts[0].ended.output = "text\n" + QByteArray(12'001, 'a');
    add("long.txt");
    auto text = gather({.files = {{.name = "long"}}}, {"long"}).material.at(0).text;
    EXPECT_TRUE(
        text.startsWith(QString(12'000, 'a') + "\n[… cut here: only the first 12000 of 12001 characters"));
}

TEST_F(NamedMaterialTest, AsksOnceForWhatALetterCannotDoWithout) {
    add("My CV.pdf");
    // The blank second fact is there to be dropped, which leaves one.
    provider.add({.text = R"({"facts": ["Five years in Huế", " "], "missing": "Which company is it for?"})"});
    auto read = gather({.task = "Write an application",
                        .writesForPerson = true,
                        .language = "en",
                        .files = {{.name = "CV", .attach = true}}},
                       {"write an application and attach my CV"});
    EXPECT_THAT(read.facts, ElementsAre("Five years in Huế"));
    EXPECT_EQ(read.missing, "Which company is it for?");
    EXPECT_TRUE(read.material.at(0).aboutSender) << "what goes with a letter is about its writer";
    // The empty entry comes after the file's name only when a letter is written; the first test,
    // which reads the same file, has none.
    EXPECT_THAT(progress, ElementsAre("My CV.pdf", ""));
    // The first message holds the instructions with task and language, the second the earlier
    // talk, the person's words and the material, in that order.
    auto asked = provider.requests().at(0).messages;
    EXPECT_TRUE(asked[0].content.contains("for the person: Write an application Below are their words"));
    EXPECT_TRUE(asked[0].content.contains("in the language with code en, for what"));
    EXPECT_EQ(provider.requests().at(0).slot(), GenerateRequest::PrefixSlot::none)
        << "the disk keeps system texts, and this one tells of the person";
    EXPECT_TRUE(asked[1].content.contains("User: did Anna write?\n\nTheir words:\nwrite an application"))
        << "so that nobody is asked who \"she\" is";
    EXPECT_TRUE(
        asked[1].content.endsWith("[Their own document \"My CV.pdf\" — PDF, 1 page]\nFive years in Huế."));

    // Words that the person gave are sent as they are.
    EXPECT_FALSE(gather({.writesForPerson = true}, {"tell Lan “I am late”"}).writesForPerson);
    // A quote that is named as the subject leaves the letter itself unwritten, so there is still
    // something to write.
    EXPECT_TRUE(gather({.writesForPerson = true}, {"write to Lan, subject “Leave”"}).writesForPerson);
    // The word "subject" is missing here, but the quote equals exactSubject and so is not taken
    // for the text of the letter.
    EXPECT_TRUE(
        gather({.writesForPerson = true, .exactSubject = "Leave"}, {"write to Lan and call it “Leave”"})
            .writesForPerson);
}

TEST(NamedMaterialBriefing, SaysWhatIsNotThereAndHowToReadIt) {
    Understanding read;
    EXPECT_EQ(NamedMaterial::briefing(read, {}, ""), "");
    read.material = {{.name = "a.pdf",
                      .kind = "PDF",
                      .text = "Heating costs 1,200 euro.",
                      .path = "/home/lan/Bills/a.pdf"}};
    EXPECT_TRUE(NamedMaterial::briefing(read, {}, "").contains("do not read them again."));
    EXPECT_TRUE(NamedMaterial::briefing(read, {}, "").contains("/home/lan/Bills/a.pdf"));

    // Two share the room, and what is asked for stays.
    QString rows;
    // A thousand rows of 19 characters make 19,000, too much for the room below.
    for (int i = 1000; i < 2000; ++i) rows += "Order " + QString::number(i) + " is paid\n";
    read.material.push_back({.name = "orders.txt", .kind = "text", .text = rows});
    ReadingRoom room(3000, std::make_shared<TextMeasure>());
    auto text = NamedMaterial::briefing(read, room, "Is order 1555 paid?");
    EXPECT_LT(room.measure()->tokens(text), 3000);
    // Order 1555 is the 556th row, far from both ends, so it stays because the question names it.
    // The line breaks around it show that the row is whole.
    EXPECT_TRUE(text.contains("\nOrder 1555 is paid\n"));
    EXPECT_TRUE(text.contains("read_file reads the rest"));
}

} // namespace orvane
