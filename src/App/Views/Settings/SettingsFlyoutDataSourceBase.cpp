#include "SettingsFlyoutDataSourceBase.h"

#include <Net/Devices/TavuServerManager.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

SettingsFlyoutDataSourceBase::SettingsFlyoutDataSourceBase(PreferencesPageSection section, QString title, QString glyph)
    : section_(section), title_(std::move(title)), glyph_(std::move(glyph)) {
    // When this signal arrives, the preferences are already those of the new user.
    Platform::Listen(TavuNet::TavuServerManager::Current(), &TavuNet::TavuServerManager::myTavuAccountChanged, this,
                     &SettingsFlyoutDataSourceBase::OnPropertiesChanged);
}

void SettingsFlyoutDataSourceBase::OnPropertiesChanged() {
    FlyoutDataSource::OnPropertiesChanged();
    for (const auto& line : *lines_) line->OnPropertiesChanged();
}

SettingLine& SettingsFlyoutDataSourceBase::Add(QString title, Preference<bool>& preference) {
    const SettingValue::Binding binding{
        [&preference] { return QVariant(preference()); },
        [&preference](const QVariant& isOn) { preference.Set(isOn.toBool()); },
    };
    return AddFollowing(preference, Async::Make<SettingValue>(std::move(title), "ToggleSetting", binding));
}

SettingLine& SettingsFlyoutDataSourceBase::AddPercentage(QString title, Preference<int>& preference) {
    const SettingValue::Binding binding{
        [&preference] { return QVariant(preference()); },
        [&preference](const QVariant& value) { preference.Set(value.toInt()); },
    };
    return AddFollowing(preference, Async::Make<SettingRange>(std::move(title), binding, 0, 100));
}

SettingLine& SettingsFlyoutDataSourceBase::AddFollowing(const PreferenceRow& preference,
                                                        const std::shared_ptr<SettingLine>& line) {
    if (preference.type == PreferenceType::LocalProtected) line->Protect();
    preference.Follow(line.get(), [line = line.get()] { line->OnPropertiesChanged(); });
    return AddLine(line);
}

}  // namespace Tavu
