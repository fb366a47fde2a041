#pragma once

#include <chrono>

/// How long the parts of the application wait for their requests.
namespace Tavu::Timeouts {

inline constexpr std::chrono::seconds ChannelInstallation{120};  ///< and removal
inline constexpr std::chrono::seconds CreateMyTavuAccount{20};   ///< or claim a server
inline constexpr std::chrono::seconds DownloadMyTavuContent{30};
inline constexpr std::chrono::seconds LiveTile{10};
inline constexpr std::chrono::seconds QueueMyTavuItem{15};
inline constexpr std::chrono::seconds SendCompanionTimeline{10};
inline constexpr std::chrono::seconds SendRemoteControlCommand{7};
inline constexpr std::chrono::seconds SendTimeline{3};
inline constexpr std::chrono::seconds SignInMyTavuAccount{15};  ///< or switch to another user of the home
inline constexpr std::chrono::seconds SyncBrowse{45};
inline constexpr std::chrono::seconds SyncServerDefault{10};
inline constexpr std::chrono::seconds UploadLocalViewState{5};
inline constexpr std::chrono::seconds CameraUpload{15};

}  // namespace Tavu::Timeouts
