#pragma once

#include <Async/Scope.h>
#include <Core/Application/IMainWindow.h>
#include <Foundation/PlayQueues/LaunchArguments.h>

namespace Tavu {

class PageBase;
class PageFrame;

/// Opens the link or notification that Tavu was started for, once the user is signed in and the shell has loaded its
/// content. Main thread only.
class LaunchHandler : public Async::Object {
public:
    /// `rootFrame` is the frame of the whole window, and outlives this object.
    explicit LaunchHandler(const PageFrame& rootFrame) : rootFrame_(rootFrame) {}

    /// `arguments` are a link, "action=recommendation", or empty.
    void Follow(const QString& arguments, Launch launch);

private:
    std::stop_token BeginRequest();
    Async::Task<std::shared_ptr<PageBase>> WaitForContentAsync(std::stop_token token);

    Async::Task<> PlayAsync(LaunchArguments link, std::stop_token token);
    /// Opens the page that a notification is about, but never interrupts a video.
    Async::Task<> ActAsync(QString action, Launch launch, std::stop_token token);

    const PageFrame& rootFrame_;
    Async::Latest request_{Token()};
    std::optional<std::stop_callback<std::function<void()>>> nextRequest_;
};

}  // namespace Tavu
