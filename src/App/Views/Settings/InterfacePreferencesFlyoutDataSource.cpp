#include "InterfacePreferencesFlyoutDataSource.h"

namespace Tavu {

InterfacePreferencesFlyoutDataSource::InterfacePreferencesFlyoutDataSource()
    : SettingsFlyoutDataSourceBase(PreferencesPageSection::Interface, tr("Interface"), "window") {
    auto& preferences = *Preferences::Current();

    AddHeading(tr("Remote control and pointer"));
    Add(tr("Remote control mode"), preferences.RemoteControlFriendlyInterface)
        .Explain(tr("Always shows which item is selected."));
    Add(tr("Hide the pointer when idle"), preferences.AutoHideMouseCursor);
    Add(tr("Play key starts the selected item"), preferences.RemoteControlPlayItems)
        .Explain(tr("Otherwise it controls the music."));

    AddHeading(tr("Appearance"));
    Add(tr("Dim background art"), preferences.DimBackgroundArt);
    Add(tr("Show what’s new on the desktop"), preferences.LiveTileEnabled)
        .Explain(tr("In a small window. Open it with “What’s New” in the menu of Tavu’s icon."));
    Add(tr("Don’t use mobile data for What’s New"), preferences.LiveTileDisabledOnCellular)
        .EnableWhile(preferences.LiveTileEnabled);
}

}  // namespace Tavu
