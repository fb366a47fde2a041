#pragma once

#include <Net/Http/PhotoTranscode.h>
#include <Net/Model/TavuObject.h>

namespace Tavu {

/// A picture that a view-model has for its view: where it is, and which filters the server shall apply. Nothing is
/// fetched before a control knows how many pixels it needs. A plain value for any thread.
///
/// QML gets the `Key`, which only this process can read, since the address may have a token in it:
///
///     QString TileData::Image() const { return ToTranscodedImageSource(*item_).Key(); }
///
/// Equal sources have equal keys, so that a key can be made anew each time: a view whose item changed in place loads
/// its picture again only when the source has changed.
struct TranscodedImageSource {
    static const TavuNet::TranscodeFilterOptions SuperBlurOptions;
    static const TavuNet::TranscodeFilterOptions DimOptions;
    static const TavuNet::TranscodeFilterOptions PlayerBackgroundOptions;

    /// From `TavuClient::ConnectionDeviceId`. When it is empty, the picture is fetched from `address` as it is.
    QString deviceId = {};
    /// A path on the server of the device, any http or https address, or "qrc:/…" for a picture of our own, which is
    /// its own key.
    QString address = {};
    TavuNet::TranscodeFilterOptions filterOptions = {};
    bool isOriginal = false;  ///< a small picture that no server shall scale
    bool isFile = false;      ///< see `FromFile`; never set by what a server sends
    qint64 touched = 0;       ///< when the file was changed: new content needs a new key

    /// For a photo or video on this disk, whose path need not be valid text.
    static TranscodedImageSource FromFile(const QByteArray& diskPath, std::chrono::nanoseconds touched) {
        return {.address = QString::fromLatin1(diskPath), .isFile = true, .touched = touched.count()};
    }

    bool IsEmpty() const { return address.isEmpty(); }
    bool IsPackaged() const { return address.startsWith(QLatin1StringView("qrc:/")); }
    /// Empty when there is no picture.
    QString Key() const;
    /// Empty for what is no key.
    static TranscodedImageSource FromKey(const QString& key);

    /// The other server that delivers the picture; null for a picture of this device, for an `address` that is complete
    /// without a device, or when no server can.
    TavuNet::TavuClient::Pointer Server() const;
    /// The address that delivers the picture in this size, mostly that of a server that scales it. Invalid when no
    /// server may be asked, or when the address is neither http nor https.
    QUrl ToAddress(const TavuNet::MediaResolution& size, TavuNet::PhotoFit fit) const;

    bool operator==(const TranscodedImageSource&) const = default;
};

/// Names of attributes; the first that is not empty has the picture.
using ImageAttributes = std::initializer_list<std::string_view>;
inline constexpr ImageAttributes defaultImageAttributes = {"thumb", "art", "banner"};

/// Empty when the item has no such picture. For music see `TavuNet::FindPicture`.
TranscodedImageSource ToTranscodedImageSource(const TavuNet::TavuAddressableObject& item,
                                              ImageAttributes attributes = defaultImageAttributes,
                                              const TavuNet::TranscodeFilterOptions& filterOptions = {});

/// The picture at a path on a server.
TranscodedImageSource ToTranscodedImageSource(const TavuNet::TavuClient& client, const QString& path,
                                              const TavuNet::TranscodeFilterOptions& filterOptions = {});

/// For something that belongs to a server without an address of its own, like a role with the actor's picture.
TranscodedImageSource ToTranscodedImageSource(const TavuNet::PropertyContainer& object,
                                              const TavuNet::TavuClient& client,
                                              ImageAttributes attributes = defaultImageAttributes,
                                              const TavuNet::TranscodeFilterOptions& filterOptions = {});

/// A picture that the server shall not scale, like a badge. `path` may be a complete address.
TranscodedImageSource ToOriginalImageSource(const TavuNet::TavuClient& client, const QString& path);

}  // namespace Tavu
