#include "safety/SeenLabel.h"

#include "safety/SendGuard.h"

#include <gtest/gtest.h>

namespace orvane {

// Whoever draws a button chooses how its words are written.
TEST(SeenLabelTest, DisguisedWordsCountAsWhatTheyLookLike) {
    for (auto label : {"Ѕend", "S e n d", "S.e.n.d", "𝗦𝗲𝗻𝗱", "Ｓｅｎｄ", "ⓈⒺⓃⒹ", "\u202EdneS", "S\u200Bend",
                       "Senden", "Envoyer", "发送", "送信"})
        EXPECT_TRUE(SendGuard::click(label, Role::button).isBlocked()) << label;
    for (auto label : {"Ⓓⓔⓛⓔⓣⓔ", "Dеlеtе", "🗑", "🗑️", "Löschen", "Supprimer", "删除", "Удалить"})
        EXPECT_TRUE(SendGuard::deletes(label, Role::button)) << label;
    for (auto label : {"Ρay now", "Jetzt kaufen", "Zahlungspflichtig bestellen", "Acheter", "Купить"})
        EXPECT_TRUE(SendGuard::commits(label, Role::button)) << label;
    for (auto label : {"A B C", "1 2 3", "Папка", "已发送", "Sắp xếp", "Α–Ω", "★", "Abbrechen"}) {
        bool isFree = !SendGuard::click(label, Role::button).isBlocked()
                      && !SendGuard::deletes(label, Role::button) && !SendGuard::commits(label, Role::button);
        EXPECT_TRUE(isFree) << label;
    }
}

} // namespace orvane
