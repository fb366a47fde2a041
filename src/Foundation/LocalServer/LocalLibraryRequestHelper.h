#pragma once

#include "LocalMediaStore.h"
#include "MediaFolder.h"

#include <Net/Http/TavuHttpAnswer.h>
#include <Net/Model/TavuContainer.h>

#include <array>

namespace Tavu {

class Preferences;

/// Serves the photos and videos of this device as three sections of a library: lists, items, files, thumbnails and
/// ratings. Lives on the listener's thread and reads the disk on the thread pool.
///
/// The key of an item contains the escaped path of its file. Whatever path a client sends, only files in the three
/// folders are read.
class LocalLibraryRequestHelper : public Async::Object {
public:
    /// A parameter in the address of a photo: its longest edge in pixels, or 0 for the original file of any size.
    /// Without it, photos longer than `LargestPhoto` are scaled to `ScaledPhotoSize`, which is enough for most screens.
    static constexpr auto LongestEdge = "longestEdge";
    static constexpr int LargestPhoto = 4096;
    static constexpr int ScaledPhotoSize = 1920;

    explicit LocalLibraryRequestHelper(const Preferences& preferences);

    /// Parses a number in a query; an empty text counts as 0. Throws for any other text, which closes the connection.
    static int ToInteger(const QString& text);

    /// Everything below "/library". The list of sections is answered elsewhere.
    static bool IsLocalLibraryPath(const QString& path) { return path.startsWith("/library"); }
    Async::Task<TavuNet::TavuHttpAnswer> HandleFileRequestAsync(TavuNet::TavuHttpRequest request, QString path,
                                                                std::stop_token token);
    /// "/:/rate"
    Async::Task<TavuNet::TavuHttpAnswer> HandleRateRequestAsync(TavuNet::TavuHttpRequest request);
    /// Marks a video as watched or unwatched ("/:/scrobble", "/:/unscrobble"), or stores the "time" in milliseconds at
    /// which playback stopped ("/:/progress").
    Async::Task<TavuNet::TavuHttpAnswer> HandleViewRequestAsync(TavuNet::TavuHttpRequest request, QString path);

    /// The photos and videos with such titles.
    Async::Task<TavuNet::TavuContainer::Items> FindFilesAsync(std::function<bool(const QString& title)> isWanted,
                                                              std::stop_token token);
    /// Appends the sections that contain files.
    Async::Task<> AppendLocalLibrariesAsync(std::shared_ptr<TavuNet::TavuContainer> sections);

private:
    using Answer = Async::Task<TavuNet::TavuHttpAnswer>;

    struct Section;
    static const std::array<Section, 3> sections;

    /// The files of a section as the last request found them.
    struct Found {
        MediaFolder::Pointer folder;
        MediaFolder::Pointer newestOf;  ///< the scan from which `newest` was sorted
        QStringList newest;             ///< the files of that scan, the newest first
    };

    Answer HandleLibrarySectionRequestAsync(TavuNet::TavuHttpRequest request, QStringList segments,
                                            std::stop_token token);
    Answer HandleLibraryMetadataRequestAsync(TavuNet::TavuHttpRequest request, QStringList segments);
    Answer HandleLibraryPartsRequestAsync(TavuNet::TavuHttpRequest request);
    Answer ListFilesAsync(TavuNet::TavuHttpRequest request, std::size_t section, bool isNewestFirst,
                          std::stop_token token);

    const Preferences& preferences_;
    const std::shared_ptr<LocalMediaStore> store_;
    std::array<Found, 3> found_;
};

}  // namespace Tavu
