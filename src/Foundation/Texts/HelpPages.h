#pragma once

#include <QUrl>

namespace Tavu {

/// Pages in the web where people learn more, or say what they think. They are settings of the installation; one that it
/// does not name is empty, and nobody is offered it. Main thread only.
struct HelpPages {
    QUrl feedback;
    QUrl relay;                   ///< why a film looks worse when it takes a detour
    QUrl dnsRebindingProtection;  ///< how to tell a router to let us through
    QUrl accountWebSite;          ///< its pages are where people change their account
    QUrl store;                   ///< where people rate Tavu
};
inline HelpPages helpPages;

}  // namespace Tavu
