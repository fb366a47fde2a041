#include "TranscodedImageSource.h"

#include <Net/Http/TavuClient.h>
#include <Platform/Sealed.h>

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

/// A stranger's server stands in the address itself.
TranscodedImageSource At(const TavuClient& client, const QString& path, const TranscodeFilterOptions& filterOptions) {
    if (path.isEmpty()) return {};
    if (client.DeviceId().isEmpty() && !client.IsMyTavu())
        return {.address = client.MakeAbsoluteUrl(path), .filterOptions = filterOptions};
    return {client.ConnectionDeviceId(), path, filterOptions};
}

}  // namespace

const TranscodeFilterOptions TranscodedImageSource::SuperBlurOptions{"323232", 80, 60, {}};
const TranscodeFilterOptions TranscodedImageSource::DimOptions{"323232", 0, 20, {}};
const TranscodeFilterOptions TranscodedImageSource::PlayerBackgroundOptions{"111111", 80, 70, {}};

QString TranscodedImageSource::Key() const {
    if (IsEmpty()) return {};
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << deviceId.toUtf8() << address.toUtf8() << filterOptions.backgroundColor.toUtf8() << filterOptions.blur
           << filterOptions.opacity << filterOptions.saturation;
    return QString::fromLatin1(Platform::Seal(bytes));
}

TranscodedImageSource TranscodedImageSource::FromKey(const QString& key) {
    const QByteArray bytes = Platform::Unseal(key.toLatin1());
    if (bytes.isEmpty()) return {};
    TranscodedImageSource source;
    TranscodeFilterOptions& options = source.filterOptions;
    QByteArray deviceId, address, backgroundColor;
    QDataStream stream(bytes);
    stream >> deviceId >> address >> backgroundColor >> options.blur >> options.opacity >> options.saturation;
    source.deviceId = QString::fromUtf8(deviceId);
    source.address = QString::fromUtf8(address);
    options.backgroundColor = QString::fromUtf8(backgroundColor);
    return source;
}

TranscodedImageSource ToTranscodedImageSource(const TavuAddressableObject& item, ImageAttributes attributes,
                                              const TranscodeFilterOptions& filterOptions) {
    const auto hasPicture = [&](std::string_view name) { return !item.Get(name).isEmpty(); };
    const auto attribute = std::ranges::find_if(attributes, hasPicture);
    if (attribute == attributes.end() || !item.Client()) return {};
    return At(*TavuClient::FromItem(item), item.GetFullPath(*attribute), filterOptions);
}

TranscodedImageSource ToTranscodedImageSource(const PropertyContainer& object, const TavuClient& client,
                                              ImageAttributes attributes, const TranscodeFilterOptions& filterOptions) {
    return At(client, object.GetFirstOf(attributes), filterOptions);
}

}  // namespace Tavu
