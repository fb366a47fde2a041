#include <App/Model/Items/MediaFlags.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace Tavu;
using namespace TavuNet;

namespace {

std::shared_ptr<TavuItem> FilmWithFlags(const QByteArray& containerAttributes) {
    return ReadItem(
        "<Video type='movie' studio='Mill &amp; Sons/Nord' contentRating=''>"
        "<Media videoResolution='1080' videoCodec='h264' audioChannels='2'><Part>"
        "<Stream streamType='2' codec='aac' channels='2'/>"
        "<Stream streamType='2' codec='dca' channels='6' selected='1'/></Part></Media></Video>",
        containerAttributes, Attic{}.Client());
}

/// Where the badges are on the server.
QStringList Addresses(const QStringList& keys) {
    QStringList addresses;
    for (const QString& key : keys) {
        const auto source = TranscodedImageSource::FromKey(key);
        EXPECT_TRUE(source.isOriginal) << "no server scales a badge";
        EXPECT_TRUE(source.address.startsWith("http://attic.example:32400/flags/")) << source.address.toStdString();
        addresses.append(source.address.section("/flags/", 1));
    }
    return addresses;
}

}  // namespace

TEST(MediaFlags, AreWhatTheServerHasForTheValues) {
    const auto film = FilmWithFlags("mediaTagPrefix='/flags/' mediaTagVersion='14'");
    EXPECT_EQ(Addresses(ToMediaFlags(*film->Media().at(0))),
              QStringList({"videoResolution/1080?t=14", "videoCodec/h264?t=14", "audioChannels/2?t=14"}));
    EXPECT_EQ(Addresses(ToMediaFlagsBasedOnSelectedStreams(*film->Media().at(0))),
              QStringList({"videoResolution/1080?t=14", "audioChannels/6?t=14", "audioCodec/dca?t=14"}));
    EXPECT_EQ(Addresses({FlagForAttribute(*film, "studio")}), QStringList("studio/Mill%20%26%20Sons%2FNord?t=14"));
    EXPECT_EQ(FlagForAttribute(*film, "contentRating"), "");

    EXPECT_EQ(Addresses({FlagForAttribute(*FilmWithFlags("mediaTagPrefix='/flags/'"), "studio", "label")}),
              QStringList("label/Mill%20%26%20Sons%2FNord"));
    EXPECT_TRUE(ToMediaFlags(*FilmWithFlags("")->Media().at(0)).isEmpty()) << "a server without badges";
}
