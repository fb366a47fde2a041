#pragma once

#include <QList>
#include <QString>

/// Which server the user sees first: the one of his choice or, while that is away, another one in its place.
namespace TavuNet {

enum class ServerAccess;

enum class ServerSearch {
    Underway,  ///< a better server may answer soon
    None,
    Over,  ///< just now, so whatever did not answer is away
};

struct PrimaryServerFacts {
    struct Candidate {
        QString id;
        ServerAccess access = {};
        bool isThisDevice = false;
    };

    QString chosen;            ///< by the user; empty before his first choice
    QString present;           ///< empty while there is none
    QList<Candidate> servers;  ///< those that may be the primary one, the best first
    ServerSearch search = ServerSearch::None;
    bool isPageOpen = false;  ///< one that the user would lose with the present server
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

/// To be asked at every change. The user's choice wins as soon as it can be reached, only what answers takes its place,
/// and nobody is led away from a page.
PrimaryServerAnswer DecidePrimaryServer(const PrimaryServerFacts& facts);

}  // namespace TavuNet
