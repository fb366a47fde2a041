#pragma once

#include "Dialogs.h"
#include "FailureText.h"

#include <App/Binding/ProgressBarScope.h>
#include <Net/Devices/UserToken.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

/// Awaits work that the user has started, and shows a dialog with the reason when it fails, unless another user has
/// signed in meanwhile. True when the work succeeded.
///
///     const auto friends = MyTavuFriendClient().GetFriendsAsync();
///     if (co_await TryOrTellAsync(tr("Error reading friends list"), friends, page.ProgressBar())) Show(friends.Get());
template <class T>
Async::Task<bool> TryOrTellAsync(QString title, Async::Task<T> work,
                                 std::shared_ptr<ReferenceCountedProgressBar> progressBar = nullptr) {
    const TavuNet::UserSession user;
    QString failure;
    try {
        const ProgressBarScope busy(std::move(progressBar));
        co_await work;
        co_return true;
    } catch (const std::runtime_error& exception) {
        if (TavuNet::IsOperationCanceledException(std::current_exception())) throw;
        failure = FailureText();
        TavuNet::Log("TryOrTell")
            .Error("{0} ({1}): {2}", title, TavuNet::GetInnerExceptionChainText(std::current_exception()),
                   exception.what());
    }
    if (!user.IsOver()) co_await ShowSimpleDialogAsync(title, failure);
    co_return false;
}

}  // namespace Tavu
