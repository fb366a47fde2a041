#include "BackgroundAudioFacet.h"

#include <App/Pages/Playback/BackgroundAudioElement.h>
#include <App/Pages/Playback/IMusicPlayer.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Http/Paths.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using TavuNet::Log;

QString GetThemeAddress(const std::shared_ptr<TavuNet::TavuItem>& item, std::string_view attribute) {
    const auto client = item ? item->Client() : nullptr;
    const QString theme = client ? item->Get(attribute) : QString();
    return theme.isEmpty() ? QString() : item->MakeAbsoluteUrl(theme);
}

void BackgroundAudioFacet::OnLoadedState() {
    auto* preferences = Preferences::Current();
    const auto* music = IMusicPlayer::Current();
    if (!preferences->EnableThemeMusic() || (music && music->IsPlaying())) return;
    const auto* control = Page() ? dynamic_cast<IBackgroundAudioControl*>(Page()->UntypedDataSource()) : nullptr;
    const QUrl address = control ? TavuNet::ParseAddress(control->AudioAddress()) : QUrl();
    auto* audio = BackgroundAudioElement::Current();
    if (address.scheme() != "http" && address.scheme() != "https") {
        Log("BackgroundAudioFacet").Verbose("No background audio track is available");
    } else if (audio && audio->IsPlaying()) {
        Log("BackgroundAudioFacet").Verbose("Foreground-only player is already playing");
    } else if (audio) {
        // The user may turn the music off or down while it plays.
        const QObject* visit = Page()->PageScope().Context();
        preferences->EnableThemeMusic.Follow(visit, [audio, preferences] {
            if (!preferences->EnableThemeMusic()) audio->FadeOut();
        });
        preferences->ThemeMusicVolume.Follow(visit, [audio, preferences] {
            if (audio->IsPlaying()) audio->SetVolume(preferences->ThemeMusicVolume() / 100.0);
        });
        audio->Play(address, preferences->ThemeMusicVolume() / 100.0);
    }
}

void BackgroundAudioFacet::OnNavigatedFrom(NavigationMode, IPageBase&) {
    if (auto* audio = BackgroundAudioElement::Current()) audio->FadeOut();
}

}  // namespace Tavu
