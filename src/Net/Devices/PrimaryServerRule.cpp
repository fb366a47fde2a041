#include "PrimaryServerRule.h"

#include "ConnectionRules.h"

#include <algorithm>

namespace TavuNet {

namespace {

using PossibleServer = PrimaryServerFacts::Candidate;

bool IsMissingConsent(const PossibleServer& server) {
    return server.access == ServerAccess::NeedsConsent || server.access == ServerAccess::InsecureNotAllowed ||
           server.access == ServerAccess::InsecureDeclined;
}

bool IsThisDevice(const PossibleServer& server) { return server.owner == ServerOwner::ThisDevice; }

/// Null when there is none.
template <class Condition>
const PossibleServer* FirstOf(const PrimaryServerFacts& facts, Condition condition) {
    const auto found = std::ranges::find_if(facts.servers, condition);
    return found == facts.servers.end() ? nullptr : &*found;
}

const PossibleServer* Find(const PrimaryServerFacts& facts, const QString& id) {
    return FirstOf(facts, [&](const PossibleServer& server) { return server.id == id; });
}

/// The server that only the user's consent is missing for. There is none while one that is as good may still open
/// without consent. And nobody gives up security for a friend's server because their own is asleep.
const PossibleServer* FindClosed(const PrimaryServerFacts& facts) {
    const auto* closed = FirstOf(facts, IsMissingConsent);
    const auto isPreferred = [&](const PossibleServer& server) {
        const bool mayOpen = server.access == ServerAccess::Untested || server.access == ServerAccess::NeedsRelay;
        return server.owner < closed->owner || (server.owner == closed->owner && mayOpen);
    };
    return closed && !FirstOf(facts, isPreferred) ? closed : nullptr;
}

/// The best server that can be reached. This device is chosen only when no other server is to be expected.
const PossibleServer* FindStandIn(const PrimaryServerFacts& facts, bool isAnyChosen) {
    const auto isReachable = [&](const PossibleServer& server) {
        // Open a relay only when the user has not chosen any server, and not for one that just stands in.
        return !IsThisDevice(server) &&
               (server.access == ServerAccess::Open || (server.access == ServerAccess::NeedsRelay && !isAnyChosen));
    };
    if (const auto* server = FirstOf(facts, isReachable)) return server;
    const auto isExpected = [](const PossibleServer& server) {
        return !IsThisDevice(server) && server.access == ServerAccess::Untested;
    };
    const bool isAnyExpected = FindClosed(facts) || FirstOf(facts, isExpected);
    if (!facts.present.isEmpty() || facts.search != ServerSearch::Over || isAnyExpected) return nullptr;
    return FirstOf(facts, [](const PossibleServer& server) {
        return IsThisDevice(server) && server.access == ServerAccess::Open;
    });
}

}  // namespace

PrimaryServerAnswer DecidePrimaryServer(const PrimaryServerFacts& facts) {
    using enum PrimaryServerAnswer::Step;
    const PossibleServer* chosen = Find(facts, facts.chosen);
    const PossibleServer* present = Find(facts, facts.present);
    const bool hasPresent = !facts.present.isEmpty();
    const bool isOpen = present && present->access == ServerAccess::Open;

    const auto isOwn = [&](const PossibleServer& server) {
        return server.access == ServerAccess::Open && server.owner < chosen->owner;
    };
    const auto* own = chosen && facts.isFirstToAnswer ? FirstOf(facts, isOwn) : nullptr;
    if (isOpen && present == chosen && !own) return {};
    if (hasPresent && facts.isPageOpen) return {};
    if (own) return {Return, own->id};
    if (chosen && (chosen->access == ServerAccess::Open || (chosen->access == ServerAccess::NeedsRelay && !hasPresent)))
        return {Return, chosen->id};
    if (present && present == chosen && present->access == ServerAccess::NeedsRelay) return {};  // its relay opens next
    const bool isThisDevice = present && IsThisDevice(*present);
    if (isOpen && !isThisDevice) return {};
    if (chosen && IsMissingConsent(*chosen)) {
        const bool isReplaceable = chosen->access == ServerAccess::InsecureDeclined && !isOpen && !facts.isPageOpen;
        const auto* standIn = isReplaceable ? FindStandIn(facts, true) : nullptr;
        return standIn ? PrimaryServerAnswer{StandIn, standIn->id} : PrimaryServerAnswer{AskForConsent, chosen->id};
    }
    if (isOpen && chosen) return {};  // the user goes on with this device until the chosen server is back

    // A lost server may be back in a moment, so replace it only after a search has missed it.
    const bool isAnyMissed = chosen || (hasPresent && !isThisDevice);
    const bool isPatient = isAnyMissed ? facts.search != ServerSearch::Over : facts.search == ServerSearch::Underway;
    const auto* standIn = FindStandIn(facts, chosen != nullptr);
    const auto* closed = hasPresent && !isThisDevice ? nullptr : FindClosed(facts);
    // The first choice lasts, so it is the user's own server even if a friend's needs no consent.
    const bool isOwnClosed = closed && !chosen && standIn && closed->owner < standIn->owner &&
                             closed->access != ServerAccess::InsecureDeclined;
    if (standIn && !isOwnClosed)
        return isPatient || (chosen && facts.isPageOpen) ? PrimaryServerAnswer()
                                                         : PrimaryServerAnswer{StandIn, standIn->id};
    return closed ? PrimaryServerAnswer{AskForConsent, closed->id} : PrimaryServerAnswer();
}

}  // namespace TavuNet
