#pragma once

#include <App/Pages/Commands/PageCommands.h>
#include <Async/Scope.h>

#include <QPointer>

namespace Tavu {

/// What people can do with the row that they have chosen in the list of a page. The commands stand before the page's
/// own as long as there is such a row. Main thread only.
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
    /// Ends the choice with the row, during this visit.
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
