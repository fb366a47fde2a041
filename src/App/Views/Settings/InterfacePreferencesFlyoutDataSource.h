#pragma once

#include "SettingsFlyoutDataSourceBase.h"

namespace Tavu {

/// How the window looks, and how people handle it.
class InterfacePreferencesFlyoutDataSource : public SettingsFlyoutDataSourceBase {
    Q_OBJECT

public:
    InterfacePreferencesFlyoutDataSource();
};

}  // namespace Tavu
