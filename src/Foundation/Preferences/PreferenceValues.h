#pragma once

/// The values of some preferences. The numbers are stored.
namespace Tavu {

/// Which subtitles the server burns into the picture.
enum class SubtitleBurnLevel { Invalid = 0, Automatic = 1, ImageFormatsOnly = 2, Always = 3 };

enum class ItemWatchedStatusFilter { Unwatched = 0, All = 1, Watched = 2 };

/// The user's answer to the request to rate the application.
enum class RateReminder { Later = 0, Never = 1, Rated = 2 };

enum class AppState { Unknown = 0, Active = 1, Suspended = 2 };

}  // namespace Tavu
