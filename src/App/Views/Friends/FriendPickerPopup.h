#pragma once

#include "FriendItemDataSource.h"

#include <App/Controls/Tiles/SelectedItems.h>
#include <App/Popups/ModalDialog.h>

namespace Tavu {

/// Recommends a film to the chosen friends. Sending continues when the popup is closed. Main thread only.
class FriendPickerPopup : public ModalDialog<std::monostate> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(Tavu::ListModel* friends READ FriendsData CONSTANT)
    Q_PROPERTY(Tavu::SelectedItems* selected READ Selected CONSTANT)
    Q_PROPERTY(bool isSending READ IsSending NOTIFY isSendingChanged)

public:
    FriendPickerPopup(std::shared_ptr<TavuNet::TavuItem> item,
                      const std::vector<FriendItemDataSource::Person>& friends);

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Friends/FriendPickerPopup.qml"); }
    /// A click outside must not discard a selection.
    bool IsLightDismissEnabled() const override { return selected_->IsEmpty(); }

    SelectedItems* Selected() const { return selected_.get(); }
    bool IsSending() const { return isSending_; }
    /// Sends the recommendation to the chosen friends, one after the other. A failure does not stop the others.
    Q_INVOKABLE void Send();

signals:
    void isSendingChanged();

private:
    ListModel* FriendsData() const { return friends_.get(); }
    Async::Task<> SendAsync();

    const std::shared_ptr<TavuNet::TavuItem> item_;
    const std::shared_ptr<ObservableCollection<FriendItemDataSource>> friends_ =
        Async::Make<ObservableCollection<FriendItemDataSource>>();
    const std::shared_ptr<SelectedItems> selected_ = Async::Make<SelectedItems>();
    bool isSending_ = false;
};

}  // namespace Tavu
