#pragma once

#include "SettingsFlyoutDataSourceBase.h"

namespace Tavu {

/// How videos and music are played.
class MediaPreferencesFlyoutDataSource : public SettingsFlyoutDataSourceBase {
    Q_OBJECT

public:
    MediaPreferencesFlyoutDataSource();
};

}  // namespace Tavu
