#pragma once

#include <App/Pages/PageBase.h>

/// What the user does with a film on its page, for others to hear of it. `button` is the one that he pressed, in the
/// window. What goes wrong is said in a dialog. Main thread only.
namespace Tavu {

/// To friends whom he chooses. Without any he is led to where he can invite some.
Async::Task<> RecommendAsync(PageBase& page, std::shared_ptr<TavuNet::TavuItem> item, QRectF button);

/// On one of the social networks that are linked to his account.
Async::Task<> ShareToSocialNetworkAsync(PageBase& page, std::shared_ptr<TavuNet::TavuItem> item, QRectF button);

}  // namespace Tavu
