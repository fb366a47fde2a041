#pragma once

#include "PlayQueuePageDataSource.h"

#include <App/Popups/ModalDialog.h>

#include <variant>

namespace Tavu {

class PageBase;

/// A popup with the play queue or a playlist. What the user chooses in it plays on the page below.
///
///     co_await Async::Make<PlayQueuePopup>(page)->ShowAsync(page.PageScope().Token());
class PlayQueuePopup : public ModalDialog<std::monostate> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(Tavu::PlayQueuePageDataSource* list READ List CONSTANT)
    Q_PROPERTY(Tavu::ReferenceCountedProgressBar* progressBar READ ProgressBar CONSTANT)

public:
    /// Without a playlist, the popup shows the present queue.
    explicit PlayQueuePopup(PageBase& page, PlayQueue::Item playlist = nullptr);

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/PlayQueues/PlayQueuePopup.qml"); }
    bool IsLightDismissEnabled() const override { return true; }
    PlayQueuePageDataSource* List() const { return list_.get(); }

protected:
    void OnPopupOpening() override;

private:
    ReferenceCountedProgressBar* ProgressBar() const { return progressBar_.get(); }

    const PlayQueue::Item playlist_;
    const std::shared_ptr<ReferenceCountedProgressBar> progressBar_ = Async::Make<ReferenceCountedProgressBar>();
    const std::shared_ptr<PlayQueuePageDataSource> list_ = Async::Make<PlayQueuePageDataSource>();
};

}  // namespace Tavu
