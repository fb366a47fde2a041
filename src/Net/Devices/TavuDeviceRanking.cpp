#include "Addresses.h"
#include "ConnectionRules.h"
#include "TavuDevice.h"

#include <Net/Tools/ComparisonSortHelper.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/TavuTrace.h>

namespace TavuNet {

namespace {

/// Only the primary server is used through a relay.
bool IsRelayOfAnother(const TavuConnection& connection) {
    return connection.type == TavuConnectionType::Relay && connection.Device() &&
           TavuServerManager::Current()->PrimaryServer() != connection.Device();
}

/// Whether `untested` may well be better than `available`, which works.
bool IsWorthWaitingFor(const TavuConnection& untested, const TavuConnection& available) {
    if (!IsSecure(untested)) return false;
    return !IsSecure(available) ||
           (untested.type == TavuConnectionType::Local && available.type != TavuConnectionType::Local);
}

std::partial_ordering Compare(const TavuConnection& a, const TavuConnection& b, const TavuConnection* active,
                              bool preferLocal, TavuDevice::Loopback loopback) {
    using namespace ComparisonSortHelper;
    const auto isHopeful = [](const TavuConnection& c) { return IsAvailableOrUntested(c.State()); };
    if (const auto order = PreferTrue(a, b, isHopeful); order != 0) return order;
    const auto isForbidden = [](const TavuConnection& c) { return c.Device() && IsForbidden(*c.Device(), c); };
    if (const auto order = PreferTrue(b, a, isForbidden); order != 0) return order;
    if (const auto order = PreferTrue(b, a, IsRelayOfAnother); order != 0) return order;

    const auto isAvailable = [](const TavuConnection& c) { return c.State() == ConnectionState::Available; };
    if (const auto order = PreferTrue(a, b, isAvailable); order != 0) {
        const bool isWorthIt = order < 0 ? IsWorthWaitingFor(b, a) : IsWorthWaitingFor(a, b);
        return isWorthIt ? 0 <=> order : order;
    }

    const auto type = [](const TavuConnection& c) { return static_cast<int>(c.type); };
    if (preferLocal)
        if (const auto order = PreferLower(a, b, type); order != 0) return order;
    // On another device, an address on this machine does not count as secure.
    const auto isSecure = [loopback](const TavuConnection& c) {
        return loopback == TavuDevice::Loopback::Last ? IsHttpsScheme(c.address) : IsSecure(c);
    };
    if (const auto order = PreferTrue(a, b, isSecure); order != 0) return order;
    const auto isRelay = [](const TavuConnection& c) { return c.type == TavuConnectionType::Relay; };
    if (const auto order = PreferTrue(b, a, isRelay); order != 0) return order;
    if (a.type != b.type) return PreferHigher(a, b, type);

    const auto isLoopback = [](const TavuConnection& c) { return c.address.host() == "127.0.0.1"; };
    if (const auto order =
            loopback == TavuDevice::Loopback::First ? PreferTrue(a, b, isLoopback) : PreferTrue(b, a, isLoopback);
        order != 0)
        return order;
    const auto isActive = [&](const TavuConnection& c) { return &c == active; };
    if (const auto order = PreferTrue(a, b, isActive); order != 0) return order;
    return PreferTrue(a, b, [](const TavuConnection& c) { return c.origin == ConnectionOrigin::Manual; });
}

}  // namespace

std::partial_ordering TavuDevice::CompareConnections(const char* caller, const Connection& a, const Connection& b,
                                                     bool preferLocal, Loopback loopback) const {
    const auto order = a && b && a != b ? Compare(*a, *b, activeConnection_.get(), preferLocal, loopback)
                                        : std::partial_ordering((b != nullptr) <=> (a != nullptr));
    if (TavuTrace::Level() >= TavuEventLevel::Debug) {  // a frequent call
        const auto address = [](const Connection& c) { return c ? SafeToString(c->address) : QString(); };
        const auto state = [](const Connection& c) { return c ? EnumName(c->State()) : "<null>"; };
        Log(caller).Debug("Comparing {0} connections with preferLocal={1}: {2} ({3}) vs {4} ({5}) = {6}", name,
                          preferLocal, address(a), state(a), address(b), state(b),
                          order < 0   ? -1
                          : order > 0 ? 1
                                      : 0);
    }
    return order;
}

}  // namespace TavuNet
