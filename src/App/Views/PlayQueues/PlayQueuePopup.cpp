#include "PlayQueuePopup.h"

#include <App/Pages/PageBase.h>

namespace Tavu {

PlayQueuePopup::PlayQueuePopup(PageBase& page, PlayQueue::Item playlist) : playlist_(std::move(playlist)) {
    list_->SetPage(&page);
    connect(&page, &QObject::destroyed, list_.get(), [list = list_.get()] { list->SetPage(nullptr); });
    list_->SetProgressBar(progressBar_);
    connect(list_.get(), &PlayQueuePageDataSource::finished, this, &PlayQueuePopup::Close);
}

void PlayQueuePopup::OnPopupOpening() {
    list_->PageAndSubPageScope();  // from now on the list follows changes of its items
    list_->Load(playlist_);
}

}  // namespace Tavu
