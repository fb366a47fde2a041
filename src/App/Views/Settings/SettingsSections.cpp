#include "SettingsSections.h"

namespace Tavu {

namespace {

using enum PreferencesPageSection;
constexpr std::array order{General, MyTavu, Media, Interface, Sync, CameraUpload, Advanced, Help};

std::vector<std::shared_ptr<SettingsFlyoutDataSourceBase> (*)()>& Registered() {
    static std::vector<std::shared_ptr<SettingsFlyoutDataSourceBase> (*)()> registered;
    return registered;
}

}  // namespace

void RegisterSettingsSection(std::shared_ptr<SettingsFlyoutDataSourceBase> (*make)()) {
    if (std::ranges::find(Registered(), make) == Registered().end()) Registered().push_back(make);
}

std::vector<std::shared_ptr<SettingsFlyoutDataSourceBase>> MakeSettingsSections() {
    std::vector<std::shared_ptr<SettingsFlyoutDataSourceBase>> sections;
    for (const auto make : Registered()) sections.push_back(make());
    std::ranges::sort(sections, {}, [](const auto& section) { return std::ranges::find(order, section->Section()); });
    return sections;
}

}  // namespace Tavu
