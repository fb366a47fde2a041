#include "MediaSettings.h"

#include <Net/Storage/Saved.h>

namespace TavuNet {

std::optional<MediaSettings> MediaSettings::FromXml(const PropertyContainer& element) {
    MediaSettings settings;
    const std::pair<std::string_view, std::optional<int>&> numbers[] = {
        {"videoQuality", settings.videoQuality}, {"maxVideoBitrate", settings.maxVideoBitrate},
        {"musicBitrate", settings.musicBitrate}, {"photoQuality", settings.photoQuality},
        {"subtitleSize", settings.subtitleSize}, {"audioBoost", settings.audioBoost},
    };
    for (const auto& [name, number] : numbers) {
        number = element.Get<std::optional<int>>(name);
        if (number.value_or(0) < 0) return std::nullopt;
    }
    settings.videoResolution = MediaResolution::TryParse(element.Get("videoResolution")).value_or(MediaResolution());
    settings.photoResolution = MediaResolution::TryParse(element.Get("photoResolution")).value_or(MediaResolution());
    settings.subtitles = element.Get("subtitles");
    settings.directPlay = FromTavuBoolean(element.Find("directPlay").value_or(""));
    settings.directStream = FromTavuBoolean(element.Find("directStream").value_or(""));
    return settings;
}

void MediaSettings::Members(Saved& saved) {
    saved("AudioBoost", audioBoost);
    saved("DirectPlay", directPlay);
    saved("DirectStream", directStream);
    saved("MaxVideoBitrate", maxVideoBitrate);
    saved("MusicBitrate", musicBitrate);
    saved("PhotoQuality", photoQuality);
    saved("PhotoResolution", photoResolution);
    saved("SubtitleSize", subtitleSize);
    saved("Subtitles", subtitles);
    saved("VideoQuality", videoQuality);
    saved("VideoResolution", videoResolution);
}

}  // namespace TavuNet
