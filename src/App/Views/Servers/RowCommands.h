#pragma once

#include <App/Binding/ListModel.h>
#include <App/Pages/Commands/PageCommands.h>
#include <Async/Scope.h>

#include <QPointer>

namespace Tavu {

/// The commands for the row that the user has chosen in the list of a page. They stand before the page's own commands
/// as long as there is such a row. Main thread only.
class RowCommands : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::BindableBase* row READ Row NOTIFY rowChanged)

public:
    explicit RowCommands(PageCommands& page);

    /// Null while none is chosen.
    BindableBase* Row() const { return row_; }
    Q_INVOKABLE void Choose(Tavu::BindableBase* row);
    /// Ends the choice when the row leaves the list, during this visit.
    void Follow(const ListModel& list, Async::Scope& visit);

    const std::shared_ptr<Command> edit = Async::Make<Command>("edit", tr("Edit"), "pencil");
    const std::shared_ptr<Command> test = Async::Make<Command>("test", tr("Test"), "speedometer2");
    const std::shared_ptr<Command> remove = Async::Make<Command>("delete", tr("Delete"), "trash");

signals:
    void rowChanged();

private:
    QPointer<BindableBase> row_;
};

}  // namespace Tavu
