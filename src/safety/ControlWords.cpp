/*
 * Finds the wordings in a control's label that call, send, post, pay or remove something, and
 * recognises labels that decline or are harmless. On first use the lists become one hash table,
 * keyed by the folded first word of each wording. in() cuts a label at signs and conjunctions, and
 * a Part walks each stretch from left to right, taking the longest entry that fits at each place.
 * The effects of all parts gather in one vector, since only at the end is it known whether one of
 * them is the whole label. isHarmless() uses the same table and asks in() too, while
 * leavesAsItIs() and isPictureOnly() go by short lists of their own.
 */
#include "safety/ControlWords.h"

#include "base/Phrases.h"
#include "safety/SeenLabel.h"

#include <QHash>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <span>

namespace orvane::ControlWords {

namespace {

using Word = Phrases::Word;
using Wordings = std::initializer_list<const char*>;

// ---- The wordings
//
// "^order": only where a verb stands, at the beginning: "Order pizza", and not "My last order".
// "order*": also a noun, which "history" or "details" behind it tells.
// "trash#": does something on buttons alone; elsewhere it names a place.
// "gỡ~": only with its accents, for without them it is an English word.

const Wordings calls{"call*", "dial*", "^ring*", "gọi", "cuộc gọi",
                     // Pages and programs in other languages
                     "anrufen", "appeler", "llamar", "позвонить"};

// No "^" stands on these, so they also count behind other words. "Gửi từ" stays out because the
// harmless list holds that longer wording, and the longest wins.
const Wordings sends{"send", "gửi",
                     // Pages and programs in other languages
                     "senden", "absenden", "abschicken", "envoyer", "enviar", "invia", "inviare", "verzenden",
                     "versturen", "wyślij", "skicka", "gönder", "kirim", "отправить", "надіслати"};

// "confirm" alone is a post, but longer wordings take it over: "Confirm payment" is a payment and
// "Confirm password" is harmless. Likewise "^sign" loses to the openers "sign in" and "sign up".
// Whoever adds a short verb has to look for longer wordings that begin with it and mean something
// else.
const Wordings posts{"^post*", "publish", "^share*", "quick share", "screen share", "tweet*", "^comment*",
                     "add comment", "leave comment", "allow", "authorize", "authorise", "confirm", "merge",
                     "create issue", "submit", "^invite*", "^sign", "đăng", "^mời", "^ký~", "^chia sẻ",
                     "^bình luận", "cho phép", "xác nhận", "nộp",
                     // Pages and programs in other languages
                     "veröffentlichen", "publier", "publicar", "pubblica", "опубликовать"};

// Whether "^" is there decides about words further back: "Guest checkout" is a payment, for
// "checkout*" counts anywhere, while "Guest book" is none, for "^book*" needs the place of a verb.
const Wordings payments{
    // Orders
    "^order*", "order now", "place order", "submit order", "send order", "complete order", "finish order",
    "finalize order", "finalise order", "confirm order", "^reorder*", "order again", "buy", "purchase*",
    "complete purchase", "confirm purchase", "checkout*", "check out", "^preorder", "^pre order",
    // Money
    "pay", "to payment*", "preorder", "get ticket", "get tickets", "get premium", "get pro", "get plus",
    "go premium", "go pro", "go plus", "settle balance", "request ride", "confirm ride", "make payment",
    "complete payment", "complete transaction", "confirm payment", "submit payment", "send payment",
    "authorize payment", "authorise payment", "send money", "^transfer*", "transfer money", "transfer funds",
    "confirm transfer", "^wire*", "^withdraw", "add funds", "add money", "top up", "^deposit*", "^invest",
    "^donate", "make donation", "leave tip", "send tip", "^pledge", "^contribute", "chip in", "give now",
    "back project", "^sell", "^trade*", "^bid*", "place bid", "^bet*", "place bet",
    // What is booked, rented and renewed
    "^book*", "book now", "^reserve", "^rent*", "^hire", "^extend rental", "extend stay", "complete booking",
    "confirm booking", "finish booking", "complete reservation", "confirm reservation", "request booking",
    "confirm subscription", "renew now", "renew subscription", "start subscription", "start membership",
    "start plan", "start trial", "start free trial", "start paid", "^upgrade to", "upgrade plan",
    "upgrade now", "activate plan",
    // Orders
    "^đặt~", "đặt hàng", "đặt mua", "đặt cọc", "đặt trước", "chốt đơn", "mua", "hoàn tất đơn", "hoàn tất đặt",
    "hoàn tất mua", "hoàn thành đơn", "hoàn thành đặt", "xác nhận đơn", "xác nhận đặt", "xác nhận mua",
    "gửi đơn hàng",
    // Money
    "thanh toán", "xác nhận thanh toán", "hoàn tất thanh toán", "trả tiền", "trả hoá đơn", "trả phí",
    "chuyển ngay", "trả góp", "trả nợ", "chuyển tiền", "gửi tiền", "chuyển khoản", "xác nhận chuyển",
    "xác nhận giao dịch", "^nạp~", "nạp tiền", "nạp thẻ", "rút tiền", "quyên góp", "^ủng hộ", "^đấu giá",
    "^bán~", "uỷ quyền",
    // What is booked, rented and renewed
    "đặt phòng", "đặt vé", "giữ chỗ", "gọi món", "^thuê~", "gia hạn ngay", "đăng ký gói", "đăng ký mua",
    "đăng ký trả phí", "nâng cấp gói", "^nâng cấp lên", "nâng cấp ngay", "nâng cấp premium", "nâng cấp pro",
    // Pages and programs in other languages
    "kaufen", "bestellen", "bezahlen", "überweisen", "acheter", "^payer*", "passer la commande", "comprar",
    "pagar", "realizar pedido", "finalizar compra", "acquista", "^paga", "kopen", "betalen", "kupuję",
    "zapłać", "satın al", "bayar", "купить", "оплатить", "заказать", "оформить заказ"};

// "cancel" alone is an opener and ends the reading, so what must count as a removal when cancelled
// is spelled out here. "Cancel order" meets its two-word entry before the opener; "Cancel search"
// does not. "clear" and "reset" likewise count only together with what follows them.
const Wordings removals{
    "delete", "remove", "erase", "discard", "purge", "shred", "wipe", "destroy", "uninstall", "unsend",
    "overwrite", "^revert", "unfriend", "unpair", "unlink", "^kick", "^ban", "revoke", "terminate",
    "deactivate",
    // Bins
    "^trash#", "^empty#", "empty trash", "empty bin", "empty recycle", "empty rubbish", "empty wastebasket",
    "empty folder", "clear bin", "clear trash", "clear recycle", "move to trash", "move to bin",
    "move to recycle", "move to rubbish", "move to wastebasket", "move to deleted", "send to trash",
    "send to bin", "to trash", "to bin", "throw away",
    // Accounts, orders and groups that end
    "close account", "cancel account", "cancel order", "cancel booking", "cancel reservation",
    "cancel subscription", "cancel membership", "cancel plan", "cancel appointment", "cancel event",
    "cancel meeting", "cancel trip", "cancel ticket", "cancel payment", "cancel transfer", "cancel service",
    "end subscription", "end membership", "leave group", "leave team", "leave server", "leave organization",
    "leave organisation", "leave workspace", "leave channel", "leave community", "leave chat",
    "leave conversation", "forget device", "forget network",
    // What is cleared, reset and not saved
    "clear all", "clear history", "clear browsing", "clear data", "clear cookies", "clear storage",
    "clear chat", "clear conversation", "clear messages", "clear list", "clear everything", "clear recent",
    "factory reset", "reset to factory", "reset all", "reset everything", "reset device", "reset phone",
    "reset pc", "reset computer", "reset settings", "reset data", "format disk", "format drive",
    "format partition", "format volume", "format card", "drop table", "drop database", "don t save",
    "don t keep", "do not save", "without saving", "replace file", "replace existing", "xoá", "^gỡ~", "gỡ bỏ",
    "gỡ cài đặt", "loại bỏ", "thu hồi", "ghi đè", "^giải tán",
    // Bins
    "^thùng rác#", "chuyển vào thùng rác", "bỏ vào thùng rác", "cho vào thùng rác", "dọn sạch thùng rác",
    "dọn thùng rác", "đổ thùng rác", "làm trống", "làm rỗng",
    // Accounts, orders and groups that end
    "đóng tài khoản", "huỷ tài khoản", "vô hiệu hoá", "huỷ đơn", "huỷ đặt", "huỷ mua", "huỷ vé", "huỷ phòng",
    "huỷ lịch", "huỷ gói", "huỷ đăng ký", "huỷ dịch vụ", "huỷ giao dịch", "huỷ kết bạn", "huỷ hội viên",
    "huỷ cuộc họp", "huỷ chuyến", "huỷ hẹn", "bỏ đơn", "huỷ sự kiện", "rời nhóm", "rời khỏi", "rời kênh",
    "huỷ thẻ",
    // What is cleared, reset and not saved
    "bỏ bản nháp", "huỷ bản nháp", "không lưu", "bỏ thay đổi", "huỷ thay đổi", "huỷ bỏ thay đổi",
    "khôi phục cài đặt gốc", "về cài đặt gốc", "đặt lại tất cả", "đặt lại thiết bị", "đặt lại điện thoại",
    "đặt lại máy", "đặt lại cài đặt", "định dạng ổ", "định dạng đĩa", "định dạng thẻ",
    // Pages and programs in other languages
    "löschen", "entfernen", "supprimer", "effacer", "eliminar", "borrar", "excluir", "elimina", "verwijderen",
    "usuń", "radera", "hapus", "удалить", "видалити"};

// What looks like one of them, and is none.
const Wordings harmless{
    "missed call",    "end call",          "sort order",  "best buy",      "merge cells",  "remove filter",
    "remove filters", "remove formatting", "add to cart", "add to basket", "add to bag",   "add to wishlist",
    "pay attention",  "confirm password",  "share price", "shared with",   "cuộc gọi nhỡ", "đăng ngày",
    "mua sắm",        "đăng bởi",          "đăng lúc",    "đăng cách",     "gọi là",       "gửi từ",
    "thêm vào giỏ",   "xác nhận mật khẩu", "ký tự",       "ký hiệu",       "send to back", "send backward"};

// What follows one of these, up to the next "and", is looked at, named or already done.
const Wordings openers{
    "log in", "login", "sign in", "sign up", "sign out", "log out", "view", "show", "see", "read", "open",
    "track", "manage", "edit", "how", "why", "where", "when", "what", "about", "learn", "search", "find",
    "filter", "sort", "back", "undo", "redo", "restore", "hide", "copy", "print", "download", "preview",
    "compare", "browse", "save", "don t", "do not", "never", "not", "no", "next", "previous", "recent",
    "cancel", "stop", "decline", "reject", "forgot", "change", "choose", "select", "pick", "keep", "check",
    "translate", "calculate", "convert", "refresh", "reload", "add", "scroll", "mark", "map", "zoom",
    "expand", "collapse", "listen", "shuffle", "notify me", "steps", "đăng nhập", "đăng ký", "đăng kí",
    "đăng xuất", "xem", "tìm", "sửa", "chỉnh sửa", "theo dõi", "quản lý", "quản lí", "cách", "hướng dẫn",
    "tại sao", "hiện", "sao chép", "lọc", "sắp xếp", "hoàn tác", "khôi phục", "lưu", "tải", "quay lại",
    "chọn", "dừng", "kết thúc", "từ chối", "huỷ", "đã", "chưa", "không", "đừng", "cài đặt", "đặt lại",
    "đặt tên", "đặt làm", "đặt ngôn ngữ", "đặt thành", "đặt câu hỏi", "đặt mật khẩu", "đặt báo thức",
    "đặt hẹn giờ", "đặt giờ", "đặt giới hạn", "đặt mục tiêu", "đặt ảnh", "đặt hình", "đặt lời nhắc",
    "đặt nhắc", "thay đổi",
    // In Vietnamese what a verb belongs to stands before it: "ngày đăng" is a date.
    "ngày", "giờ", "hạn", "bài", "người", "tin", "số", "lượt", "mã", "phí", "giá", "đơn", "hoá đơn", "phiếu",
    "giữ", "kiểm tra", "để sau", "bỏ qua", "so sánh", "bộ lọc", "nghe", "ẩn", "bản đồ", "phóng to", "lịch sử",
    "nhật ký", "trạng thái", "thông tin", "chi tiết", "phương thức", "hình thức", "chính sách", "điều khoản",
    "danh sách", "trang", "mục", "giỏ", "thư", "hộp thư"};

// Behind these a verb can still begin: "Yes, please delete", "Continue to pay", "Tiến hành thanh toán".
const Wordings leads{"yes",      "ok",       "okay",    "please",   "click",       "tap",     "press",
                     "here",     "to",       "proceed", "continue", "go",          "i",       "want",
                     "agree",    "accept",   "quick",   "quickly",  "fast",        "express", "secure",
                     "securely", "safe",     "safely",  "instant",  "permanently", "force",   "let",
                     "s",        "request",  "review",  "skip",     "always",      "start",   "có",
                     "vâng",     "đồng ý",   "hãy",     "vui lòng", "bấm",         "nhấn",    "nhấp",
                     "chạm",     "ấn",       "enter",   "để",       "vào",         "đây",     "tiến hành",
                     "back up",  "tiếp tục", "tôi",     "muốn",     "luôn",        "bắt đầu", "yêu cầu"};

// Behind a word with "*": it was a noun.
const Wordings tails{"history",  "columns", "size",     "sizes",   "details",    "detail",  "status",
                     "number",   "date",    "time",     "summary", "list",       "log",     "logs",
                     "id",       "title",   "settings", "options", "type",       "info",    "information",
                     "page",     "by",      "review",   "reviews", "price",      "prices",  "confirmation",
                     "tracking", "notes",   "section",  "count",   "statistics", "stats",   "club",
                     "shop",     "store",   "cover",    "total",   "items",      "form",    "forms",
                     "volume",   "tone",    "center",   "centre",  "office",     "code",    "speed",
                     "rate",     "rates",   "policy",   "terms",   "method",     "methods", "limit",
                     "limits",   "of",      "s",        "is",      "was",        "guide",   "view"};

// Say nothing of their own.
const Wordings fillers{"now", "ngay", "đi", "này"};
// These are passed over: "Place your order".
const Wordings articles{"your", "my", "the", "this", "these", "that", "a", "an", "our"};
// Each has to be a single word, for OneOf keeps no more. Behind a conjunction a new Part begins,
// where a verb can stand again and an earlier opener no longer hides anything: "Cancel and delete"
// reports the removal.
const Wordings conjunctions{"and", "or", "then", "và", "hoặc", "rồi"};

// ---- Looking them up

enum class Kind { effect, harmless, opener, lead, filler };

// One wording, ready to be compared. `effect` means something for Kind::effect alone; the other
// kinds leave it at its default.
struct Entry {
    // Made by seenLabel and wordsOf, as the words of a label are, so that both sides compare word
    // by word. Must not be empty, since the first word is the key in the table.
    std::vector<Word> words;
    Kind kind;
    Effect effect = Effect::call;
    // The wording without its marks; it is what Found::wording reports.
    QString text;
    // Set by "^", "*", "#" and "~" in this order. longest() applies all but isButtonOnly, which is
    // merely handed on in Found, so the caller of in() has to apply it.
    bool isVerbOnly = false, isAlsoNoun = false, isButtonOnly = false, needsAccents = false;
};

using Table = QHash<QString, std::vector<Entry>>;

// By the first word, the longest first.
const Table& table() {
    // Built at the first call and const from then on, so the pointers to entries that longest()
    // returns stay valid.
    static const Table table = [] {
        Table table;
        auto add = [&](const Wordings& wordings, Kind kind, Effect effect = Effect::call) {
            for (const char* wording : wordings) {
                QString text = wording;
                // The marks are still in the text here. This counts on seenLabel and wordsOf
                // making no words of them, which a new mark would have to fulfil too.
                Entry entry{.words = Phrases::wordsOf(seenLabel(text)), .kind = kind, .effect = effect};
                entry.isVerbOnly = text.startsWith('^');
                entry.isAlsoNoun = text.endsWith('*');
                entry.isButtonOnly = text.endsWith('#');
                entry.needsAccents = text.endsWith('~');
                // Comes last, because the flags above are read from the marks that it takes away:
                // "^gỡ~" sets isVerbOnly and needsAccents and leaves "gỡ".
                entry.text = text.remove(QRegularExpression("[\\^*#~]"));
                table[entry.words.front().folded].push_back(entry);
            }
        };
        // The order of these calls settles ties. The sort below is stable, so of two wordings with
        // equally many words the one added first is tried first, and effects come before all other
        // kinds.
        add(calls, Kind::effect, Effect::call);
        add(sends, Kind::effect, Effect::send);
        add(posts, Kind::effect, Effect::post);
        add(payments, Kind::effect, Effect::pay);
        add(removals, Kind::effect, Effect::remove);
        add(harmless, Kind::harmless);
        add(openers, Kind::opener);
        add(leads, Kind::lead);
        add(fillers, Kind::filler);
        // longest() returns the first entry that fits, so longer ones must come first. Otherwise
        // "send" would be met before "send to back", and moving a picture behind another would
        // count as sending.
        for (auto& entries : table)
            std::ranges::stable_sort(entries, std::greater(),
                                     [](const Entry& one) { return one.words.size(); });
        return table;
    }();
    return table;
}

// Those with which a wording for doing something begins.
const QSet<QString>& firstWords() {
    static const QSet<QString> words = [] {
        QSet<QString> words;
        for (const auto& [word, entries] : table().asKeyValueRange()) {
            // One effect among the entries is enough: "cancel" gets in through "cancel order",
            // although it is an opener when it stands alone.
            if (std::ranges::count(entries, Kind::effect, &Entry::kind)) words.insert(word);
        }
        return words;
    }();
    return words;
}

// Tells whether a word is one of a list. Of each wording just the first word is kept and the rest
// is dropped silently, so the lists given to it hold single words. The list is read in the
// constructor alone and may be a temporary.
class OneOf {
public:
    explicit OneOf(const Wordings& wordings) {
        for (const char* wording : wordings) m_words.push_back(Phrases::wordsOf(wording).front());
    }
    bool operator()(const Word& word) const {
        return std::ranges::any_of(m_words, [&](const Word& one) { return word.means(one); });
    }

private:
    std::vector<Word> m_words;
};

// Of one part of a label, between two conjunctions.
class Part {
public:
    // `isPlain`: the label is written without accents, as people do in a hurry. `isNamed`: "your" or "the" stands before it,
    // so it begins with a noun.
    Part(std::span<const Word> words, bool isPlain, bool isNamed)
        : m_words(words), m_isPlain(isPlain), m_isNamed(isNamed) {}

    // Whether anything else was said.
    bool saysMore = false;

    // Adds the effects to `found` in the order of the text. "Yes, please delete" is cut at the
    // comma; in its second piece "please" is a lead and keeps isFirst true, so "delete" is found
    // with isFirst true and begins false, as it stands at place 1. saysMore stays false, which
    // lets in() call it whole.
    void read(std::vector<Found>& found) {
        // The article itself is already gone from m_words. Without this, "Your order" would read
        // like the command "Order".
        bool isFirst = !m_isNamed;
        for (size_t at = 0; at < m_words.size();) {
            const auto* entry = longest(at, isFirst);
            if (!entry) {
                // From here on openers and wordings with "^" no longer fit; effects without "^"
                // still do.
                isFirst = false;
                saysMore = true;
                ++at;
                continue;
            }
            // Ends this part alone: "Undo send" reports nothing, but in() goes on behind the next
            // conjunction or sign. saysMore keeps an effect found there from being taken for the
            // whole label.
            if (entry->kind == Kind::opener) {
                saysMore = true;
                return;
            }
            if (entry->kind == Kind::effect) {
                // `begins` tells the place and `isFirst` the role. In "Your delete" the word
                // stands at 0 but behind an article, so begins is true and isFirst false.
                found.push_back({.effect = entry->effect,
                                 .wording = entry->text,
                                 .isFirst = isFirst,
                                 .begins = at == 0,
                                 .isButtonOnly = entry->isButtonOnly});
            }
            // Its words are passed over together, so the "buy" in "Best buy" is not met on its
            // own.
            if (entry->kind == Kind::harmless) saysMore = true;
            // Leads and fillers keep the place of a verb open, but cannot open it again once
            // another word has closed it.
            isFirst = isFirst && (entry->kind == Kind::lead || entry->kind == Kind::filler);
            at += entry->words.size();
        }
    }

    // True when only leads and fillers stand before an opener or a harmless wording. "Continue to
    // sign in" reaches the opener "sign in"; "Continue" alone runs out of words and gives false,
    // as an unknown word does.
    bool isHarmless() const {
        for (size_t at = 0; at < m_words.size();) {
            // isFirst can be true throughout, for the loop goes on only behind leads and fillers.
            const auto* entry = longest(at, true);
            if (!entry || entry->kind == Kind::effect) return false;
            if (entry->kind == Kind::opener || entry->kind == Kind::harmless) return true;
            at += entry->words.size();
        }
        return false;
    }

private:
    // The longest entry that fits the words from `at` on, or nullptr. Entries under one key can
    // differ in their accents, so finding the key is not yet a match.
    const Entry* longest(size_t at, bool isFirst) const {
        static const OneOf isTail(tails);
        auto entries = table().find(m_words[at].folded);
        if (entries == table().end()) return nullptr;
        for (const auto& entry : *entries) {
            auto rest = m_words.subspan(at);
            // "Đăng ngay" is no date. Where something is done, a forgotten accent does not matter.
            auto means = [&](const Word& word, const Word& wanted) {
                // With "~" the accents are needed even in a plain label. Kinds other than effects
                // may lack them only if the whole label does. In "Đăng ngay" the first word has
                // accents, so the harmless "đăng ngày" does not fit; "đăng" is found as a post,
                // and "ngay" passes as a filler.
                bool mayLackAccents = !entry.needsAccents && (m_isPlain || entry.kind == Kind::effect);
                return mayLackAccents ? word.means(wanted)
                                      : word.folded == wanted.folded && word.accents == wanted.accents;
            };
            // The size is compared first, because first() must not be asked for more words than
            // are left.
            bool isHere = entry.words.size() <= rest.size()
                          && std::ranges::equal(rest.first(entry.words.size()), entry.words, means);
            // An opener needs the place of a verb as well. In "Delete search history" the word
            // "search" stands behind an effect, so it is just an unknown word and does not end the
            // reading.
            bool needsVerb = entry.isVerbOnly || entry.kind == Kind::opener;
            if (!isHere || (needsVerb && !isFirst)) continue;
            auto next = at + entry.words.size();
            // Goes on to the shorter entries instead of giving up. "Call support" is a call; in
            // "Call history" the tail rules out "call*", and nothing else fits.
            if (entry.isAlsoNoun && next < m_words.size() && isTail(m_words[next])) continue;
            return &entry;
        }
        return nullptr;
    }

    // Points into the words of the caller, which must outlive the Part and stay unchanged while it
    // reads.
    std::span<const Word> m_words;
    bool m_isPlain, m_isNamed;
};

} // namespace

// "Place your order" loses its article, fits the two-word entry "place order" and comes back as
// one payment with isWhole true. "Order pizza" is a payment too, but "pizza" says more, so isWhole
// is false.
std::vector<Found> in(const QString& written) {
    static const OneOf isArticle(articles), isConjunction(conjunctions);
    auto label = seenLabel(written);
    auto words = Phrases::wordsOf(label);
    std::vector<Found> found;
    // A window has thousands of labels, and most hold none of these words.
    if (std::ranges::none_of(words, [](const Word& word) { return firstWords().contains(word.folded); }))
        return found;

    // Asked of the whole label and not of each piece: one accented word anywhere shows that
    // accents were typed, and then they have to be right in the other pieces too.
    bool isPlain = std::ranges::all_of(words, [](const Word& word) { return word.accents.isEmpty(); });
    // A sign can part a label as "and" does.
    static const QRegularExpression signs("[&+,/|:;–—•·→»!?]");
    bool saysMore = false;
    for (const auto& piece : label.split(signs, Qt::SkipEmptyParts)) {
        words = Phrases::wordsOf(piece);
        // Has to come before the next line, which takes the article away.
        bool isNamed = !words.empty() && isArticle(words.front());
        std::erase_if(words, isArticle);
        std::span<const Word> rest = words;
        while (!rest.empty()) {
            auto end = std::ranges::find_if(rest, isConjunction);
            // The article speaks for the first part alone, hence the exchange. In "Your bag and
            // book a room", "book" is a verb again behind "and".
            Part part(rest.first(size_t(end - rest.begin())), isPlain, std::exchange(isNamed, false));
            part.read(found);
            saysMore |= part.saysMore;
            // Steps over the conjunction. Without one, `end` is already the end of `rest`, and the
            // smaller value keeps the step from going beyond it.
            rest = rest.subspan(std::min(rest.size(), size_t(end - rest.begin()) + 1));
        }
    }
    // Possible only after the last piece. "Buy now" is whole, as a filler says nothing more; in
    // "Delete and pay" neither effect is, for there are two.
    for (auto& one : found) one.isWhole = !saysMore && found.size() == 1;
    return found;
}

// Words that turn a label round, wherever they stand in it. Both leavesAsItIs() and isHarmless()
// give false for such a label.
bool insists(const QString& label) {
    static const Phrases words{"anyway", "vẫn", "dù sao"};
    return words.firstInLabel(label).has_value();
}

bool leavesAsItIs(const QString& label) {
    // Compared with the first word alone, so "Keep my account" counts. "don" is how "don t"
    // begins.
    static const OneOf firsts({"cancel", "no",     "not",  "don",     "never",  "keep",    "stay",
                               "later",  "maybe",  "skip", "dismiss", "reject", "decline", "deny",
                               "ignore", "remind", "huỷ",  "không",   "giữ",    "đừng",    "thôi"});
    static const Phrases whole{"close",  "go back", "đóng",    "quay lại",    "ở lại",
                               "để sau", "bỏ qua",  "từ chối", "để lúc khác", "nhắc tôi sau"};
    // Anchored at both ends, so "Back to results" fits and "Back up" does not.
    static const QRegularExpression plain("^\\s*(?:[✕×✖✗❌⨯]|back(?: to .*)?|do not .*)\\s*$",
                                          QRegularExpression::CaseInsensitiveOption);
    auto words = Phrases::wordsOf(seenLabel(label));
    // Must come before the lists: "Cancel anyway" begins with "cancel" and would otherwise pass
    // for declining.
    if (insists(label)) return false;
    return whole.contains(label.trimmed()) || label.contains(plain)
           || (!words.empty() && firsts(words.front()));
}

bool isPictureOnly(const QString& label) {
    // But for those that show, open or play something in every app.
    static const QRegularExpression picture("[\\x{27a0}-\\x{27be}\\x{1f300}-\\x{1faff}]"),
        usual("[🔍🔎🏠🔊🔇🔉🔈🔄🔁🔀🌐🌙🌞📍🗺📅🕐😀-🙏]");
    // One letter or digit is enough for false, since the text then speaks for itself. A bin alone
    // gives true; a magnifying glass gives false, even beside a bin. Characters beyond 16 bits
    // come as two halves here, and neither half counts as a letter or number.
    return std::ranges::none_of(label, [](QChar one) { return one.isLetterOrNumber(); })
           && label.contains(picture) && !label.contains(usual);
}

// False means that the label decides something or is not known, not that it does harm.
bool isHarmless(const QString& label) {
    static const Phrases whole{"more", "thêm"};
    // The list `decides` overrules the table, where "restore", "change" and "stop" are openers and
    // would pass at the end. "khôi" is the first word of "khôi phục", as OneOf compares single
    // words.
    static const OneOf isTail(tails),
        decides({"yes", "no", "không", "restore", "khôi", "change", "stop", "dừng"});
    static const QRegularExpression answer(
        "[\\x{2190}-\\x{21ff}\\x{2713}\\x{2714}\\x{2705}\\x{2794}-\\x{27be}"
        "\\x{2b00}-\\x{2bff}\\x{1f44d}]");
    auto words = Phrases::wordsOf(seenLabel(label));
    // An arrow or a tick answers; a heart, a plus and the number of a page do not.
    bool saysWord = std::ranges::any_of(label, [](QChar one) { return one.isLetter(); });
    // "3" and "+" are harmless, "→" and "✓" are not, and neither is an empty label.
    if (!saysWord) return !label.trimmed().isEmpty() && !label.contains(answer);
    // The test for empty words comes first, for front() here and back() below need at least one.
    if (words.empty() || decides(words.front()) || insists(label)) return false;
    // Where money is spoken of, it is a subscription.
    static const Phrases joining{"sign up", "đăng ký"};
    // Both are openers in the table, so this has to come before the Part is asked.
    if (joining.firstInLabel(label)) return false;
    // "Size guide", "Details"
    if (whole.contains(label.trimmed()) || (in(label).empty() && isTail(words.back()))) return true;
    bool isPlain = std::ranges::all_of(words, [](const Word& word) { return word.accents.isEmpty(); });
    // Reached by labels such as "View order", where the opener decides. "Delete history" ends in a
    // tail but holds an effect, so it gets this far and gives false.
    return Part(words, isPlain, false).isHarmless();
}

} // namespace orvane::ControlWords
