/*
 * Checks a book that remembers which person a name meant, and the briefing it makes from that and
 * from matching contacts. The book keeps its entries in a JSON file, so the tests open it again on
 * the same file to see what lasts. Clock, contacts and permissions come from a simulated desktop.
 */
#include "people/PeopleBook.h"

#include "base/Files.h"
#include "desktop/SimulatedDesktop.h"
#include "support/Await.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace orvane {

struct PeopleBookTest : testing::Test {
    // The body runs after all members are built, so the file and the desktop are ready although
    // they are declared further down.
    PeopleBookTest() { open(); }
    void open() { book.emplace(file, desktop.ports(), desktop.clock); }
    QString briefing(std::vector<QString> names) {
        // Drops the heading; a briefing without one gives an empty text.
        return await(book->briefing(std::move(names))).text.section(":\n", 1);
    }
    std::vector<QString> known(const QString& name) {
        std::vector<QString> names;
        for (const auto& alias : book->known({name})) names.push_back(alias.name);
        return names;
    }

    TemporaryFolder folder;
    QString file = folder.path("people.json");
    SimulatedDesktop desktop;
    std::optional<PeopleBook> book;
};

TEST_F(PeopleBookTest, remembersWhomANameMeant) {
    book->learn("anh Minh", "Minh Trần", "Messages");
    desktop.clock.advance(24h);
    book->learn("Lan Phuong", " Nguyễn Lan Phương ", "mail.example.com");
    book->learn("minh", "Minh Lê", "Messages");
    // Case and marks aside this is the same person, so it raises the uses of the entry to 2 and
    // adds none.
    book->learn("Minh", "minh le", "Messages");
    // A name of one letter is not kept, which leaves three entries.
    book->learn("a", "Nobody", "Messages");
    EXPECT_EQ(known("Minh"), (std::vector<QString>{"Minh Lê", "Minh Trần"})) << "the latest first";
    EXPECT_EQ(known("phương lan"), std::vector<QString>{"Nguyễn Lan Phương"});
    EXPECT_EQ(book->aliases().get().size(), 3u);
    EXPECT_EQ(book->aliases().get()[2].uses, 2);

    auto before = book->aliases().get();
    open();
    EXPECT_EQ(book->aliases().get(), before);
    EXPECT_EQ(briefing({"chị Lan Phương", "lan@example.com"}),
              "- \"chị Lan Phương\" is Nguyễn Lan Phương in mail.example.com (a message went there 03/03)");
}

TEST_F(PeopleBookTest, findsTheContactsThatFitTheWholeName) {
    desktop.contacts.cards = {
        {.name = "Minh Lê"},
        {.name = "Trần Văn Minh", .phones = {"0912 345 678"}, .emails = {"minh@example.com"}}};
    // Every word has to fit apart from the form of address, so Minh Lê is left out.
    EXPECT_EQ(briefing({"anh Tran Minh"}),
              "- \"anh Tran Minh\" in their Contacts: Trần Văn Minh — 0912 345 678, minh@example.com");
    EXPECT_EQ(briefing({"Minh"}).count('\n'), 1);
    for (const char* name : {"my Minh Lê", "the Minh Lê"})
        EXPECT_TRUE(briefing({name}).endsWith("in their Contacts: Minh Lê")) << name;
    desktop.permissions.statuses[SystemPermission::contacts] = Permissions::Status::notDetermined;
    EXPECT_EQ(await(book->briefing({"Minh"})).text, "");
    // A briefing does without contacts rather than ask for permission.
    EXPECT_TRUE(desktop.permissions.requested.empty());
}

TEST_F(PeopleBookTest, forgetsAndSaysWhenItCannot) {
    book->learn("Minh", "Minh Lê", "Messages");
    book->learn("Lan", "Lan", "Messages");
    auto good = *Files::read(file);
    book->forget(book->aliases().get()[0]);
    EXPECT_EQ(book->aliases().get().size(), 1u);
    Files::remove(file);
    // A folder with something in it stands where the file belongs, so writing fails; the entries
    // in memory must then stay.
    Files::makeFolder(file + "/in-the-way");
    EXPECT_THROW(book->forgetAll(), Error);
    EXPECT_EQ(book->aliases().get().size(), 1u);
    Files::remove(file);

    // One entry that cannot be read costs that entry alone.
    Files::write(file, good.replace("\"uses\": 1", "\"uses\": \"one\"")
                           .replace("\"uses\": \"one\"\n  }\n]", "\"uses\": 1\n  }\n]"));
    open();
    EXPECT_EQ(book->aliases().get().size(), 1u);
    EXPECT_TRUE(Files::read(file + ".damaged"));
}

} // namespace orvane
