#pragma once

#include <App/Binding/BindableBase.h>

#include <QUrl>

namespace Tavu {

/// The data of a panel beside the page, as the settings or the servers, or of one section of it. `FlyoutContainer`
/// shows it, and may do so again.
class FlyoutDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString header READ GetHeader NOTIFY propertiesChanged)

public:
    /// The QML file of the panel, a `SidePanel`. A section of one has none.
    virtual QUrl View() const { return {}; }
    virtual QString GetHeader() const { return {}; }

    /// The panel is open, or not any more: for what has to be fresh only as long as somebody looks at it.
    virtual void OnFlyoutLoaded() {}
    virtual void OnFlyoutUnloaded() {}
};

}  // namespace Tavu
