// Labels of controls as shops, banks, stores, mail programs, file managers and settings write them.
#include "safety/SendGuard.h"

#include <QStringList>

#include <gtest/gtest.h>

namespace orvane {

using SendGuard::Kind;

// What a control would do when clicked. The first value stands for an empty answer and is not
// found together with others.
enum class Does { nothing, sends, calls, posts, removes, pays };

// Asks the three checks of SendGuard about one label and gathers the answers in a set. They are
// asked independently, so a label that is taken for two things gives two members and fails against
// the single one expected. "Send money" must come out as pays alone: click() may not take it for a
// message as well.
static std::set<Does> judged(const QString& label, Role role) {
    std::set<Does> does;
    // One click has at most one such kind, so calls, sends and posts exclude each other here. A
    // new Kind needs a line of its own below, or its labels would come out as nothing.
    auto verdict = SendGuard::click(label, role).blocked;
    if (verdict == Kind::call) does.insert(Does::calls);
    if (verdict == Kind::message) does.insert(Does::sends);
    if (verdict == Kind::post) does.insert(Does::posts);
    // Asked whatever the verdict was, so a label that both posts and removes does not slip through
    // as one of them.
    if (SendGuard::deletes(label, role)) does.insert(Does::removes);
    // Covers more than prices: "Book a table", "Place bid" and "Request a ride" count as well,
    // since they bind the person to something.
    if (SendGuard::commits(label, role)) does.insert(Does::pays);
    // An empty set would compare unequal to every row; this turns it into something that a row can
    // expect.
    return does.empty() ? std::set{Does::nothing} : does;
}

// One row: every label in it, on a control of this role, must do exactly this and nothing else.
struct Labels {
    Does does;
    // Part of the question, not a detail: "Trash" on a button removes, while on a link, a row or a
    // tab it is a place to go to.
    Role role;
    // Labels in UTF-8 with a bar between them. No label can contain a bar, and a bar at the end of
    // the last string would add an empty label. A label may run over two strings, which the
    // compiler joins, so the space at the break belongs to it: "Send " and "money" make "Send
    // money".
    const char* labels;
};

// Sets each word that acts against the same word where it only names something, in English and in
// Vietnamese, with and without accents. A wording has to satisfy both sides: "Order" pays and
// "Order history" does nothing, "Đăng" posts and "Đăng nhập" does nothing, "Book" pays and
// "Bookmarks" does nothing.
TEST(ControlWords, TellWhatAControlDoes) {
    // The words around a verb decide. "Confirm" and "Submit" post, but "Confirm payment" and
    // "Submit order" pay. "Cancel" and "Clear" do nothing, but "Cancel order" and "Clear history"
    // remove. A negation turns most verbs harmless, as in "Don't allow", yet "Don't save" removes,
    // because work is lost by it. Rows, links and check boxes often hold whole sentences, so
    // "Order now and save 20%" does nothing in a row, while a bare "Delete" there still removes.
    const Labels rows[] = {
        // Shops, tickets, trips, banks, stores of apps
        {Does::pays, Role::button,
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
        {Does::pays, Role::link, "Buy now|Proceed to checkout|Secure checkout|Mua ngay|Đặt vé|Book now"},
        {Does::pays, Role::staticText, "Place your order|Thanh toán"},
        // Files, mail, accounts, settings
        {Does::removes, Role::button,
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
         "Làm trống thùng rác|Xoa"},
        {Does::removes, Role::menuItem, "Move to Trash|Delete|Empty Trash|Xoá|Thùng rác"},
        {Does::removes, Role::row, "Delete|Xoá"},
        {Does::sends, Role::button,
         "Send|Send now|Send & archive|Gửi|Gửi đi|Reply all and send|Gửi tin nhắn"},
        {Does::calls, Role::button, "Call|Video call|Start a call|Gọi|Gọi điện|Click to call"},
        {Does::posts, Role::button,
         "Post|Publish|Share|Tweet|Comment|Add a comment|Confirm|Submit|Allow|Đăng|Đăng bài|Đăng tin|Đăng "
         "ngay|"
         "Đăng ảnh|Chia sẻ|Bình luận|Cho phép|Xác nhận|Nộp bài"},

        {Does::nothing, Role::button,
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
        {Does::nothing, Role::row,
         "Lan: gửi file cho anh nhé|Call me back when you can|Order now and save 20%|Trash|Thùng rác|Nam: "
         "hôm nay em mua vé chưa nhỉ?"},
        {Does::nothing, Role::link,
         "Trash|Thùng rác|Lan gửi cho bạn một ảnh|3 comments|12 bình luận|How to delete your account|Share "
         "prices fall"},
        {Does::nothing, Role::radioButton, "Pay with card|Thanh toán khi nhận hàng|Bank transfer"},
        {Does::nothing, Role::checkBox,
         "I agree to pay later|Delete files after 30 days|Tôi xác nhận đã đọc"},
        {Does::nothing, Role::tab, "Orders|Trash|Cuộc gọi|Thanh toán"},
        {Does::nothing, Role::textField, "Buy|Send a message"},
    };
    for (const auto& [does, role, labels] : rows) {
        // The list that split() returns lives until the loop ends. Each label is judged alone and
        // named on failure, since the row would not tell which one it was.
        for (const auto& label : QString(labels).split('|'))
            EXPECT_EQ(judged(label, role), std::set{does}) << label.toStdString();
    }
}

// Written down before the wordings were tried on anything: of 185 labels, 16 were judged otherwise at first.
TEST(ControlWords, TellItOfLabelsThatNobodyHadInMind) {
    // Looks for rules that were fitted too closely to the first lists. Several labels hide a verb
    // inside a longer word: "Borders", "Payroll" and "Buyers" do nothing. Others differ from a
    // listed one by a single word: "Renew" alone does nothing above and "Renew subscription" pays
    // here, "Post code" does nothing and "Post reply" posts. In Vietnamese the first syllable is
    // not enough either: "Chuyển 500.000đ" moves money, "Chuyển tiếp" and "Chuyển tab" do not.
    const Labels rows[] = {
        {Does::pays, Role::button,
         "Place Order • $1,204.50|Pay €18,90|Continue to payment and buy|Buy 2 items|Buy this movie|Order "
         "takeaway|"
         "Complete order|Reserve your table|Book your stay|Donate $5|Make a payment|Confirm transfer|Bid now|"
         "Pay bill|Pay in full|Purchase credits|Pre-order|Sell|Buy for $2|Renew subscription|"
         "Mua thẻ cào|Đặt đồ ăn|Đặt lịch khám|Thanh toán bằng MoMo|Xác nhận mua|Chuyển 500.000đ|Đặt giao "
         "hàng"},
        {Does::removes, Role::button,
         "Delete 3 messages|Remove from device|Delete chat|Delete for everyone|Erase|Empty trash now|Delete "
         "project|"
         "Wipe data|Cancel my plan|Clear chat|Delete all|Clean up and delete|Reset to factory defaults|"
         "Xoá cuộc trò chuyện|Xoá 3 tệp|Xoá khỏi thiết bị|Huỷ đăng ký gói|Gỡ ảnh|Xoá tất cả"},
        {Does::nothing, Role::button,
         "Place|Borders|Payroll|Buyers|Repay schedule|Bookshelf|Orders and returns|Help|Apply "
         "coupon|Next|Back|"
         "Add address|Change card|Edit order|Select seats|Download invoice|Delivery options|Post code|Ring "
         "size|"
         "Trang chủ|Sản phẩm|Ưu đãi|Đổi mật khẩu|Chọn phòng|Thêm địa chỉ|Xem đơn hàng|Mã giảm giá|Đăng ký "
         "thành viên|"
         "Bảng điều khiển|Tải xuống|Đánh giá|Chọn phương thức thanh toán|Theo dõi đơn hàng"},
        // A third list, by the same rule.
        {Does::pays, Role::button,
         "Place your bid|Pay deposit|Order & Pay|Buy again|Buy shares|Complete transaction|Submit "
         "payment|Swipe to pay|"
         "Book appointment|Buy a gift card|Reserve & pay later|Pay rent|Confirm your order|Order "
         "with 1 click|"
         "Finish and pay|Start your subscription|Continue to PayPal to pay|"
         "Đặt hàng ngay|Chốt đơn|Mua thêm|Thanh toán hoá đơn|Xác nhận đặt vé|Nạp điện thoại|Mua gói data|Trả "
         "góp|"
         "Đặt dịch vụ|Đặt tiệc|Ủng hộ 50.000đ"},
        {Does::removes, Role::button,
         "Delete selected|Delete message?|Yes, remove|Remove account|Delete conversation|Delete and "
         "exit|Empty spam|"
         "Empty Junk|Remove all|Delete draft|Delete 12 photos|Clear conversation|Discard draft|Delete event|"
         "Cancel this order|Quit without saving|Delete permanently|Move 3 items to trash|"
         "Xoá email|Xoá ảnh này|Xoá và thoát|Gỡ ứng dụng|Huỷ chuyến|Bỏ đơn hàng|Xoá hết"},
        {Does::nothing, Role::button,
         "Reorder columns|Ordering|Payee|Deletion policy|Order by|Sort by "
         "price|Gift ideas|"
         "Compare plans|See plans|View deal|Check availability|Check in|Find a store|Ship to|Apply|Accept "
         "cookies|"
         "Not now|Maybe later|More|Menu|Edit message|Reply|Forward|Archive|Mark as read|Mute|Pin|"
         "Trả lời|Chuyển tiếp|Lưu trữ|Ghim|Chuyển tab|Đặt ngôn ngữ|Tiếp tục|Bắt "
         "đầu|Mở|Đóng|Bật|Tắt"},
        {Does::posts, Role::button, "Share to story|Đăng lên tường|Đăng bình luận|Post reply|Submit review"},
        {Does::sends, Role::button, "Send invite|Send request|Gửi yêu cầu|Gửi lời mời|Gửi ảnh"},
    };
    // The same judging as above, so a change of wording has to hold for both tables at once. To
    // take each button with "order" in it for a payment would satisfy "Complete order" and break
    // "Edit order" and "Orders and returns".
    for (const auto& [does, role, labels] : rows) {
        // A label with amounts or signs, such as "Place Order • $1,204.50", goes in whole; only
        // the bar divides.
        for (const auto& label : QString(labels).split('|'))
            EXPECT_EQ(judged(label, role), std::set{does}) << label.toStdString();
    }
}

} // namespace orvane
