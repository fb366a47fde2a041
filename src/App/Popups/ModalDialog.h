#pragma once

#include <App/Binding/ObservableCollection.h>
#include <Async/Completion.h>
#include <Net/Tools/EnumNames.h>
#include <Platform/Process/ProcessWide.h>

#include <QPointF>
#include <QUrl>

namespace Tavu {

/// Base of all popups and panels over a page: their data and behaviour. `view` is the QML file that shows the popup,
/// and gets this object as its property `popup`. Made with `Async::Make` for one use. Main thread only.
class ModalDialogBase : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QUrl view READ View CONSTANT)
    Q_PROPERTY(bool isOpen READ IsOpen NOTIFY closed)
    Q_PROPERTY(bool canBeDismissed READ CanBeDismissed NOTIFY canBeDismissedChanged)
    Q_PROPERTY(bool canGoBack READ CanGoBack NOTIFY canBeDismissedChanged)
    Q_PROPERTY(bool isLightDismissEnabled READ IsLightDismissEnabled)
    Q_PROPERTY(SizingMode sizingMode READ Sizing CONSTANT)
    Q_PROPERTY(bool isAtButton READ IsAtButton CONSTANT)
    Q_PROPERTY(QPointF buttonOriginPoint READ ButtonOriginPoint CONSTANT)
    Q_PROPERTY(VerticalPosition verticalPosition MEMBER verticalPosition CONSTANT)
    Q_PROPERTY(HorizontalPosition horizontalPosition MEMBER horizontalPosition CONSTANT)

public:
    enum class SizingMode {
        NonFullscreen,                ///< its own size
        AllowStretchingHorizontally,  ///< in the middle, as wide as it likes
        ForceFullscreen,              ///< covers everything
        CenterFullScreen,             ///< in the middle
        BesideThePage,                ///< along the end edge of the window
    };
    Q_ENUM(SizingMode)
    enum class VerticalPosition { AboveButton, BelowButton };
    Q_ENUM(VerticalPosition)
    enum class HorizontalPosition { LeftOfButton, CenterOfButton };
    Q_ENUM(HorizontalPosition)

    virtual QUrl View() const = 0;
    /// Whether Escape and Back close the popup. False while it does something that cannot be undone.
    virtual bool CanBeDismissed() const { return true; }
    /// Whether the title bar shows a Back button, which calls `OnBackPress`.
    virtual bool CanGoBack() const { return CanBeDismissed(); }
    /// Whether a press outside closes the popup, too; asked at each press. False for a form in the middle of the
    /// window, so that nobody loses by accident what was typed into it.
    virtual bool IsLightDismissEnabled() const { return IsAtButton(); }
    virtual SizingMode Sizing() const { return SizingMode::AllowStretchingHorizontally; }

    // For a popup at a button: the place in the window's coordinates. Set before the popup is shown.
    std::optional<QPointF> buttonOriginPoint;
    VerticalPosition verticalPosition = VerticalPosition::BelowButton;
    HorizontalPosition horizontalPosition = HorizontalPosition::CenterOfButton;

    bool IsOpen() const { return isOpen_; }
    Q_INVOKABLE void Close();
    /// Closes it; false when it cannot be dismissed now.
    Q_INVOKABLE virtual bool OnBackPress();

signals:
    void canBeDismissedChanged();
    void opened();
    void closed();

protected:
    /// Closes the popup when its work is done, and not at a press: an Enter that comes too late does nothing.
    void CloseByItself();
    /// Shows the popup and ends when it is closed, at the latest when `visit` stops. False when it was not shown, since
    /// another popup covers the pages or there is no window any more.
    Async::Task<bool> ShowUntilClosedAsync(std::stop_token visit);
    /// Called before the view is made.
    virtual void OnPopupOpening() {}
    /// The name of the outcome in the log; empty when it has none.
    virtual std::string_view OutcomeName() const { return {}; }

private:
    bool IsAtButton() const { return buttonOriginPoint.has_value(); }
    QPointF ButtonOriginPoint() const { return buttonOriginPoint.value_or(QPointF()); }

    bool isOpen_ = false;
    const Async::Completion<> closing_;
};

/// A popup whose outcome the caller awaits:
///
///     const auto popup = Async::Make<PlayResumePopup>(item);
///     const RestartResumeDecision decision = co_await popup->ShowAsync(PageScope().Token());
///
/// `Base` is for popups that have more in common, like forms.
template <class Outcome, std::derived_from<ModalDialogBase> Base = ModalDialogBase>
class ModalDialog : public Base {
public:
    /// When the user leaves the page, `visit` stops, which closes the popup and cancels this task.
    Async::Task<Outcome> ShowAsync(std::stop_token visit) {
        co_await this->ShowUntilClosedAsync(visit);
        co_return GetOutcome();
    }

protected:
    virtual Outcome GetOutcome() const { return {}; }

private:
    std::string_view OutcomeName() const override {
        if constexpr (std::is_enum_v<Outcome>) return TavuNet::EnumName(GetOutcome());
        else if constexpr (requires(Outcome outcome) { TavuNet::EnumName(outcome.value()); })
            return GetOutcome() ? TavuNet::EnumName(*GetOutcome()) : std::string_view();
        else return {};
    }
};

/// All popups and panels over the pages, the topmost last. `PopupLayer` shows them.
class PopupHost : public BindableBase, public Platform::ProcessWide<PopupHost> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* popups READ Popups CONSTANT)
    Q_PROPERTY(Tavu::ModalDialogBase* top READ Top NOTIFY changed)
    Q_PROPERTY(Tavu::ModalDialogBase* cover READ Cover NOTIFY changed)

public:
    /// A closed popup stays in the list until its closing animation is over.
    ListModel* Popups() const { return popups_.get(); }
    /// Removes a closed popup from the list, and keeps it alive until its `view` is destroyed.
    Q_INVOKABLE void Remove(Tavu::ModalDialogBase* closed, QObject* view);

    /// The topmost that is open; null when there is none.
    ModalDialogBase* Top() const { return Find<ModalDialogBase>(); }
    /// The topmost of a kind.
    template <std::derived_from<ModalDialogBase> Kind>
    Kind* Find() const {
        for (int row = popups_->Count() - 1; row >= 0; --row)
            if (auto* popup = qobject_cast<Kind*>((*popups_)[row].get()); popup && popup->IsOpen()) return popup;
        return nullptr;
    }
    /// Whether any popup is open, apart from a panel beside the page.
    bool IsPopupOpen() const;
    /// The open popup that covers the whole window in place of the page; null when there is none.
    ModalDialogBase* Cover() const;
    /// Closes all popups with the outcomes that they have now.
    void CloseAll();

signals:
    /// The user has pressed the Home key in a popup, which has closed.
    void homeRequested();
    void changed();

private:
    friend ModalDialogBase;

    const std::shared_ptr<ObservableCollection<ModalDialogBase>> popups_ =
        Async::Make<ObservableCollection<ModalDialogBase>>();
};

}  // namespace Tavu
