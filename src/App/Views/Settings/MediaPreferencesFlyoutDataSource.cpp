#include "MediaPreferencesFlyoutDataSource.h"

#include <Foundation/Texts/Resources.h>
#include <Net/Devices/NetworkBehavior.h>

namespace Tavu {

namespace {

/// The text of a choice. Its key begins with the name of the list, as in "availableAudioBoosts_None".
QString Text(const char* key) {
    return Resources::GetString(QStringLiteral("MediaPreferencesFlyoutDataSource_") + QLatin1StringView(key));
}

std::vector<ComboBoxValue<VideoQualitySetting>> AvailableVideoQualities() {
    std::vector<ComboBoxValue<VideoQualitySetting>> choices;
    for (const VideoQuality& quality : VideoQuality::Qualities())
        choices.push_back({QObject::tr(quality.name), quality.id});
    return choices;
}

std::vector<ComboBoxValue<std::optional<int>>> AvailableMusicTranscodeBitrates() {
    std::vector<ComboBoxValue<std::optional<int>>> choices{
        {Text("availableMusicTranscodeBitrates_Original"), std::nullopt}};
    for (const int bitrate : {320, 256, 192, 128, 96, 64})
        choices.push_back({QStringLiteral("%1kbps").arg(bitrate), bitrate});
    return choices;
}

std::vector<ComboBoxValue<int>> AvailableNumberOfCinemaTrailers() {
    std::vector<ComboBoxValue<int>> choices;
    for (int count = 0; count <= 5; ++count) choices.push_back({QString::number(count), count});
    return choices;
}

}  // namespace

MediaPreferencesFlyoutDataSource::MediaPreferencesFlyoutDataSource()
    : SettingsFlyoutDataSourceBase(PreferencesPageSection::Media, tr("Media"), "play-btn") {
    using enum SubtitleBurnLevel;
    auto& preferences = *Preferences::Current();

    AddHeading(tr("Quality"));
    Add(tr("Video on this network"), preferences.VideoQuality, AvailableVideoQualities());
    if (TavuNet::HasCellularNIC())
        Add(tr("Video over mobile data"), preferences.VideoQualityCellular, AvailableVideoQualities()).Protect();
    Add(tr("Video from elsewhere"), preferences.VideoQualityRemote, AvailableVideoQualities());
    Add(tr("Save data on metered networks"), preferences.UseBandwidthConservativelyOverMeteredNetworks);
    Add(tr("Music"), preferences.MusicTranscodeBitrate, AvailableMusicTranscodeBitrates());

    AddHeading(tr("How files are played"));
    Add(tr("As they are, when this device can"), preferences.EnableDirectPlay);
    Add(tr("Repackaged, when that is enough"), preferences.EnableDirectStream);

    AddHeading(tr("Subtitles and sound"));
    Add(tr("Subtitle size"), preferences.SubtitleSize,
        {{Text("availableSubtitleSizes_Huge"), 250},
         {Text("availableSubtitleSizes_Large"), 160},
         {Text("availableSubtitleSizes_Normal"), std::nullopt},
         {Text("availableSubtitleSizes_Small"), 80},
         {Text("availableSubtitleSizes_Tiny"), 60}});
    Add(tr("Subtitles as part of the picture"), preferences.SubtitleBurnLevel,
        {{Text("availableSubtitleBurnLevels_Automatic"), Automatic},
         {Text("availableSubtitleBurnLevels_OnlyImageFormats"), ImageFormatsOnly},
         {Text("availableSubtitleBurnLevels_Always"), Always}});
    Add(tr("Louder sound"), preferences.AudioBoost,
        {{Text("availableAudioBoosts_None"), std::nullopt},
         {Text("availableAudioBoosts_Small"), 150},
         {Text("availableAudioBoosts_Large"), 200},
         {Text("availableAudioBoosts_Huge"), 250}});

    AddHeading(tr("Around the film"));
    Add(tr("Theme music of shows"), preferences.EnableThemeMusic);
    AddPercentage(tr("Its volume"), preferences.ThemeMusicVolume).EnableWhile(preferences.EnableThemeMusic);
    Add(tr("Trailers before a movie"), preferences.NumberOfCinemaTrailers, AvailableNumberOfCinemaTrailers());
}

}  // namespace Tavu
