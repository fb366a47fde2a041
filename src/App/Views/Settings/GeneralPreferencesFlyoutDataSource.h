#pragma once

#include "SettingsFlyoutDataSourceBase.h"

namespace Tavu {

/// The settings for what other devices see of this one, how it reaches servers, and where it searches.
class GeneralPreferencesFlyoutDataSource : public SettingsFlyoutDataSourceBase {
    Q_OBJECT

public:
    GeneralPreferencesFlyoutDataSource();
};

}  // namespace Tavu
