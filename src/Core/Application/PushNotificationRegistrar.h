#pragma once

#include "ApplicationBehavior.h"

#include <Async/Task.h>
#include <Platform/Desktop/PushChannel.h>

namespace Tavu {

/// Tells servers where to send what this device should know, and takes it when it comes. Where nobody would bring that,
/// this asks them.
class PushNotificationRegistrar : public ApplicationBehavior, public Async::Object {
public:
    /// `channel` lives longer.
    explicit PushNotificationRegistrar(Platform::PushChannel& channel) : channel_(channel) {}

    void OnInitializingProcess() override { TavuNet::LogExceptionIfFaulted(TryRegisterAsync()); }

private:
    Async::Task<> TryRegisterAsync();
    Async::Task<> AskServersAsync();
    void OnPushNotificationReceived(const QString& launch);

    Platform::PushChannel& channel_;
};

}  // namespace Tavu
