#pragma once

#include <QUrl>

namespace Tavu {

/// Web pages for help and feedback. They are settings of the installation; a page that it does not name is empty, and
/// is not offered to the user. Main thread only.
struct HelpPages {
    QUrl feedback;
    QUrl relay;                   ///< why a film looks worse over a relayed connection
    QUrl dnsRebindingProtection;  ///< how to keep a router from blocking us by its DNS rebinding protection
    QUrl accountWebSite;          ///< where users change their account
    QUrl store;                   ///< where users rate Tavu
};
inline HelpPages helpPages;

}  // namespace Tavu
