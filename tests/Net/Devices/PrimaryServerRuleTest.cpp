#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/PrimaryServerRule.h>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(PrimaryServerRule, FollowsTheUsersChoiceAndLeadsNobodyAway) {
    using enum ServerAccess;
    using enum PrimaryServerAnswer::Step;
    using enum ServerSearch;
    enum Page { AtHome, OnPage };
    // The user's own "moon", a friend's "barn", and "self", which is this device. The best comes first.
    const struct {
        const char* when;
        const char* chosen;
        const char* present;
        ServerAccess moon, barn;
        ServerSearch search;
        Page page;
        PrimaryServerAnswer answer;
    } cases[] = {
        {"all is well", "moon", "moon", Open, Open, Over, AtHome, {}},
        {"his server is away at the start", "moon", "moon", Unreachable, Open, Underway, AtHome, {}},
        {"and a search has missed it", "moon", "moon", Unreachable, Open, Over, AtHome, {StandIn, "barn"}},
        {"while he reads a film's page", "moon", "moon", Unreachable, Open, Over, OnPage, {}},
        {"and the friend's cannot be reached either", "moon", "moon", Unreachable, NeedsRelay, Over, AtHome, {}},
        {"it was lost a moment ago", "moon", "moon", Unreachable, Open, None, AtHome, {}},
        {"it comes back", "moon", "barn", Open, Open, None, AtHome, {Return, "moon"}},
        {"and the one in its place has gone", "moon", "barn", Open, Unreachable, None, AtHome, {Return, "moon"}},
        {"while he is on a page of that", "moon", "barn", Open, Open, None, OnPage, {}},
        {"during a search", "moon", "barn", Open, Open, Underway, AtHome, {Return, "moon"}},
        {"he goes on with this device meanwhile", "moon", "self", Unreachable, Open, Over, AtHome, {}},
        {"until it is back", "moon", "self", Open, Open, None, AtHome, {Return, "moon"}},
        {"this device is his choice", "self", "self", Open, Open, Over, AtHome, {}},
        {"only his consent is missing",
         "moon",
         "moon",
         InsecureNotAllowed,
         Open,
         Over,
         AtHome,
         {AskForConsent, "moon"}},
        {"which he does not give", "moon", "moon", InsecureDeclined, Open, None, AtHome, {StandIn, "barn"}},
        {"and there is no other", "moon", "moon", InsecureDeclined, Untested, None, AtHome, {AskForConsent, "moon"}},
        {"a relay leads there", "moon", "", NeedsRelay, Open, Over, AtHome, {Return, "moon"}},
        {"and will be opened next", "moon", "moon", NeedsRelay, Open, Over, AtHome, {}},

        {"the first start", "", "", Untested, Untested, Underway, AtHome, {}},
        {"finds a server", "", "", Open, Open, Underway, AtHome, {}},
        {"and takes the best", "", "", Open, Open, None, AtHome, {StandIn, "moon"}},
        {"also over a relay", "", "", NeedsRelay, Unreachable, None, AtHome, {StandIn, "moon"}},
        {"finds nothing", "", "", Unreachable, Unreachable, Over, AtHome, {StandIn, "self"}},
        {"has yet to look", "", "", Unreachable, Unreachable, None, AtHome, {}},
        {"finds one that answers late", "", "", Untested, Unreachable, Over, AtHome, {}},
        {"finds one without a certificate",
         "",
         "",
         InsecureNotAllowed,
         Unreachable,
         Underway,
         AtHome,
         {AskForConsent, "moon"}},
        {"finds a friend's without one first", "", "", Untested, InsecureNotAllowed, Underway, AtHome, {}},
        {"finds only the friend's", "", "", Unreachable, InsecureNotAllowed, Over, AtHome, {StandIn, "self"}},
        {"finds a friend's with one first", "", "", InsecureNotAllowed, Open, None, AtHome, {AskForConsent, "moon"}},
        {"who says no", "", "", InsecureDeclined, Open, None, AtHome, {StandIn, "barn"}},
        {"a server is switched on later", "", "self", Open, Unreachable, None, AtHome, {StandIn, "moon"}},
        {"one without a certificate",
         "",
         "self",
         InsecureNotAllowed,
         Unreachable,
         None,
         AtHome,
         {AskForConsent, "moon"}},
        {"while he sees what he took along", "", "self", Open, Unreachable, None, OnPage, {}},

        {"his server has gone for good", "attic", "", Open, Open, None, AtHome, {StandIn, "moon"}},
        {"another user has no server yet", "moon", "", Unreachable, Open, None, AtHome, {}},
        {"a friend's waits for consent", "moon", "moon", Unreachable, InsecureNotAllowed, Over, AtHome, {}},
    };
    for (const auto& c : cases) {
        const PrimaryServerFacts facts{.chosen = c.chosen,
                                       .present = c.present,
                                       .servers = {{"moon", c.moon, ServerOwner::User},
                                                   {"barn", c.barn, ServerOwner::Others},
                                                   {"self", Open, ServerOwner::ThisDevice}},
                                       .search = c.search,
                                       .isPageOpen = c.page == OnPage};
        const auto answer = DecidePrimaryServer(facts);
        EXPECT_EQ(answer, c.answer) << c.when << ": " << answer.step << ' ' << answer.server.toStdString();
    }
}

TEST(PrimaryServerRule, GivesWayToTheUsersOwnServerUntilTheUserHasChosen) {
    using enum ServerAccess;
    PrimaryServerFacts facts{
        .chosen = "barn",
        .present = "barn",
        .servers = {{"moon", Untested, ServerOwner::User}, {"barn", Open, ServerOwner::Others}},
        .isFirstToAnswer = true,
    };
    EXPECT_EQ(DecidePrimaryServer(facts), PrimaryServerAnswer());
    facts.servers[0].access = Open;
    EXPECT_EQ(DecidePrimaryServer(facts), (PrimaryServerAnswer{PrimaryServerAnswer::Return, "moon"}));
    facts.isPageOpen = true;
    EXPECT_EQ(DecidePrimaryServer(facts), PrimaryServerAnswer());
    facts.isPageOpen = false;
    facts.isFirstToAnswer = false;
    EXPECT_EQ(DecidePrimaryServer(facts), PrimaryServerAnswer()) << "the user chose the friend's";
}
