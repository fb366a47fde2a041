#pragma once

#include "ServerChoice.h"

#include <App/Popups/FlyoutDataSource.h>
#include <Foundation/Texts/Resources.h>

namespace Tavu {

/// The panel for choosing the server that the application shows.
class ServerPickerDataSource : public FlyoutDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ServerChoice* choice READ Choice CONSTANT)

public:
    explicit ServerPickerDataSource(std::shared_ptr<ServerChoice> choice) : choice_(std::move(choice)) {}

    ServerChoice* Choice() const { return choice_.get(); }
    /// The row that has the focus at first: the present server, or the first one.
    Q_INVOKABLE int FirstRow() const {
        const ListModel& servers = *choice_->ServerList();
        for (int row = 0; row < servers.Count(); ++row)
            if (servers.ObjectAt(row) == choice_->PrimaryServer()) return row;
        return 0;
    }

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Servers/ServerPicker.qml"); }
    QString GetHeader() const override { return Resources::GetString("ServerPickerControl_ProvideHeader_Locations"); }
    void OnFlyoutLoaded() override { choice_->LookForServers(); }

private:
    const std::shared_ptr<ServerChoice> choice_;
};

}  // namespace Tavu
