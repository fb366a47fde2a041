#pragma once

#include "SyncItemPopupDataSource.h"

#include <App/Binding/ProgressBarScope.h>
#include <App/Popups/ModalDialog.h>

namespace Tavu {

enum class SyncItemPopupOutcome { Cancelled = 0, Created = 1, Edited = 2, Deleted = 3 };

/// The form for the limit and the quality of a sync item, which it saves or deletes at the account service. Works on a
/// copy of the item, so that nothing changes before the user saves it.
///
///     const auto popup = Async::Make<SyncItemPopup>(item);
///     const SyncItemPopupOutcome outcome = co_await popup->ShowAsync(PageScope().Token());
class SyncItemPopup : public ModalDialog<SyncItemPopupOutcome> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(Tavu::SyncItemPopupDataSource* dataSource READ GetDataSource CONSTANT)
    Q_PROPERTY(Tavu::ReferenceCountedProgressBar* progressBar READ GetProgressBar CONSTANT)
    Q_PROPERTY(bool canDelete MEMBER canDelete_ CONSTANT)
    Q_PROPERTY(bool isWorking READ IsWorking NOTIFY isWorkingChanged)

public:
    /// Whether the form can delete the item. In lists of sync items, the list itself has that command.
    enum class Deletion { Elsewhere, Here };

    /// An item that the account service does not know yet is created when the user saves it.
    explicit SyncItemPopup(TavuSyncItem item, Deletion deletion = Deletion::Elsewhere);

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Sync/SyncItemPopup.qml"); }
    /// Clicks outside do not close the popup when the user may have typed a title, or while it is working.
    bool IsLightDismissEnabled() const override { return !isWorking_ && !dataSource_->IsTitleEditable(); }

    SyncItemPopupDataSource& DataSource() const { return *dataSource_; }
    /// Whether it is saving or deleting. If the user closes the popup meanwhile, a failure is not shown.
    bool IsWorking() const { return isWorking_; }

    Q_INVOKABLE void Save();
    Q_INVOKABLE void Delete();

signals:
    void isWorkingChanged();

protected:
    SyncItemPopupOutcome GetOutcome() const override { return outcome_; }

private:
    SyncItemPopupDataSource* GetDataSource() const { return dataSource_.get(); }
    ReferenceCountedProgressBar* GetProgressBar() const { return progressBar_.get(); }

    /// Closes the popup with `outcome` when the work is done.
    Async::Task<> FinishAsync(Async::Task<bool> work, SyncItemPopupOutcome outcome, QString failureTitle);

    const std::shared_ptr<SyncItemPopupDataSource> dataSource_;
    const std::shared_ptr<ReferenceCountedProgressBar> progressBar_ = Async::Make<ReferenceCountedProgressBar>();
    const bool canDelete_;
    bool isWorking_ = false;
    SyncItemPopupOutcome outcome_ = SyncItemPopupOutcome::Cancelled;
};

}  // namespace Tavu
