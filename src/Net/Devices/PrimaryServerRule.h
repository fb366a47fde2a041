#pragma once

#include <QList>
#include <QString>

/// Which server the user sees first: the chosen one or, while that cannot be reached, another one in its place.
namespace TavuNet {

enum class ServerAccess;

enum class ServerSearch {
    Underway,  ///< a better server may answer soon
    None,
    Over,  ///< it has just ended, so a server that did not answer cannot be reached
};

/// The most wanted first.
enum class ServerOwner {
    User,  ///< or somebody in the same home
    Others,
    ThisDevice,  ///< this application's own media server
};

struct PrimaryServerFacts {
    struct Candidate {
        QString id;
        ServerAccess access = {};
        ServerOwner owner = {};
    };

    QString chosen;            ///< id of the server that the user chose; empty before the first choice
    QString present;           ///< id of the present primary server; empty while there is none
    QList<Candidate> servers;  ///< possible primary servers, the best first
    ServerSearch search = ServerSearch::None;
    bool isPageOpen = false;       ///< the user is on a page that would close with the present server
    bool isFirstToAnswer = false;  ///< nobody chose `chosen`: it was found first
};

struct PrimaryServerAnswer {
    enum Step {
        Keep,
        StandIn,
        Return,         ///< to the user's choice
        AskForConsent,  ///< only the user's permission to use plain http is missing
    } step = Keep;
    QString server = {};

    bool operator==(const PrimaryServerAnswer&) const = default;
};

/// To be called at every change. The user's choice wins as soon as it can be reached, only a server that answers takes
/// its place, and the server does not change while the user is on one of its pages.
PrimaryServerAnswer DecidePrimaryServer(const PrimaryServerFacts& facts);

}  // namespace TavuNet
