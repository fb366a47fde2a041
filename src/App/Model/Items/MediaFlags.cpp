#include "MediaFlags.h"

#include "Streams.h"

#include <App/Pictures/TranscodedImageSource.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/ItemQueries.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// The server to ask for badges. The account service has none, so any other server is asked for its items.
TavuClient::Pointer BadgeClient(const TavuItem& item) {
    const auto& client = item.Client();
    return client && client->IsMyTavu() ? TavuClient::FromAnyPrimaryServer() : client;
}

QString Badge(const TavuItem& item, const TavuClient& client, const PropertyContainer& source,
              std::string_view attribute, std::string_view flag) {
    const QString address = BuildMediaFlagAddress(item, flag, source.Get(attribute));
    return ToOriginalImageSource(client, address).Key();
}

struct Fact {
    const PropertyContainer* source;  ///< may be null
    std::string_view attribute;
    std::string_view flag;
};

QStringList Badges(const TavuMedia& media, std::initializer_list<Fact> facts) {
    const auto item = media.Parent();
    const auto client = item ? BadgeClient(*item) : nullptr;
    if (!client) return {};
    QStringList badges;
    for (const auto& [source, attribute, flag] : facts)
        if (source) badges.append(Badge(*item, *client, *source, attribute, flag));
    badges.removeAll(QString());
    return badges;
}

}  // namespace

QString FlagForAttribute(const TavuItem& item, std::string_view attribute, std::string_view flag) {
    const auto client = BadgeClient(item);
    return client ? Badge(item, *client, item, attribute, flag.empty() ? attribute : flag) : QString();
}

QStringList ToMediaFlags(const TavuMedia& media) { return ToMediaFlags(media, media); }

QStringList ToMediaFlags(const TavuMedia& media, const PropertyContainer& source) {
    return Badges(media, {{&source, "videoResolution", "videoResolution"},
                          {&source, "videoCodec", "videoCodec"},
                          {&source, "audioChannels", "audioChannels"},
                          {&source, "audioCodec", "audioCodec"}});
}

QStringList ToMediaFlagsBasedOnSelectedStreams(const TavuMedia& media) {
    const auto video = GetSelectedStream(media, TavuStreamType::Video);
    const auto audio = GetSelectedStream(media, TavuStreamType::Audio);
    return Badges(media, {{&media, "videoResolution", "videoResolution"},
                          {video.get(), "codec", "videoCodec"},
                          {audio.get(), "channels", "audioChannels"},
                          {audio.get(), "codec", "audioCodec"}});
}

}  // namespace Tavu
