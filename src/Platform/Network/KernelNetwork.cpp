#include "KernelNetwork.h"

#include <QFile>
#include <QHostInfo>
#include <QNetworkInterface>
#include <QScopeGuard>
#include <QSocketNotifier>

#include <linux/inet_diag.h>
#include <linux/netlink.h>
#include <linux/rtnetlink.h>
#include <linux/sock_diag.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <tuple>

namespace Platform {

namespace {

QList<QStringList> Rows(const QString& path) {
    QFile file(path);
    QList<QStringList> rows;
    if (!file.open(QIODevice::ReadOnly)) return rows;
    for (const QByteArray& row : file.readAll().split('\n')) rows << QString::fromLatin1(row.simplified()).split(' ');
    return rows;
}

/// The metric of each interface that has a default route; the system prefers the lowest.
QHash<QString, uint> DefaultRoutes() {
    QHash<QString, uint> metrics;
    const auto add = [&](const QString& interface, uint metric) {
        metrics[interface] = std::min(metric, metrics.value(interface, metric));
    };
    for (const QStringList& row : Rows("/proc/net/route"))  // interface, destination, …, metric, mask, …
        if (row.size() > 7 && row[1] == "00000000" && row[7] == "00000000") add(row[0], row[6].toUInt());
    for (const QStringList& row : Rows("/proc/net/ipv6_route"))  // destination, its length, …, metric, …, interface
        if (row.size() > 9 && row[0] == QString(32, '0') && row[1] == "00") add(row[9], row[5].toUInt(nullptr, 16));
    return metrics;
}

int TypeOf(const QNetworkInterface& interface) {
    QFile file(QStringLiteral("/sys/class/net/%1/uevent").arg(interface.name()));
    const QByteArray facts = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    if (facts.contains("DEVTYPE=wlan")) return InterfaceType::WiFi;
    if (facts.contains("DEVTYPE=wwan")) return InterfaceType::Cellular;
    return interface.type() == QNetworkInterface::Ethernet ? InterfaceType::Ethernet : InterfaceType::Other;
}

/// An interface that has only a link-local address is not in use.
bool IsInUse(const QNetworkInterface& interface) {
    const auto flags = interface.flags();
    const auto addresses = interface.addressEntries();
    return flags.testFlags(QNetworkInterface::IsUp | QNetworkInterface::IsRunning) &&
           !flags.testFlag(QNetworkInterface::IsLoopBack) &&
           std::any_of(addresses.begin(), addresses.end(), [](const auto& entry) { return !entry.ip().isLinkLocal(); });
}

struct Endpoint {
    QHostAddress address;
    quint16 port = 0;
};

/// The user whose socket is connected from `own` to `other`, or listens at `own` when there is no `other`.
std::optional<uid_t> OwnerOfSocket(const Endpoint& own, const Endpoint& other = {}) {
    struct {
        nlmsghdr header{.nlmsg_len = sizeof header + sizeof request,
                        .nlmsg_type = SOCK_DIAG_BY_FAMILY,
                        .nlmsg_flags = NLM_F_REQUEST};
        inet_diag_req_v2 request{.sdiag_family = AF_INET, .sdiag_protocol = IPPROTO_TCP};
    } question;
    auto& id = question.request.id;
    const auto set = [&question](const Endpoint& end, auto& port, auto& address) {
        port = htons(end.port);
        if (end.address.protocol() == QAbstractSocket::IPv6Protocol) {
            const Q_IPV6ADDR ipv6 = end.address.toIPv6Address();
            question.request.sdiag_family = AF_INET6;
            std::memcpy(&address, &ipv6, sizeof ipv6);
        } else {
            address[0] = htonl(end.address.toIPv4Address());
        }
    };
    set(own, id.idiag_sport, id.idiag_src);
    set(other, id.idiag_dport, id.idiag_dst);
    std::ranges::fill(id.idiag_cookie, INET_DIAG_NOCOOKIE);
    struct {
        nlmsghdr header;
        inet_diag_msg socket;
        std::array<char, 1024> rest;
    } answer{};

    const int socket = ::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_SOCK_DIAG);
    if (socket < 0) return std::nullopt;
    const auto close = qScopeGuard([socket] { ::close(socket); });
    const bool isAnswered = ::send(socket, &question, sizeof question, 0) == sizeof question &&
                            ::recv(socket, &answer, sizeof answer, 0) >= ssize_t(offsetof(decltype(answer), rest));
    if (!isAnswered || answer.header.nlmsg_type != SOCK_DIAG_BY_FAMILY) return std::nullopt;
    return answer.socket.idiag_uid;
}

bool IsUsOrSystem(uid_t user) {
    // The user ids that systemd and the distributions give to services.
    const bool isService = user < 1000 || (user >= 61184 && user <= 65519);
    return isService || user == ::getuid();
}

}  // namespace

NetworkState ReadKernelNetwork() {
    NetworkState state;
    state.hostNames << QHostInfo::localHostName();
    if (const QString domain = QHostInfo::localDomainName(); !domain.isEmpty())
        state.hostNames << state.hostNames.first() + '.' + domain;

    const auto routes = DefaultRoutes();
    // Interfaces with a route to the internet come first, then real interfaces before the tunnels that run over them.
    std::optional<std::tuple<bool, bool, uint>> best;
    for (const QNetworkInterface& interface : QNetworkInterface::allInterfaces()) {
        const bool isConnected = interface.flags().testFlags(QNetworkInterface::IsUp | QNetworkInterface::IsRunning);
        for (const QNetworkAddressEntry& entry : interface.addressEntries()) {
            QHostAddress address = entry.ip();
            address.setScopeId({});
            state.hostNames << address.toString();
            if (isConnected && !address.isLinkLocal()) state.subnets.emplaceBack(address, entry.prefixLength());
        }
        const int type = TypeOf(interface);
        state.hasCellularAdapter |= type == InterfaceType::Cellular;
        if (!IsInUse(interface)) continue;
        const bool hasRoute = routes.contains(interface.name());
        const std::tuple rank(!hasRoute, type == InterfaceType::Other, routes.value(interface.name()));
        if (best && *best <= rank) continue;
        best = rank;
        state.internetConnection = ConnectionProfile{
            .interfaceType = type,
            .connectivity = hasRoute ? ConnectivityLevel::InternetAccess : ConnectivityLevel::LocalAccess,
        };
    }
    return state;
}

void FollowKernelNetwork(QObject* receiver, std::function<void()> changed) {
    const int socket = ::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_ROUTE);
    if (socket < 0) return;
    auto* notifier = new QSocketNotifier(socket, QSocketNotifier::Read, receiver);
    QObject::connect(notifier, &QObject::destroyed, [socket] { ::close(socket); });
    QObject::connect(notifier, &QSocketNotifier::activated, receiver, [socket, changed = std::move(changed)] {
        std::array<char, 8192> message;  // only that something changed matters, not what
        while (::recv(socket, message.data(), message.size(), 0) > 0) {
        }
        changed();
    });
    sockaddr_nl address{};
    address.nl_family = AF_NETLINK;
    address.nl_groups = RTMGRP_LINK | RTMGRP_IPV4_IFADDR | RTMGRP_IPV6_IFADDR | RTMGRP_IPV4_ROUTE | RTMGRP_IPV6_ROUTE;
    ::bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address);
}

int CountUdpSockets(quint16 port) {
    const auto isThere = [ending =
                              QStringLiteral(":%1").arg(port, 4, 16, QChar('0')).toUpper()](const QStringList& row) {
        return row.size() > 1 && row[1].endsWith(ending);  // "0100007F:7E9E"
    };
    const auto rows = Rows("/proc/net/udp") + Rows("/proc/net/udp6");
    return int(std::ranges::count_if(rows, isThere));
}

bool IsPortOfUsOrSystem(const QHostAddress& address, quint16 port) {
    const auto owner = OwnerOfSocket({address, port});
    return owner && IsUsOrSystem(*owner);
}

bool IsClientOfAnotherUser(const QHostAddress& address, quint16 clientPort, quint16 serverPort) {
    const auto owner = OwnerOfSocket({address, clientPort}, {address, serverPort});
    return owner && !IsUsOrSystem(*owner);
}

}  // namespace Platform
