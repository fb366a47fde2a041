#pragma once

#include "SettingsFlyoutDataSourceBase.h"

namespace Tavu {

/// Called by `RegisterPages` for each section that a folder of src/App names in its CMakeLists.txt.
template <std::derived_from<SettingsFlyoutDataSourceBase> Section>
void RegisterSettingsSection() {
    RegisterSettingsSection([]() -> std::shared_ptr<SettingsFlyoutDataSourceBase> { return Async::Make<Section>(); });
}
void RegisterSettingsSection(std::shared_ptr<SettingsFlyoutDataSourceBase> (*make)());

/// Creates all sections, in the order in which the user sees them.
std::vector<std::shared_ptr<SettingsFlyoutDataSourceBase>> MakeSettingsSections();

}  // namespace Tavu
