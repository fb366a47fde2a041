#pragma once

#include <App/Binding/BindableBase.h>

namespace Tavu {

/// The data of what the shell shows beside a page: settings, servers, help.
class FlyoutDataSource : public BindableBase {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString header READ GetHeader CONSTANT)

public:
    virtual void OnFlyoutLoaded() {}
    virtual void OnFlyoutUnloaded() {}
    virtual QString GetHeader() const { return {}; }
};

}  // namespace Tavu
