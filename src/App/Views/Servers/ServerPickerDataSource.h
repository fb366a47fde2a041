#pragma once

#include "ServerChoice.h"

#include <App/Popups/FlyoutDataSource.h>

namespace Tavu {

/// Which server the application shows: a panel to choose one.
class ServerPickerDataSource : public FlyoutDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ServerChoice* choice READ Choice CONSTANT)

public:
    explicit ServerPickerDataSource(std::shared_ptr<ServerChoice> choice) : choice_(std::move(choice)) {}

    ServerChoice* Choice() const { return choice_.get(); }
    /// Where the keyboard begins: at the present server, else at the first.
    Q_INVOKABLE int FirstRow() const {
        const ListModel& servers = *choice_->ServerList();
        for (int row = 0; row < servers.Count(); ++row)
            if (servers.ObjectAt(row) == choice_->PrimaryServer()) return row;
        return 0;
    }

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Servers/ServerPicker.qml"); }
    QString GetHeader() const override { return tr("Servers"); }
    void OnFlyoutLoaded() override { choice_->LookForServers(); }

private:
    const std::shared_ptr<ServerChoice> choice_;
};

}  // namespace Tavu
