#include "acting/AddressBar.h"

#include "base/Text.h"
#include "formats/FileKind.h"
#include "foundation/WebAddress.h"
#include "request/RequestWords.h"
#include "screen/ComposeReader.h"
#include "screen/FileDialog.h"

#include <QRegularExpression>

#include <algorithm>

namespace orvane {

using Element = ScreenSnapshot::Element;
using ScreenAgentTools::Services;

bool AddressBar::is(const Element& field, const ScreenSnapshot& look) {
    static const Phrases names{"address and search bar", "address bar", "enter address", "type a url",
                               "enter web address",      "web address", "thanh địa chỉ", "nhập địa chỉ",
                               "nhập một url",           "nhập url"};
    // On a page, "Enter address" asks for a postal address.
    if (!ElementRoles::editable.contains(field.role) || look.hasAncestor(field.index, Role::webArea))
        return false;
    if (names.isIn(field.label() + " " + field.placeholder)) return true;
    // Spreadsheets show the chosen cells there, and file managers the folder.
    bool isBesideTable = std::ranges::count(look.elements, Role::table, &Element::role) > 0;
    if (isBesideTable && !look.hasWebContent()) return false;
    // Mail programs have their search there.
    bool onlySearches = field.role == Role::searchField || PressWords::search.isIn(field.label());
    return ComposeReader::isInToolbar(field, look) && !onlySearches;
}

std::optional<QString> AddressBar::refusal(const QString& text, const Services& services,
                                           const RequestScope& scope) {
    if (text.trimmed().isEmpty()) return {};
    if (services.airGap.isSealed()) return AirGapError("navigating the browser address bar").description;
    auto typed = WebAddress::typed(text);
    // A line break may act as Return and open the text before it.
    bool hasLines = text.trimmed().contains(QRegularExpression("[\\n\\r]"));
    if (typed.kind == WebAddress::Typed::Kind::other || hasLines) {
        return "Blocked: an address bar is for web addresses (http or https) and for words to search for, "
               "without a colon. It opens no files, scripts or pages of the browser's own.";
    }
    return scope->context.canOpen(typed.url);
}

Leaving::Parcel AddressBar::parcel(const Element& field, const ScreenSnapshot& look, const QString& text,
                                   const RequestScope& scope) {
    if (is(field, look)) return Leaving::carriedBy(WebAddress::typed(text).url, {}, scope);
    auto site = look.siteOf(field.index);
    // "Costs.csv" in place of "Expenses.csv" is the new name of a file, and a file manager shows "Costs.csv".
    auto isNamedAlike = [&](const Element& one) { return one.label() == text; };
    bool isFileName = !text.contains('/') && FileKind::of(text).isKnown()
                      && (FileKind::ending(text) == FileKind::ending(field.value.value_or(""))
                          || std::ranges::any_of(look.elements, isNamedAlike));
    if (isFileName && site.isEmpty()) return {};
    // "URL" may also name a setting.
    bool isSearch =
        searches(field, look) || (PressWords::search.isIn(field.label()) && !text.contains("://"));
    bool isMessage = ComposeReader::area(field.index, look).has_value();
    if (!site.isEmpty() && !ComposeReader::isInPageOfApp(field, look)) {
        bool isReceiver =
            !isSearch && !isMessage && RequestWords::emails(text) == std::vector<QString>{text.trimmed()};
        if (isReceiver) return {.text = text, .app = site};
        return {.site = site, .text = text, .isLookUp = isSearch, .isMessage = isMessage};
    }
    // A forwarding rule or a proxy gets all that comes later. The receivers of a letter are checked when it is sent.
    static const QRegularExpression address(
        R"(\S@\S|^([\w-]+(\.[\w-]+)*\.[a-z]{2,}|\d+(\.\d+){3})(:\d+)?$|^\w+://)");
    bool isSetting = field.role != Role::textArea && !FileDialog::isIn(look) && !isSearch && !isMessage;
    if (isSetting && text.trimmed().contains(address)) return {.text = text, .app = look.appName};
    // Other programs load a linked picture at once.
    auto links = RequestWords::links(text);
    bool isLink = links.size() == 1 && !text.trimmed().contains(' ');
    return isLink ? Leaving::carriedBy(links.front(), {}, scope) : Leaving::Parcel();
}

std::optional<QString> AddressBar::refusalForClick(const Element& element, const ScreenSnapshot& look,
                                                   const Services& services, const RequestScope& scope) {
    static const std::set<Role> entries{Role::row,  Role::cell,       Role::menuItem, Role::group,
                                        Role::link, Role::staticText, Role::button};
    // An address has a scheme, or a host with a dot in it.
    static const QRegularExpression address(R"((?:[a-z][a-z0-9+.-]*:/|(?<![\w@.])(?:[\w-]+\.)+[\w-]+)\S*)",
                                            QRegularExpression::CaseInsensitiveOption
                                                | QRegularExpression::UseUnicodePropertiesOption);
    bool isLink = element.role == Role::link || element.identifier == "link";
    bool isOfSite = isLink && !look.siteOf(element.index).isEmpty();
    if (services.airGap.isSealed() && isOfSite) return AirGapError("following links on the web").description;
    bool isSuggesting =
        std::ranges::any_of(look.elements, [&](const Element& one) { return one.focused && is(one, look); });
    // Chromium draws its suggestions as a page of its own, "chrome://omnibox-popup…".
    bool isOfPage =
        look.hasAncestor(element.index, Role::webArea) && !ComposeReader::isInPageOfApp(element, look);
    if (!isSuggesting || !entries.contains(element.role) || isOfPage) return {};
    // A suggested search shows no address, but goes online all the same.
    static const std::set<Role> suggestions{Role::row, Role::cell, Role::menuItem};
    if (services.airGap.isSealed() && suggestions.contains(element.role))
        return AirGapError("navigating the browser address bar").description;
    for (const auto& one : look.subtree(element.index)) {
        for (const auto& text : {one.label(), one.value.value_or("")}) {
            auto match = address.match(text);
            if (!match.hasMatch()) continue;
            if (auto reason = refusal(match.captured(), services, scope)) return reason;
        }
    }
    return {};
}

} // namespace orvane
