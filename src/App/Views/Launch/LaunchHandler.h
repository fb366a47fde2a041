#pragma once

#include <Async/Scope.h>
#include <Core/Application/IMainWindow.h>
#include <Foundation/PlayQueues/LaunchArguments.h>

namespace Tavu {

class PageBase;
class PageFrame;

/// Does what Tavu was started for, as soon as the user is there and sees his shelves. Main thread only.
class LaunchHandler : public Async::Object {
public:
    /// That of the whole window, which lives longer.
    explicit LaunchHandler(const PageFrame& rootFrame) : rootFrame_(rootFrame) {}

    /// `arguments` are a link, "action=recommendation", or empty.
    void Follow(const QString& arguments, Launch launch);

private:
    std::stop_token BeginWish();
    Async::Task<std::shared_ptr<PageBase>> WaitForShelvesAsync(std::stop_token token);

    Async::Task<> PlayAsync(LaunchArguments link, std::stop_token token);
    /// Goes where a notification leads, but never takes a film from the user.
    Async::Task<> ActAsync(QString action, Launch launch, std::stop_token token);

    const PageFrame& rootFrame_;
    Async::Latest wish_{Token()};
    std::optional<std::stop_callback<std::function<void()>>> nextChoice_;
};

}  // namespace Tavu
