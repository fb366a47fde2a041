#include "FriendPickerPopup.h"

#include <App/Popups/Dialogs.h>
#include <Net/Library/ItemOperationClient.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

FriendPickerPopup::FriendPickerPopup(std::shared_ptr<TavuItem> item,
                                     const std::vector<FriendItemDataSource::Person>& friends)
    : item_(std::move(item)) {
    for (const auto& person : friends) friends_->Append(Async::Make<FriendItemDataSource>(person, FriendType::Friend));
}

void FriendPickerPopup::Send() {
    if (!isSending_ && !selected_->IsEmpty()) LogExceptionIfFaulted(SendAsync());
}

Async::Task<> FriendPickerPopup::SendAsync() {
    isSending_ = true;
    emit isSendingChanged();
    emit canBeDismissedChanged();
    const std::vector chosen(selected_->begin(), selected_->end());
    QString failure;
    for (const auto& row : chosen) {
        const QString list = static_cast<const FriendItemDataSource&>(*row).Item()->Get("recommendationsPlaylistId");
        if (list.isEmpty()) continue;
        try {
            co_await ItemOperationClient(item_).RecommendAsync(list, {});
        } catch (const TavuException& exception) {
            failure = exception.what();
        }
    }
    Close();
    if (!failure.isEmpty()) co_await ShowSimpleDialogAsync(tr("Error sending recommendation"), failure);
}

}  // namespace Tavu
