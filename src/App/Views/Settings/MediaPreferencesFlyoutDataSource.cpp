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
    Add(tr("Home network quality"), preferences.VideoQuality, AvailableVideoQualities());
    if (TavuNet::HasCellularNIC())
        Add(tr("Mobile data quality"), preferences.VideoQualityCellular, AvailableVideoQualities()).Protect();
    Add(tr("Remote quality"), preferences.VideoQualityRemote, AvailableVideoQualities());
    Add(tr("Use less data on metered networks"), preferences.UseBandwidthConservativelyOverMeteredNetworks);
    Add(tr("Music quality"), preferences.MusicTranscodeBitrate, AvailableMusicTranscodeBitrates());

    AddHeading(tr("Playback"));
    Add(tr("Direct Play"), preferences.EnableDirectPlay)
        .Explain(tr("Play files as they are if this device supports them."));
    Add(tr("Direct Stream"), preferences.EnableDirectStream)
        .Explain(tr("Repackage files without converting them, if that is enough."));

    AddHeading(tr("Subtitles and audio"));
    Add(tr("Subtitle size"), preferences.SubtitleSize,
        {{Text("availableSubtitleSizes_Huge"), 250},
         {Text("availableSubtitleSizes_Large"), 160},
         {Text("availableSubtitleSizes_Normal"), std::nullopt},
         {Text("availableSubtitleSizes_Small"), 80},
         {Text("availableSubtitleSizes_Tiny"), 60}});
    Add(tr("Burn in subtitles"), preferences.SubtitleBurnLevel,
        {{Text("availableSubtitleBurnLevels_Automatic"), Automatic},
         {Text("availableSubtitleBurnLevels_OnlyImageFormats"), ImageFormatsOnly},
         {Text("availableSubtitleBurnLevels_Always"), Always}});
    Add(tr("Audio boost"), preferences.AudioBoost,
        {{Text("availableAudioBoosts_None"), std::nullopt},
         {Text("availableAudioBoosts_Small"), 150},
         {Text("availableAudioBoosts_Large"), 200},
         {Text("availableAudioBoosts_Huge"), 250}});

    AddHeading(tr("Extras"));
    Add(tr("Theme music for shows"), preferences.EnableThemeMusic);
    AddPercentage(tr("Theme music volume"), preferences.ThemeMusicVolume).EnableWhile(preferences.EnableThemeMusic);
    Add(tr("Trailers before movies"), preferences.NumberOfCinemaTrailers, AvailableNumberOfCinemaTrailers());
}

}  // namespace Tavu
