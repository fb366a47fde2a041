#include "TranscodedImageSource.h"

#include <Foundation/LocalServer/LocalLibraryRequestHelper.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Model/ItemQueries.h>
#include <Platform/Storage/Sealed.h>

#include <QDataStream>
#include <QIODevice>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr int none = -1;  // no filter option is below 0

QDataStream& operator<<(QDataStream& stream, const std::optional<int>& option) {
    return stream << qint32(option.value_or(none));
}
QDataStream& operator>>(QDataStream& stream, std::optional<int>& option) {
    qint32 value = none;
    stream >> value;
    option = value == none ? std::nullopt : std::optional<int>(value);
    return stream;
}

TavuClient::Pointer FindClient(const QString& deviceId) {
    if (const auto server = TavuClient::FromServer(deviceId)) return server;
    return TavuClient::Restore(deviceId, Timeouts::ClientDefault);
}

/// Whether the server can be found by its device alone. False for one that another device has told us of, like the
/// server of a guest who plays films here.
bool CanBeFoundAgain(const TavuClient& client) {
    return client.IsMyTavu() || client.IsSelf() || TavuServerManager::Published()->FindDevice(client.DeviceId());
}

}  // namespace

const TranscodeFilterOptions TranscodedImageSource::SuperBlurOptions{"323232", 80, 60, {}};
const TranscodeFilterOptions TranscodedImageSource::DimOptions{"000000", 0, 20, {}};
const TranscodeFilterOptions TranscodedImageSource::PlayerBackgroundOptions{"111111", 80, 70, {}};

QString TranscodedImageSource::Key() const {
    if (IsEmpty() || IsPackaged()) return address;
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << deviceId.toUtf8() << address.toUtf8() << filterOptions.backgroundColor.toUtf8() << filterOptions.blur
           << filterOptions.opacity << filterOptions.saturation << isOriginal << isFile << touched;
    return QString::fromLatin1(Platform::Seal(bytes));
}

TranscodedImageSource TranscodedImageSource::FromKey(const QString& key) {
    if (const TranscodedImageSource source{.address = key}; source.IsPackaged()) return source;
    const QByteArray bytes = Platform::Unseal(key.toLatin1());
    if (bytes.isEmpty()) return {};
    TranscodedImageSource source;
    TranscodeFilterOptions& options = source.filterOptions;
    QByteArray deviceId, address, backgroundColor;
    QDataStream stream(bytes);
    stream >> deviceId >> address >> backgroundColor >> options.blur >> options.opacity >> options.saturation >>
        source.isOriginal >> source.isFile >> source.touched;
    source.deviceId = QString::fromUtf8(deviceId);
    source.address = QString::fromUtf8(address);
    options.backgroundColor = QString::fromUtf8(backgroundColor);
    return source;
}

TavuClient::Pointer TranscodedImageSource::Server() const {
    if (deviceId.isEmpty()) return nullptr;
    const auto client = FindClient(deviceId);
    if (IsSelfServer(ParseAddress(client->MakeAbsoluteUrl(address)))) return nullptr;
    return isOriginal ? client : ChoosePhotoTranscodeClient(*client);
}

QUrl TranscodedImageSource::ToAddress(const MediaResolution& size, PhotoFit fit) const {
    QUrl url = ParseAddress(address);
    if (!deviceId.isEmpty()) {
        const auto client = FindClient(deviceId);
        const auto device = TavuServerManager::Published()->FindDevice(client->DeviceId());
        if (device && !MayBeAsked(*device, client->Connection())) return {};
        const QString original = client->MakeAbsoluteUrl(address);
        url = isOriginal
                  ? ParseAddress(original)
                  : GetPhotoTranscodeUri(*client, size, fit, original.isEmpty() ? address : original, filterOptions);
        // By itself, our own server scales large photos down to a size for most screens.
        using Photos = LocalLibraryRequestHelper;
        if (IsSelfServer(url) && std::max(size.x, size.y) > Photos::ScaledPhotoSize)
            url = ParseAddress(
                ToFullUrl(SafeToString(url), {{Photos::LongestEdge, QString::number(Photos::LargestPhoto)}}));
    }
    return UriSchemes::IsHttpOrHttps(url.scheme()) ? url : QUrl();
}

TranscodedImageSource ToTranscodedImageSource(const TavuAddressableObject& item, ImageAttributes attributes,
                                              const TranscodeFilterOptions& filterOptions) {
    std::string_view attribute;
    if (const auto* libraryItem = dynamic_cast<const TavuItem*>(&item)) {
        attribute = FindPicture(*libraryItem, attributes);
    } else {
        const auto hasPicture = [&](std::string_view name) { return !item.Get(name).isEmpty(); };
        const auto first = std::ranges::find_if(attributes, hasPicture);
        if (first != attributes.end()) attribute = *first;
    }
    if (attribute.empty() || !item.Client()) return {};
    return ToTranscodedImageSource(*TavuClient::FromItem(item), item.GetFullPath(attribute), filterOptions);
}

TranscodedImageSource ToTranscodedImageSource(const TavuClient& client, const QString& path,
                                              const TranscodeFilterOptions& filterOptions) {
    if (path.isEmpty()) return {};
    if (CanBeFoundAgain(client)) return {client.ConnectionDeviceId(), path, filterOptions};
    return {.address = client.MakeAbsoluteUrl(path), .filterOptions = filterOptions};
}

TranscodedImageSource ToTranscodedImageSource(const PropertyContainer& object, const TavuClient& client,
                                              ImageAttributes attributes, const TranscodeFilterOptions& filterOptions) {
    return ToTranscodedImageSource(client, object.GetFirstOf(attributes), filterOptions);
}

TranscodedImageSource ToOriginalImageSource(const TavuClient& client, const QString& path) {
    TranscodedImageSource source = ToTranscodedImageSource(client, path);
    source.isOriginal = true;
    return source;
}

}  // namespace Tavu
