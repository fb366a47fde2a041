#include "GeneralPreferencesFlyoutDataSource.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

namespace {

/// Other devices show the name of this one, so the account service is told of a new name.
void SetDeviceName(const QVariant& name) {
    Preferences::Current()->SetDeviceName(name.toString().trimmed());
    TavuNet::LogExceptionIfFaulted(TavuNet::TavuServerManager::Current()->Session().TryPublishToMyTavuAsync());
}

}  // namespace

GeneralPreferencesFlyoutDataSource::GeneralPreferencesFlyoutDataSource()
    : SettingsFlyoutDataSourceBase(PreferencesPageSection::General, tr("General"), "sliders2") {
    using enum TavuNet::AutoDowngradeToInsecureConnection;
    auto& preferences = *Preferences::Current();

    AddHeading(tr("This device"));
    const SettingValue::Binding deviceName{[&] { return QVariant(preferences.DeviceName()); }, &SetDeviceName};
    AddFollowing(preferences.DeviceName, Async::Make<SettingValue>(tr("Name"), "TextSetting", deviceName)).Protect();
    Add(tr("Other devices may control it"), preferences.ListenForRemoteControlCommands);
    Add(tr("Offer its media to others in the network"), preferences.ActAsSecondaryServer)
        .Explain(tr("Your photos and videos, and what is synced."));
    Add(tr("Show the media on it"), preferences.ShowLocalMedia);

    AddHeading(tr("Connections and display"));
    Add(tr("Unencrypted connections"), preferences.AllowInsecureConnections,
        {{ToDescription(Never), Never}, {ToDescription(OnSameNetwork), OnSameNetwork}, {ToDescription(Always), Always}})
        .Explain(tr("When a server has no others. Somebody could read along."))
        .Protect();
    Add(tr("Keep the display on"), preferences.AlwaysKeepDisplayOn);

    AddHeading(tr("Search"));
    Add(tr("Also on servers that others share"), preferences.EnableSharedSearch);
    Add(tr("Also in channels"), preferences.EnableChannelSearch);
}

}  // namespace Tavu
