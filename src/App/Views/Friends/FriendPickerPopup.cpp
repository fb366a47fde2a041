#include "FriendPickerPopup.h"

#include <App/Popups/FailureText.h>
#include <App/Popups/Toast.h>
#include <App/Popups/TryOrTell.h>
#include <Net/Devices/UserToken.h>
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
    if (!isSending_ && !selected_->IsEmpty())
        LogExceptionIfFaulted(TryOrTellAsync(tr("Error sending recommendation"), SendAsync()));
}

Async::Task<> FriendPickerPopup::SendAsync() {
    isSending_ = true;
    emit isSendingChanged();
    const std::vector chosen(selected_->begin(), selected_->end());
    const UserSession user;
    QStringList reached, failures;
    for (const auto& row : chosen) {
        const auto& person = static_cast<const FriendItemDataSource&>(*row);
        const QString list = person.Item()->Get("recommendationsPlaylistId");
        try {
            if (list.isEmpty()) throw TavuException(tr("%1 can’t receive recommendations.").arg(person.Username()));
            co_await ItemOperationClient(item_).RecommendAsync(list, {});
            reached << person.Username();
        } catch (const TavuException&) {
            const QString failure = FailureText();
            const bool isNamed = chosen.size() == 1 || failure.contains(person.Username());
            failures << (isNamed ? failure : tr("%1: %2").arg(person.Username(), failure));
        }
    }
    CloseByItself();
    if (!reached.isEmpty() && !user.IsOver()) Toast::Show({.content = tr("Recommended to %1").arg(reached.join(", "))});
    if (!failures.isEmpty()) throw TavuException(failures.join('\n'));
}

}  // namespace Tavu
