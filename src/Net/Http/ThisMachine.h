#pragma once

#include <Async/Task.h>

#include <QHostAddress>
#include <QUrl>

/// Programs on this machine, ours among them, trust whoever asks from here. So nothing that others say leads to them:
/// no document, timeline, command or redirect, and no name that somebody lets point here. Whoever is on this machine
/// himself, like a server of the user, may lead to others on it. This is the only place that judges it. Any thread.
namespace TavuNet {

/// By a number, or by a name that this machine has given itself. Other names can lead here, too: see `CheckWayAsync`.
bool LeadsHere(const QUrl& address);

bool IsOfThisMachine(const QHostAddress& address);

/// Here, or by its number in a network that this machine is in just now.
bool IsNearby(const QUrl& address);

/// Not by a name that a stranger may have made: it is a number, or the user, his account or this machine knows it.
/// Friends choose the names of their servers themselves, and may let them lead elsewhere at any time.
bool IsWellKnown(const QUrl& address);

/// Whether the one at `sender` may send us to `address`. Players and controllers speak for no address: `{}`. Our own
/// server may name only itself, since it repeats what others said.
bool MayLeadTo(const QUrl& sender, const QUrl& address);

/// Who gets the answer to a request. Nothing is fetched for him that he could not fetch himself.
enum class Asker {
    User,
    ServerAtHome,  ///< nothing from this machine, and nothing that is only for the user
    Stranger,      ///< nothing from the home network either
};
/// What a server at this address is.
Async::Task<Asker> FindAskerAsync(QUrl server, std::stop_token token);

/// Fails when what `asker` wants must not go to `address`, by whatever name. `sender` has redirected us there; when it
/// is empty, `MayLeadTo` has judged the address, and names are left that neither the user nor the account told us. The
/// request itself takes the address from the same look-up, which Qt remembers for a minute.
Async::Task<> CheckWayAsync(Asker asker, QUrl sender, QUrl address, std::stop_token token);

}  // namespace TavuNet
