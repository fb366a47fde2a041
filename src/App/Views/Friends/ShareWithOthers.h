#pragma once

#include <App/Pages/PageBase.h>

/// Commands on a film's page for telling other people about it. `button` is the rectangle of the clicked button in
/// window coordinates. Failures are shown in a dialog. Main thread only.
namespace Tavu {

/// Recommends the item to friends. A user without friends is taken to the page where they can be invited.
Async::Task<> RecommendAsync(PageBase& page, std::shared_ptr<TavuNet::TavuItem> item, QRectF button);

/// Posts a message about the item on a social network that is linked to the user's account.
Async::Task<> ShareToSocialNetworkAsync(PageBase& page, std::shared_ptr<TavuNet::TavuItem> item, QRectF button);

}  // namespace Tavu
