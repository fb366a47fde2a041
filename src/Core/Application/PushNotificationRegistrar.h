#pragma once

#include "ApplicationBehavior.h"

#include <Async/Task.h>
#include <Platform/Desktop/PushChannel.h>

namespace Tavu {

/// Registers for push notifications, and refreshes the sync list when one says that an item has changed. Without a push
/// service, it asks the servers regularly instead.
class PushNotificationRegistrar : public ApplicationBehavior, public Async::Object {
public:
    /// `channel` must outlive this object.
    explicit PushNotificationRegistrar(Platform::PushChannel& channel) : channel_(channel) {}

    void OnInitializingProcess() override { TavuNet::LogExceptionIfFaulted(TryRegisterAsync()); }

private:
    Async::Task<> TryRegisterAsync();
    Async::Task<> AskServersAsync();
    void OnPushNotificationReceived(const QString& launch);

    Platform::PushChannel& channel_;
};

}  // namespace Tavu
