#include "InterfacePreferencesFlyoutDataSource.h"

namespace Tavu {

InterfacePreferencesFlyoutDataSource::InterfacePreferencesFlyoutDataSource()
    : SettingsFlyoutDataSourceBase(PreferencesPageSection::Interface, tr("Interface"), "window") {
    auto& preferences = *Preferences::Current();

    AddHeading(tr("Remote control and pointer"));
    Add(tr("Made for a remote control"), preferences.RemoteControlFriendlyInterface)
        .Explain(tr("Shows at all times where the keyboard is."));
    Add(tr("Hide the pointer while it rests"), preferences.AutoHideMouseCursor);
    Add(tr("The play key plays the film that has the focus"), preferences.RemoteControlPlayItems)
        .Explain(tr("Otherwise it is there for music."));

    AddHeading(tr("Looks"));
    Add(tr("Darker art behind pages"), preferences.DimBackgroundArt);
    Add(tr("Show what is new on the desktop"), preferences.LiveTileEnabled)
        .Explain(tr("On a small tile. “What is new” in the menu of Tavu’s icon opens it."));
    Add(tr("Not over mobile data"), preferences.LiveTileDisabledOnCellular).EnableWhile(preferences.LiveTileEnabled);
}

}  // namespace Tavu
