#pragma once

#include <Async/Scope.h>
#include <Platform/ProcessWide.h>
#include <Platform/UserTimer.h>

namespace Tavu {

/// Has new photos uploaded every quarter of an hour by a program of ours: the user's systemd starts it, also while Tavu
/// is closed; without one this process does, while it runs. Lives in the program with the window; main thread only.
class CameraUploadSchedule : public Async::Object, public Platform::ProcessWide<CameraUploadSchedule> {
public:
    /// False when nobody can: the program is missing.
    Async::Task<bool> RegisterAsync();
    Async::Task<> UnregisterAsync();

private:
    Async::Task<> StartNowAndThenAsync(std::stop_token token);

    Async::Latest runs_{Token()};
};

}  // namespace Tavu
