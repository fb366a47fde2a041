#include "ChannelPopup.h"

#include <App/Pictures/TranscodedImageSource.h>
#include <App/Popups/FailureText.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Library/ItemKeys.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

ChannelPopup::ChannelPopup(std::shared_ptr<TavuItem> channel) : channel_(std::move(channel)) {
    const auto follow = [this](auto change, bool isInstalled) {
        Platform::Listen(EventManager::Current(), change, this, [this, isInstalled](const EventManager::Item& channel) {
            if (KeyOf(*channel) != KeyOf(*channel_)) return;
            channel_->Set("installed", isInstalled);
            emit changed();
        });
    };
    follow(&EventManager::channelInstalled, true);
    follow(&EventManager::channelUninstalled, false);
}

QString ChannelPopup::Image() const { return ToTranscodedImageSource(*channel_).Key(); }

void ChannelPopup::JumpTo() {
    isWanted_ = true;
    Close();
}

void ChannelPopup::Perform(const QString& action) {
    if (!isBusy_) LogExceptionIfFaulted(PerformAsync(action));
}

Async::Task<> ChannelPopup::PerformAsync(QString action) {
    Show(true, {}, {});
    try {
        const QString address = CombinePaths(channel_->Address(), action);
        const auto answer = co_await TavuClient::FromItem(*channel_)->DownloadContainerAsync(
            HttpVerb::Get, address, {.timeout = Timeouts::ChannelInstallation});
        const bool isDone = answer->Get<int>("code") == 0;
        auto* events = EventManager::Current();
        if (isDone && action == "install") emit events->channelInstalled(channel_);
        if (isDone && action == "uninstall") emit events->channelUninstalled(channel_);
        const QString message = isDone && action != "update" ? QString() : answer->Get("message");
        Show(false, isDone ? QString() : message, isDone ? message : QString());
    } catch (const std::exception&) {
        Show(false, FailureText(), {});
    }
}

void ChannelPopup::Show(bool isBusy, const QString& error, const QString& result) {
    isBusy_ = isBusy;
    error_ = error;
    result_ = result;
    emit changed();
}

}  // namespace Tavu
