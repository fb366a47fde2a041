#include "ServerTermination.h"

#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

bool ServerTermination::WasRead(const VideoPlayerPageDataSource& data) const {
    const auto* message = data.ModelessMessage();
    return message && message->Message() == reason &&
           Async::Clock::Current().Uptime() - receivedAt >= std::chrono::seconds(5);
}

void ShowTerminationDialog(const ServerTermination& termination) {
    TavuNet::LogExceptionIfFaulted(
        ShowSimpleDialogAsync(QObject::tr("Session terminated by server"), termination.reason, UntilNextPlayWish()));
}

}  // namespace Tavu
