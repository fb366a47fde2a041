#pragma once

#include "FlyoutDataSource.h"
#include "ModalDialog.h"

namespace Tavu {

/// A panel at the end edge of the window, beside the page. Only one is open, and none survives its page.
///
///     const auto picker = Async::Make<FolderPickerDataSource>();
///     co_await FlyoutContainer::DisplayFlyoutAsync(picker, {.parameter = folder}, PageScope().Token());
///     Use(picker->ChosenFolder());
class FlyoutContainer : public Tavu::ModalDialogBase {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::FlyoutDataSource* dataSource READ DataSource CONSTANT)
    Q_PROPERTY(bool keepFocus READ KeepFocus NOTIFY keepFocusChanged)

public:
    struct Opening {
        NavigationParameter parameter = {};  ///< for the `LoadStateAsync` of the data
        bool keepFocus = false;              ///< the keyboard stays where it is, as in a search box
    };

    /// Opens a panel and ends when it is closed, at the latest when `visit` stops. When such a panel is open already,
    /// it is closed instead. False whenever no panel was opened.
    static Async::Task<bool> DisplayFlyoutAsync(std::shared_ptr<FlyoutDataSource> dataSource, Opening opening,
                                                std::stop_token visit);
    static void CloseFlyouts();
    /// Null when none is open.
    static FlyoutContainer* Shown();

    FlyoutContainer(std::shared_ptr<FlyoutDataSource> dataSource, Opening opening);

    FlyoutDataSource* DataSource() const { return dataSource_.get(); }
    /// The focus stays on the page, which people go on using.
    bool KeepFocus() const { return opening_.keepFocus; }
    Q_INVOKABLE void TakeFocus() { SetProperty(opening_.keepFocus, false, &FlyoutContainer::keepFocusChanged); }

    QUrl View() const override { return dataSource_->View(); }
    SizingMode Sizing() const override { return SizingMode::BesideThePage; }
    bool IsLightDismissEnabled() const override { return true; }

signals:
    void keepFocusChanged();

protected:
    void OnPopupOpening() override;

private:
    const std::shared_ptr<FlyoutDataSource> dataSource_;
    Opening opening_;
};

}  // namespace Tavu
