#pragma once

#include "SettingsFlyoutDataSourceBase.h"

namespace Tavu {

/// The settings for how videos and music are played.
class MediaPreferencesFlyoutDataSource : public SettingsFlyoutDataSourceBase {
    Q_OBJECT

public:
    MediaPreferencesFlyoutDataSource();
};

}  // namespace Tavu
