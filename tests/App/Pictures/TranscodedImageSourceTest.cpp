#include <App/Pictures/Artwork.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Model/TavuContainer.h>

#include <gtest/gtest.h>

using namespace TavuNet;
using Tavu::ToTranscodedImageSource;
using Tavu::TranscodedImageSource;

TEST(TranscodedImageSourceTest, TellsQmlNothing) {
    const TranscodedImageSource source{"server", "https://elsewhere/thumb?X-Tavu-Token=secret",
                                       TranscodedImageSource::DimOptions};
    const QString key = source.Key();
    EXPECT_FALSE(key.contains("secret") || QByteArray::fromBase64(key.toLatin1()).contains("secret"));
    EXPECT_EQ(TranscodedImageSource::FromKey(key), source);
    EXPECT_EQ(TranscodedImageSource(source).Key(), key) << "the key of a picture is always the same";

    for (const char* text : {"", "x", "/etc/passwd", "file:///etc/passwd", "https://elsewhere/thumb"})
        EXPECT_TRUE(TranscodedImageSource::FromKey(text).IsEmpty()) << text;
    // Not the last character, of which only some bits count.
    EXPECT_TRUE(TranscodedImageSource::FromKey((key.front() == 'A' ? 'B' : 'A') + key.mid(1)).IsEmpty());
}

TEST(TranscodedImageSourceTest, LeadsToTheWebAlone) {
    const auto address = [](const char* text) {
        return TranscodedImageSource{.address = text}.ToAddress({100, 100}, PhotoFit::Covering).toString();
    };
    EXPECT_EQ(address("https://elsewhere/thumb.jpg"), "https://elsewhere/thumb.jpg");
    for (const char* text : {"file:///etc/passwd", "file://host/share", "tavu://host/x", "ftp://host/x", "/etc/passwd"})
        EXPECT_EQ(address(text), "") << text;
}

TEST(TranscodedImageSourceTest, AsksNoServerThatTheUserHasClosed) {
    TavuServerManager manager;
    const auto server = std::make_shared<TavuServer>("attic");
    const auto connection = std::make_shared<TavuConnection>(QUrl("http://192.168.1.2:32400"));
    connection->origin = ConnectionOrigin::MyTavu;
    manager.ChangeTogether([&] {
        manager.AddServer(server);
        manager.AddConnection(connection, server);
        connection->SetConnectionState(ConnectionState::Available);
    });
    const TranscodedImageSource poster{.deviceId = "attic", .address = "/poster"};
    using enum AutoDowngradeToInsecureConnection;
    for (const auto setting : {Always, Never}) {
        allowInsecureConnections = setting;
        EXPECT_EQ(poster.ToAddress({100, 100}, PhotoFit::Covering).isEmpty(), setting == Never);
    }
}

TEST(TranscodedImageSourceTest, TakesTheFirstAttributeWithAPicture) {
    const TavuServerManager manager;
    const auto client =
        std::make_shared<const TavuClient>(std::make_shared<TavuConnection>(QUrl("http://127.0.0.2:32400")));
    const auto container = TavuContainer::FromXml(
        client, "/library", "<MediaContainer><Video thumb='' art='/art' banner='/banner'/></MediaContainer>");
    const TavuItem& item = *container->Children().front();
    EXPECT_EQ(ToTranscodedImageSource(item).address, "http://127.0.0.2:32400/art");
    EXPECT_EQ(ToTranscodedImageSource(item, {"banner"}).address, "http://127.0.0.2:32400/banner");
    EXPECT_TRUE(ToTranscodedImageSource(item, {"thumb"}).Key().isEmpty());
    EXPECT_EQ(ToTranscodedImageSource(item, *client, {"art"}), ToTranscodedImageSource(item, {"art"}));

    const TavuClient guest(TavuConnection::FromDeviceId(client->Address(), "a guest's server", ""));
    EXPECT_EQ(ToTranscodedImageSource(guest, "/art").address, "http://127.0.0.2:32400/art")
        << "a guest's server cannot be looked up by its id";
}

TEST(TranscodedImageSourceTest, DimmedArtIsDarkerThanBlurredArt) {
    for (const int brightness : {20, 80, 160, 255}) {
        QImage art(64, 64, QImage::Format_RGB32);
        art.fill(qRgb(brightness, brightness / 2, 0));
        art.setPixel(0, 0, qRgb(255, 255, 255));
        const auto shown = [&](const TranscodeFilterOptions& filter) {
            return Artwork::Toned(Artwork::Filtered(art, filter)).pixelColor(32, 32);
        };
        const QColor dimmed = shown(TranscodedImageSource::DimOptions);
        EXPECT_LT(dimmed.lightness(), shown(TranscodedImageSource::SuperBlurOptions).lightness()) << brightness;
        EXPECT_GT(dimmed.red(), dimmed.blue()) << "it keeps its colour";
    }
}
