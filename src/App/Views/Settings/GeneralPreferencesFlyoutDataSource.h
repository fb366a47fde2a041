#pragma once

#include "SettingsFlyoutDataSourceBase.h"

namespace Tavu {

/// What this device is to others, how it reaches servers, and where it searches.
class GeneralPreferencesFlyoutDataSource : public SettingsFlyoutDataSourceBase {
    Q_OBJECT

public:
    GeneralPreferencesFlyoutDataSource();
};

}  // namespace Tavu
