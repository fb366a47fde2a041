#pragma once

#include <App/Pages/Commands/PageCommands.h>
#include <App/Pages/PageDataSource.h>

#include <QUrl>

namespace Tavu {

/// The panes of the status page, in their order. It can be opened with one of them.
enum class StatusPivot { Sync, CameraUpload, Friends };

/// Base class for the data of a pane of the status page. A feature has its pane in its own folder, and a line for it in
/// the constructor of `StatusPageDataSource`, which passes on all loads and navigation events.
///
/// The pane's QML file has two required properties: `StatusPage page`, and `dataSource` of the pane's own type.
class StatusPane : public Tavu::PageDataSource {  // for qmllint
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title MEMBER title_ CONSTANT)
    Q_PROPERTY(QUrl view MEMBER view_ CONSTANT)

public:
    StatusPivot Pivot() const { return pivot_; }
    /// The pane's own commands. The page shows them together with the pane, before the standard commands.
    const PageCommands::Commands& Commands() const { return commands_; }

protected:
    StatusPane(StatusPivot pivot, QString title, QUrl view)
        : pivot_(pivot), title_(std::move(title)), view_(std::move(view)) {}

    /// Call this in constructors only.
    void AddCommand(std::shared_ptr<Command> command) { commands_.push_back(std::move(command)); }

private:
    const StatusPivot pivot_;
    const QString title_;
    const QUrl view_;
    PageCommands::Commands commands_;
};

}  // namespace Tavu
