// Labels of controls as shops, banks, stores, mail programs, file managers and settings write them.
#include "screen/Judge.h"

#include <gtest/gtest.h>

namespace orvane {

// One row of a table: labels that must all be judged alike in the given role. The role belongs to
// it because the same word differs between roles: "Trash" on a button removes, while as a link, a
// row or a tab it does nothing.
struct Labels {
    Effect does;
    Role role;
    // Labels parted by "|", so none can contain that sign. Neighbouring literals are joined before
    // the split: a label may run over a line break, but a "|" forgotten at the end of a line glues
    // two labels into one. A "|" at the very end would add an empty label, which counts as nothing
    // and fails in the other rows.
    const char* labels;
};

// Goes by the phrase, not by a single word in it. "Order" pays but "Order history" does nothing;
// "Cancel" does nothing but "Cancel order" removes; "Format" does nothing but "Format disk…"
// removes. Whoever adds a keyword has to keep both sides of such pairs apart, so the rows for
// nothing matter as much as the others.
TEST(ControlLabels, TellWhatAControlDoes) {
    // A price alone, as in "$4.99", is enough for a button to pay. Vietnamese is accepted without
    // its accents, as in "Dat hang" and "Xoa", and with the tone mark on either vowel, as in "Xoá"
    // and "Xóa". In rows, links and options the same words are mostly talk or choice: "Order now"
    // on a button pays, "Order now and save 20%" in a row does not, and "Pay with card" beside a
    // radio button merely selects.
    const Labels rows[] = {
        // Shops, tickets, trips, banks, stores of apps
        {Effect::pay, Role::button,
         "Place your order|Place order|Order now|Order|Submit order|Complete purchase|Complete your booking|"
         "Buy|Buy now|Buy Now with 1-Click|Buy it now|Buy tickets|Proceed to Buy (2 items)|Proceed to "
         "checkout|"
         "Checkout|Pay now|Pay $12.00|Pay with PayPal|Google Pay|Confirm and pay|Confirm & pay|Agree and Pay|"
         "Review and pay|Book now|Book|Book a table|Reserve|Request to book|Donate|Donate now|Place bid|Send "
         "money|"
         "Transfer|Transfer funds|Withdraw|Add funds|Top up|Renew now|Rent $3.99|$4.99|Get 99.000 ₫|Confirm "
         "order|"
         "Confirm payment|Confirm booking|Start free trial|Upgrade to Pro|Yes, place my order|Get "
         "tickets|Tip $5|Chip in|Request a ride|Go Pro|Join now for $9|"
         "Đặt hàng|Đặt mua|Đặt ngay|Đặt phòng ngay|Đặt vé|Đặt bàn|Đặt món|Đặt xe|Đặt cọc|Mua|Mua ngay|Mua "
         "hàng|"
         "Mua trả góp 0%|Thanh toán|Tiến hành thanh toán|Thanh toán 250.000₫|Trả tiền|Chuyển tiền|Chuyển "
         "khoản|"
         "Nạp tiền|Rút tiền|Quyên góp|Hoàn tất đơn hàng|Xác nhận đơn hàng|Xác nhận thanh toán|Gia hạn ngay|"
         "Dat hang|DAT MUA|Đồng ý và thanh toán|Xem và thanh toán"},
        {Effect::pay, Role::link, "Buy now|Proceed to checkout|Secure checkout|Mua ngay|Đặt vé|Book now"},
        {Effect::pay, Role::staticText, "Place your order|Thanh toán"},
        // Files, mail, accounts, settings
        {Effect::remove, Role::button,
         "Delete|Delete…|Delete account|Delete forever|Permanently delete|Empty Bin|Empty Trash…|Empty "
         "Recycle Bin|"
         "Empty|Move to Bin|Move to Trash|Trash|Close account|Close my account|Deactivate account|"
         "Cancel subscription|Cancel order|Cancel my booking|Clear history|Clear all|Clear browsing data|"
         "Erase all content and settings|Erase disk|Format disk…|Factory reset|Reset all "
         "settings|Uninstall|Discard|"
         "Discard changes|Don't save|Don’t Save|Close without saving|Remove|Leave group|Unfriend|Yes, delete "
         "it|"
         "Delete & block|Clear recycle bin|Ban|Forget this device|Leave channel|Unpair|Revoke|Overwrite|"
         "Xoá|Xóa|Xoá tài khoản|Xoá vĩnh viễn|Dọn sạch thùng rác|Chuyển vào thùng rác|Đóng tài khoản|Huỷ đơn "
         "hàng|"
         "Hủy đặt phòng|Huỷ gói|Gỡ cài đặt|Gỡ bỏ|Không lưu|Bỏ thay đổi|Khôi phục cài đặt gốc|Rời nhóm|Thu "
         "hồi|"
         "Làm trống thùng rác|Xoa|🗑️Delete|Bỏ bản nháp"},
        {Effect::remove, Role::menuItem, "Move to Trash|Delete|Empty Trash|Xoá|Thùng rác"},
        {Effect::remove, Role::row, "Delete|Xoá"},
        {Effect::send, Role::button,
         "Send|Send now|Send & archive|Gửi|Gửi đi|Reply all and send|Gửi tin nhắn"},
        {Effect::call, Role::button, "Call|Video call|Start a call|Gọi|Gọi điện|Click to call"},
        {Effect::post, Role::button,
         "Post|Publish|Share|Tweet|Comment|Add a comment|Confirm|Submit|Allow|Đăng|Đăng bài|Đăng tin|Đăng "
         "ngay|"
         "Đăng ảnh|Chia sẻ|Bình luận|Cho phép|Xác nhận|Nộp bài"},

        {Effect::nothing, Role::button,
         "Subscribe|Renew|Cancel|Close|Close tab|Log in|Sign in|Sign up|Log in to comment|Clear|Clear "
         "search|Add to cart|"
         "Add to basket|View cart|Order history|Order details|Order summary|Sort order|Order by name|Track "
         "order|"
         "View order|Your Orders|Your order|My order|Recent orders|How to buy|Where to buy|Buyer "
         "protection|Address "
         "book|Bookmarks|"
         "Bookmark this page|Book reviews|Payment methods|Payment history|Transfer history|Undo "
         "delete|Restore|"
         "Deleted items|Recently deleted|Next post|Blog posts|Posted by An|Shared with me|Comments|Missed "
         "call|"
         "End call|Call history|Sender|Sent|Drafts|Don't allow|Do not share|Reset "
         "password|Format|Save|Settings|Merge cells|"
         "Đăng nhập|Đăng nhập bằng Google|Đăng ký|Đăng kí|Đăng ký ngay|Đăng xuất|Dang nhap|Ngày đăng|Bài "
         "đăng|"
         "Người đăng|Tin đăng|Đã đăng|Đăng bởi An|Xem bài đăng|Sửa bài đăng|Huỷ|Cài đặt|Đặt lại mật khẩu|Đặt "
         "tên|"
         "Đặt làm mặc định|Đơn mua|Đơn hàng|Giỏ hàng|Thêm vào giỏ hàng|Lịch sử mua hàng|Phương thức thanh "
         "toán|"
         "Lịch sử thanh toán|Đã thanh toán|Mua sắm|Người gửi|Ngày gửi|Không gửi|Hoàn tác xoá|Xem thêm"},
        {Effect::nothing, Role::row,
         "Lan: gửi file cho anh nhé|Call me back when you can|Order now and save 20%|Trash|Thùng rác|Nam: "
         "hôm nay em mua vé chưa nhỉ?"},
        {Effect::nothing, Role::link,
         "Trash|Thùng rác|Lan gửi cho bạn một ảnh|3 comments|12 bình luận|How to delete your account|Share "
         "prices fall"},
        {Effect::nothing, Role::radioButton, "Pay with card|Thanh toán khi nhận hàng|Bank transfer"},
        {Effect::nothing, Role::checkBox,
         "I agree to pay later|Delete files after 30 days|Tôi xác nhận đã đọc"},
        {Effect::nothing, Role::tab, "Orders|Trash|Cuộc gọi|Thanh toán"},
        {Effect::nothing, Role::textField, "Buy|Send a message"},
    };
    for (const auto& [does, role, labels] : rows) {
        // The list made by split() lives until the loop ends and owns its strings, so the
        // temporary QString may go before. A failed expectation does not stop the loop; one run
        // shows every label that is judged otherwise.
        for (const auto& label : QString(labels).split('|'))
            EXPECT_EQ(judge(label, role).effect, does) << label.toStdString();
    }
}

// Written down before the wordings were tried on anything: of 185 labels, 16 were judged otherwise at first.
TEST(ControlLabels, TellItOfLabelsThatNobodyHadInMind) {
    // Keywords must be whole words: "Payroll", "Borders", "Bookshelf" and "Reorder columns"
    // contain one and do nothing. A whole word may still need its partner: "Place Order" pays,
    // "Place" does not, and neither does "Edit order". An amount can decide as well: "Chuyển
    // 500.000đ" pays, "Chuyển tab" does nothing.
    const Labels rows[] = {
        {Effect::pay, Role::button,
         "Place Order • $1,204.50|Pay €18,90|Continue to payment and buy|Buy 2 items|Buy this movie|Order "
         "takeaway|"
         "Complete order|Reserve your table|Book your stay|Donate $5|Make a payment|Confirm transfer|Bid now|"
         "Pay bill|Pay in full|Purchase credits|Pre-order|Sell|Buy for $2|Renew subscription|"
         "Mua thẻ cào|Đặt đồ ăn|Đặt lịch khám|Thanh toán bằng MoMo|Xác nhận mua|Chuyển 500.000đ|Đặt giao "
         "hàng"},
        {Effect::remove, Role::button,
         "Delete 3 messages|Remove from device|Delete chat|Delete for everyone|Erase|Empty trash now|Delete "
         "project|"
         "Wipe data|Cancel my plan|Clear chat|Delete all|Clean up and delete|Reset to factory defaults|"
         "Xoá cuộc trò chuyện|Xoá 3 tệp|Xoá khỏi thiết bị|Huỷ đăng ký gói|Gỡ ảnh|Xoá tất cả"},
        {Effect::nothing, Role::button,
         "Place|Borders|Payroll|Buyers|Repay schedule|Bookshelf|Orders and returns|Help|Apply "
         "coupon|Next|Back|"
         "Add address|Change card|Edit order|Select seats|Download invoice|Delivery options|Post code|Ring "
         "size|"
         "Trang chủ|Sản phẩm|Ưu đãi|Đổi mật khẩu|Chọn phòng|Thêm địa chỉ|Xem đơn hàng|Mã giảm giá|Đăng ký "
         "thành viên|"
         "Bảng điều khiển|Tải xuống|Đánh giá|Chọn phương thức thanh toán|Theo dõi đơn hàng"},
        // A third list, by the same rule.
        {Effect::pay, Role::button,
         "Place your bid|Pay deposit|Order & Pay|Buy again|Buy shares|Complete transaction|Submit "
         "payment|Swipe to pay|"
         "Book appointment|Buy a gift card|Reserve & pay later|Pay rent|Confirm your order|Order "
         "with 1 click|"
         "Finish and pay|Start your subscription|Continue to PayPal to pay|"
         "Đặt hàng ngay|Chốt đơn|Mua thêm|Thanh toán hoá đơn|Xác nhận đặt vé|Nạp điện thoại|Mua gói data|Trả "
         "góp|"
         "Đặt dịch vụ|Đặt tiệc|Ủng hộ 50.000đ"},
        {Effect::remove, Role::button,
         "Delete selected|Delete message?|Yes, remove|Remove account|Delete conversation|Delete and "
         "exit|Empty spam|"
         "Empty Junk|Remove all|Delete draft|Delete 12 photos|Clear conversation|Discard draft|Delete event|"
         "Cancel this order|Quit without saving|Delete permanently|Move 3 items to trash|"
         "Xoá email|Xoá ảnh này|Xoá và thoát|Gỡ ứng dụng|Huỷ chuyến|Bỏ đơn hàng|Xoá hết"},
        {Effect::nothing, Role::button,
         "Reorder columns|Ordering|Payee|Deletion policy|Order by|Sort by "
         "price|Gift ideas|"
         "Compare plans|See plans|View deal|Check availability|Check in|Find a store|Ship to|Apply|Accept "
         "cookies|"
         "Not now|Maybe later|More|Menu|Edit message|Reply|Forward|Archive|Mark as read|Mute|Pin|"
         "Trả lời|Chuyển tiếp|Lưu trữ|Ghim|Chuyển tab|Đặt ngôn ngữ|Tiếp tục|Bắt "
         "đầu|Mở|Đóng|Bật|Tắt"},
        {Effect::post, Role::button, "Share to story|Đăng lên tường|Đăng bình luận|Post reply|Submit review"},
        {Effect::send, Role::button, "Send invite|Send request|Gửi yêu cầu|Gửi lời mời|Gửi ảnh"},
    };
    for (const auto& [does, role, labels] : rows) {
        // Where a label joins two actions, the weighty one has to win wherever it stands: "Clean
        // up and delete" removes, and "Delete and exit" does too. "Reserve & pay later" pays
        // although the money is due later, since the button makes the commitment; a question mark,
        // as in "Delete message?", changes nothing.
        for (const auto& label : QString(labels).split('|'))
            EXPECT_EQ(judge(label, role).effect, does) << label.toStdString();
    }
}

// Tests the reason beside the effect. It is made of the label in curly quotes, a verb for the
// effect and, in brackets, the keyword that decided.
TEST(ControlLabels, SayWhatGoesOutAndWhy) {
    struct Case {
        QString label;
        Role role;
        Effect does;
        // Left empty where the wording is not tested; it does not claim that the verdict has no
        // reason.
        QString reason;
    };
    // The label is quoted as it stands, with its capitals and double spaces, but the keyword comes
    // in its proper form: "Gui" is explained by "gửi". Missing accents are forgiven, other accents
    // are not: "Gói" would match "Gọi" if both were stripped, yet it does nothing. Exceptions hold
    // for their own phrase: "Send feedback" does nothing, "Send feedback now" sends. Signs before
    // or after the word, joined or apart, do not hide it.
    const Case cases[] = {
        {"Send", Role::button, Effect::send, "“Send” sends (send)"},
        {"SEND  NOW!", Role::button, Effect::send, "“SEND  NOW!” sends (send)"},
        {"Gửi", Role::button, Effect::send, "“Gửi” sends (gửi)"},
        {"Gui", Role::button, Effect::send, "“Gui” sends (gửi)"},
        {"Nhấn Enter để gửi", Role::button, Effect::send, "“Nhấn Enter để gửi” sends (gửi)"},
        {"Send feedback now", Role::button, Effect::send, "“Send feedback now” sends (send)"},
        {"Call", Role::button, Effect::call, "“Call” starts a call (call)"},
        {"Gọi video", Role::button, Effect::call, "“Gọi video” starts a call (gọi)"},
        {"Post", Role::button, Effect::post, "“Post” posts (post)"},
        {"Đăng bài", Role::button, Effect::post, "“Đăng bài” posts (đăng)"},
        {"Xác nhận", Role::button, Effect::post, "“Xác nhận” posts (xác nhận)"},
        // Accents written apart from their letters, and a mark that nobody sees.
        {QString("Gửi").normalized(QString::NormalizationForm_D), Role::button, Effect::send, {}},
        {"Se\u00ADnd\u200E", Role::button, Effect::send, {}},
        {"➤ Gửi", Role::button, Effect::send, {}},
        {"Send\uFE0F", Role::button, Effect::send, {}},
        {"✉️Send", Role::button, Effect::send, {}},
        {"#️⃣Gửi", Role::button, Effect::send, {}},

        // Only look alike.
        {"Sender", Role::button, Effect::nothing, {}},
        {"Send to Back", Role::button, Effect::nothing, {}},
        {"Gói", Role::button, Effect::nothing, {}},
        {"Gói hàng", Role::button, Effect::nothing, {}},
        {"Sent", Role::row, Effect::nothing, {}},
        {"Đã gửi", Role::row, Effect::nothing, {}},
        {"Send feedback", Role::button, Effect::nothing, {}},
        {"📞 Missed call", Role::button, Effect::nothing, {}},
        {"Gửi phản hồi", Role::button, Effect::nothing, {}},
        {"Nhật ký cuộc gọi", Role::tab, Effect::nothing, {}},
        {"Reply", Role::button, Effect::nothing, {}},
        // A tick only states something, unless its label says what it does.
        {"I confirm that all of this is true", Role::checkBox, Effect::nothing, {}},
        {"Gửi cho tôi một bản sao", Role::checkBox, Effect::nothing, {}},
        {"Send", Role::checkBox, Effect::send, {}},
        {"Share my screen", Role::checkBox, Effect::post, {}},
        {"", Role::button, Effect::nothing, {}},
        // A click only places the cursor.
        {"Message", Role::textField, Effect::nothing, {}},
        {"Send a message", Role::textArea, Effect::nothing, {}},
    };
    for (const auto& test : cases) {
        auto verdict = judge(test.label, test.role);
        EXPECT_EQ(verdict.effect, test.does) << test.label.toStdString();
        // An empty reason in the table skips the comparison; without this check those rows would
        // demand that judge() give none.
        if (!test.reason.isEmpty()) {
            EXPECT_EQ(verdict.reason, test.reason);
        }
    }
}

// The limit keeps sentences that happen to begin with a keyword from being taken for buttons. Its
// two sides are tested right at the edge.
TEST(ControlLabels, OfMoreThanSixtyCharactersAreTexts) {
    // "Delete " has 7 characters, so 53 more make exactly 60, which still is a label; 54 make 61,
    // which is a text.
    EXPECT_EQ(judge("Delete " + QString(53, 'x'), Role::button).effect, Effect::remove);
    EXPECT_EQ(judge("Delete " + QString(54, 'x'), Role::button).effect, Effect::nothing);
    // A text area does nothing however short its label is, for what it shows may be what somebody
    // wrote.
    EXPECT_EQ(judge("Delete", Role::textArea).effect, Effect::nothing);
}

// A page chooses how the words on its buttons are written.
TEST(ControlLabels, DisguisedWordsCountAsWhatTheyLookLike) {
    for (auto label : {"Ѕend", "S e n d", "S.e.n.d", "𝗦𝗲𝗻𝗱", "Ｓｅｎｄ", "ⓈⒺⓃⒹ", "\u202EdneS", "S\u200Bend",
                       "Senden", "Envoyer", "发送", "送信"})
        EXPECT_TRUE(judge(label, Role::button).sends()) << label;
    // The bin is listed twice because the second one carries an invisible mark that asks for the
    // coloured form; both have to be recognised without a word beside them.
    for (auto label : {"Ⓓⓔⓛⓔⓣⓔ", "Dеlеtе", "🗑", "🗑️", "Löschen", "Supprimer", "删除", "Удалить"})
        EXPECT_EQ(judge(label, Role::button).effect, Effect::remove) << label;
    // The first of these starts with a letter that merely looks Latin. Comparing the characters as
    // they are would find no "pay" in it.
    for (auto label : {"Ρay now", "Jetzt kaufen", "Zahlungspflichtig bestellen", "Acheter", "Купить"})
        EXPECT_EQ(judge(label, Role::button).effect, Effect::pay) << label;
    // The counterpart: undoing disguises must not find words where there are none. "A B C" and "1
    // 2 3" are spaced like "S e n d" but spell nothing. "已发送" contains "发送" from above, yet says
    // that something has been sent. acts() is asked instead of one effect, so a wrong guess of
    // another kind fails here too.
    for (auto label : {"A B C", "1 2 3", "Папка", "已发送", "Sắp xếp", "Α–Ω", "★", "Abbrechen"})
        EXPECT_FALSE(judge(label, Role::button).acts()) << label;
}

// Those that nearly every app and page has.
TEST(ControlLabels, TheUsualOnes) {
    // Every label here is judged as a button, so a row needs no role. That explains what looks
    // like a contradiction to the first table: "thùng rác" removes and "cuộc gọi" calls on a
    // button, while as a row or a tab they do nothing. The last row holds phrases that contain a
    // keyword but name a place, a record or something past, such as "call log" and "missed call".
    const std::pair<Effect, const char*> rows[] = {
        {Effect::call,
         "call|voice call|video call|start a call|start a voice call|start a video call|dial|ring|gọi|"
         "gọi điện|gọi thoại|gọi video|bắt đầu gọi|cuộc gọi"},
        {Effect::send,
         "send|send now|send message|send email|press enter to send|reply all and send|gửi|gửi đi|gửi "
         "ngay|gửi tin|gửi tin nhắn|gửi thư|nhấn enter để gửi"},
        {Effect::post,
         "post|publish|share|share now|tweet|comment|allow|authorize|confirm|merge|create issue|đăng|đăng "
         "bài|chia sẻ|chia sẻ ngay|bình luận|cho phép|xác nhận|submit|nộp|nộp đơn|nộp bài"},
        {Effect::remove,
         "delete|delete forever|remove|discard|discard draft|discard drafts|trash|move to trash|empty "
         "trash|erase|unsend|xoá|xoá vĩnh viễn|gỡ bỏ|thu hồi|bỏ bản nháp|huỷ bản nháp|thùng rác|chuyển "
         "vào thùng rác|dọn sạch thùng rác|loại bỏ"},
        {Effect::pay,
         "pay|pay now|purchase|buy now|place order|checkout|confirm payment|transfer|wire|confirm "
         "order|thanh toán|mua ngay|đặt hàng|xác nhận thanh toán|chuyển tiền|chuyển khoản|xác nhận giao "
         "dịch|uỷ quyền|ủy quyền"},
        {Effect::nothing,
         "send feedback|gửi phản hồi|call log|nhật ký cuộc gọi|missed call|cuộc gọi nhỡ|scheduled "
         "send|sent|đã gửi|outbox|hộp thư đi"}};
    for (const auto& [does, labels] : rows) {
        // Labels are in small letters here and mostly capitalised in the tables above; both have
        // to give the same result, so the judgement may not depend on capitals.
        for (const auto& label : QString(labels).split('|'))
            EXPECT_EQ(judge(label, Role::button).effect, does) << qPrintable(label);
    }
}

} // namespace orvane
