#include "DisplayTexts.h"

#include "Resources.h"

#include <Net/Model/TavuItem.h>
#include <Net/Tools/ProtocolText.h>
#include <Net/Tools/Text.h>

#include <QHash>
#include <QLocale>

namespace Tavu {

namespace {

/// 1234.56 is "1,234.6".
QString OneDecimal(double number) {
    QLocale locale = QLocale::c();
    locale.setNumberOptions(QLocale::DefaultNumberOptions);  // with the commas
    return locale.toString(std::round(number * 10) / 10, 'f', 1);
}

}  // namespace

QString ToFriendlyFileSize(qint64 bytes) {
    for (const auto& [unit, name] : {std::pair(1 << 30, " GB"), std::pair(1 << 20, " MB"), std::pair(1 << 10, " KB")})
        if (bytes > unit) return OneDecimal(static_cast<double>(bytes) / unit) + name;
    return Resources::GetString("FileSizeInBytes").arg(bytes);
}

QString ToFriendlyBitrate(std::optional<int> kilobitsPerSecond) {
    if (!kilobitsPerSecond) return {};
    if (*kilobitsPerSecond < 1000) return QString::number(*kilobitsPerSecond) + " kbps";
    return OneDecimal(*kilobitsPerSecond / 1000.0) + " Mbps";
}

QString ToFriendlyCodecName(const QString& codec) {
    static const QHash<QString, QString> names{
        {"ac3", "AC-3"},
        {"dca", "DTS"},
        {"eac3", "E-AC-3"},
        {"h264", "H.264"},
        {"mpeg1video", "MPEG-1"},
        {"mpeg2video", "MPEG-2"},
        {"truehd", "TrueHD"},
        {"vc1", "VC-1"},
        {"wmapro", "WMA Pro"},
        {"wmavoice", "WMA Voice"},
        {"wmv3", "Windows Media Video 9"},
    };
    return names.value(codec, codec.toUpper());
}

QString ToFriendlyContainerName(const QString& container) {
    return container == "mpegts" ? "MPEG-2 TS" : container.toUpper();
}

QString ToUnitString(TavuSyncItemMetadataType type, int count) {
    const QString form = count == 1 ? "_One" : count == -1 ? "_Uncounted" : "_Many";
    switch (type) {
        case TavuSyncItemMetadataType::Photo: return Resources::GetString("Photo" + form);
        case TavuSyncItemMetadataType::Track: return Resources::GetString("Track" + form);
        case TavuSyncItemMetadataType::Clip: return Resources::GetString("Clip" + form);
        case TavuSyncItemMetadataType::Episode: return Resources::GetString("Episode" + form);
        case TavuSyncItemMetadataType::Movie: return Resources::GetString("Movie" + form);
        case TavuSyncItemMetadataType::Unknown: break;
    }
    return {};
}

QString ToArchitectureString(const QString& architecture) {
    static const QHash<QString, QString> names{{"arm", "ARM"}, {"arm64", "ARM"}, {"i386", "x86"}, {"x86_64", "x64"}};
    return names.value(architecture, "unknown");
}

QString ToTraceString(const QList<std::pair<QString, QString>>& values) {
    QStringList texts;
    for (const auto& [name, value] : values) texts += value.isEmpty() ? name : name + " = " + value;
    return '(' + texts.join(", ") + ')';
}

QString GetArtist(const TavuNet::TavuItem& track) {
    return track.Get(track.Has("originalTitle") ? "originalTitle" : "grandparentTitle");
}

QString GetAudioTag(const TavuNet::TavuItem& track) {
    const QString address = track.Address();
    return "2245699cbc0e::" + (address.size() > 128 ? TavuNet::ToSha1(address) : address);
}

}  // namespace Tavu
