#pragma once

#include <Async/Task.h>
#include <Net/Model/TavuItem.h>

class QKeyEvent;

/// What the pages of artists and albums have in common.
namespace Tavu {

class PageBase;

/// The video that the server of `item` has there. What goes wrong is told in a dialog.
Async::Task<> PlayVideoAtAsync(PageBase& page, std::shared_ptr<TavuNet::TavuItem> item, QString address,
                               QString origin);
bool IsPlayAllKey(const QKeyEvent& event);

}  // namespace Tavu
