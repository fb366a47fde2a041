#pragma once

#include "NetworkInformation.h"

#include <functional>

class QHostAddress;

namespace Platform {

/// The network as the kernel sees it, without any service: a default route counts as access to the internet. Can block
/// for a moment while a network interface goes up or down.
NetworkState ReadKernelNetwork();

/// Calls `changed` on the thread of `receiver` after each change of an interface, an address or a route.
void FollowKernelNetwork(QObject* receiver, std::function<void()> changed);

/// The number of UDP sockets at `port`, of this program and of others.
int CountUdpSockets(quint16 port);

/// Whether the program that listens at this port, at an IPv4 address of this machine, belongs to this user or is a
/// service of the system. Another user of the machine could listen there, too. Takes some microseconds.
bool IsPortOfUsOrSystem(const QHostAddress& address, quint16 port);

/// Whether the client of a connection within this machine, with `address` at both ends, is a program of another user.
/// False when the kernel cannot tell. Takes some microseconds.
bool IsClientOfAnotherUser(const QHostAddress& address, quint16 clientPort, quint16 serverPort);

}  // namespace Platform
