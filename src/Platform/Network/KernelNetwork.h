#pragma once

#include "NetworkInformation.h"

#include <functional>

class QHostAddress;

namespace Platform {

/// The network as the kernel sees it, without any service: whoever has a default route is taken to reach the internet.
/// Can stall for a moment while a line goes up or down.
NetworkState ReadKernelNetwork();

/// Calls `changed` on the thread of `receiver` after each change of a line, an address or a route.
void FollowKernelNetwork(QObject* receiver, std::function<void()> changed);

/// How many sockets there are at `port` for datagrams, of this program and of others.
int CountUdpSockets(quint16 port);

/// Whether a program of this user or a service of the system listens there, at an IPv4 address of this machine. Anybody
/// else who uses it may do so, too. Takes some microseconds.
bool IsPortOfUsOrSystem(const QHostAddress& address, quint16 port);

/// Whether the client of a connection within this machine, at `address` on both ends, is a program of another person
/// who uses it. False when the kernel does not tell. Takes some microseconds.
bool IsClientOfAnotherUser(const QHostAddress& address, quint16 clientPort, quint16 serverPort);

}  // namespace Platform
