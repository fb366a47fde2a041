#pragma once

#include "SettingsFlyoutDataSourceBase.h"

namespace Tavu {

/// The settings for how the window looks and is controlled.
class InterfacePreferencesFlyoutDataSource : public SettingsFlyoutDataSourceBase {
    Q_OBJECT

public:
    InterfacePreferencesFlyoutDataSource();
};

}  // namespace Tavu
