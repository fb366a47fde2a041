#pragma once

#include "Addresses.h"
#include "TavuServerManager.h"

#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>

#include <stdexcept>

/// What the source files of the server manager share.
namespace TavuNet {

inline constexpr Log managerLog{"TavuServerManager"};

/// A change of the manager's data. When the outermost one ends, the new state is published, and then the signals are
/// sent.
class TavuServerManager::Edit {
public:
    explicit Edit(TavuServerManager& manager) : manager_(manager) { ++manager_.edits_; }
    Edit(const Edit&) = delete;
    ~Edit() {
        if (--manager_.edits_ > 0 || !std::exchange(manager_.isEdited_, false)) return;
        manager_.Publish();
        change_.Tell([&manager = manager_] { emit manager.stateChanged(); });
    }

    void Tell(std::function<void()> signal) {
        HasChanged();
        change_.Tell(std::move(signal));
    }
    /// For a change that has no signal.
    void HasChanged() { manager_.isEdited_ = true; }

private:
    TavuServerManager& manager_;
    Async::Changes::Change change_{deviceChanges};
};

inline std::shared_ptr<TavuDevice> DeviceOf(const std::shared_ptr<TavuConnection>& connection) {
    if (auto device = connection->Device()) return device;
    throw std::logic_error("Connection does not have a device associated");
}

}  // namespace TavuNet
