#pragma once

#include "LocalMediaStore.h"
#include "MediaFolder.h"

#include <Net/Http/TavuHttpAnswer.h>

#include <array>

namespace Tavu {

class Preferences;

/// The photos and videos of this device, as three sections in the library of a media server: its lists, items, files,
/// small pictures and ratings. It lives on the listener's thread and has the disk read by the thread pool.
///
/// An item is known by the path of its file, all of it escaped. Whatever a client makes of that, no file outside of the
/// three folders is touched.
class LocalLibraryRequestHelper : public Async::Object {
public:
    /// In the query of a photo's address: how many pixels long it may be, 0 for the file itself, however large. Without
    /// it, photos longer than `LargestPhoto` come in `ScaledPhotoSize`, which is enough for most screens.
    static constexpr auto LongestEdge = "longestEdge";
    static constexpr int LargestPhoto = 4096;
    static constexpr int ScaledPhotoSize = 1920;

    explicit LocalLibraryRequestHelper(const Preferences& preferences);

    /// A number in a query, 0 when there is none. Any other text ends the connection.
    static int ToInteger(const QString& text);

    /// All below "/library" but the list of sections.
    static bool IsLocalLibraryPath(const QString& path) { return path.startsWith("/library"); }
    Async::Task<TavuNet::TavuHttpAnswer> HandleFileRequestAsync(TavuNet::TavuHttpRequest request, QString path,
                                                                std::stop_token token);
    /// "/:/rate"
    Async::Task<TavuNet::TavuHttpAnswer> HandleRateRequestAsync(TavuNet::TavuHttpRequest request);
    /// A video was watched, or was not: "/:/scrobble", "/:/unscrobble". Or somebody has stopped at a "time" in
    /// milliseconds: "/:/progress".
    Async::Task<TavuNet::TavuHttpAnswer> HandleViewRequestAsync(TavuNet::TavuHttpRequest request, QString path);

    /// Those sections in which there is something.
    Async::Task<> AppendLocalLibrariesAsync(std::shared_ptr<TavuNet::TavuContainer> sections);

private:
    using Answer = Async::Task<TavuNet::TavuHttpAnswer>;

    struct Section;
    static const std::array<Section, 3> sections;

    /// What was found in a section by those who asked before.
    struct Found {
        MediaFolder::Pointer folder;
        MediaFolder::Pointer newestOf;  ///< the look that `newest` comes from
        QStringList newest;             ///< the same files, those first that came last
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
