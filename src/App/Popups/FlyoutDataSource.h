#pragma once

#include <App/Binding/BindableBase.h>

#include <QUrl>

namespace Tavu {

/// The data of a panel beside the page, such as the settings or the list of servers, or of one section of such a panel.
/// `FlyoutContainer` shows it, maybe several times.
class FlyoutDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString header READ GetHeader NOTIFY propertiesChanged)

public:
    /// The QML file of the panel, a `SidePanel`. Empty for a section of a panel.
    virtual QUrl View() const { return {}; }
    virtual QString GetHeader() const { return {}; }

    /// Called when the panel has opened and when it has closed, for data that is kept up to date only while it is
    /// visible.
    virtual void OnFlyoutLoaded() {}
    virtual void OnFlyoutUnloaded() {}
};

}  // namespace Tavu
