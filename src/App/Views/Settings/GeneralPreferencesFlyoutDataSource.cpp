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
    Add(tr("Allow remote control"), preferences.ListenForRemoteControlCommands);
    Add(tr("Share media on the local network"), preferences.ActAsSecondaryServer)
        .Explain(tr("Shares this device’s photos and videos, and its synced media."));
    Add(tr("Show this device’s media"), preferences.ShowLocalMedia);

    AddHeading(tr("Connections and display"));
    Add(tr("Allow insecure connections"), preferences.AllowInsecureConnections,
        {{ToDescription(Never), Never}, {ToDescription(OnSameNetwork), OnSameNetwork}, {ToDescription(Always), Always}})
        .Explain(tr("Used only when a server has no secure connection. Others may be able to see what you send."))
        .Protect();
    Add(tr("Keep the display on"), preferences.AlwaysKeepDisplayOn);

    AddHeading(tr("Search"));
    Add(tr("Search shared servers"), preferences.EnableSharedSearch);
    Add(tr("Search channels"), preferences.EnableChannelSearch).ShowWhile([] {
        return TavuNet::TavuServerManager::Current()->MyTavuAccount().MaySeeOnlineContent();
    });
}

}  // namespace Tavu
