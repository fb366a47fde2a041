#pragma once

#include <App/Popups/FlyoutDataSource.h>
#include <App/Views/Shell/TavuShellDataSource.h>

namespace Tavu {

/// Which server the application shows: a panel to choose one.
class ServerPickerDataSource : public FlyoutDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::TavuShellDataSource* shell READ Shell CONSTANT)

public:
    explicit ServerPickerDataSource(TavuShellDataSource& shell) : shell_(shell) {}

    TavuShellDataSource* Shell() const { return &shell_; }

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Servers/ServerPicker.qml"); }
    QString GetHeader() const override { return tr("Servers"); }
    void OnFlyoutLoaded() override { shell_.LookForServers(); }

private:
    TavuShellDataSource& shell_;
};

}  // namespace Tavu
