#pragma once

#include <App/Binding/ObservableCollection.h>
#include <Async/Completion.h>
#include <Net/Tools/EnumNames.h>
#include <Platform/Process/ProcessWide.h>

#include <QPointF>
#include <QUrl>

namespace Tavu {

/// Base of whatever lies over a page: what it knows and decides. `view` names the QML file that shows it and is given
/// it as `popup`. Made with `Async::Make` for one use. Main thread only.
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
    /// By Escape and Back. Not while it does what cannot be taken back.
    virtual bool CanBeDismissed() const { return true; }
    /// The title bar shows the way back, which is `OnBackPress`.
    virtual bool CanGoBack() const { return CanBeDismissed(); }
    /// By a press outside, too; asked at each one. A form in the middle keeps what was typed into it.
    virtual bool IsLightDismissEnabled() const { return IsAtButton(); }
    virtual SizingMode Sizing() const { return SizingMode::AllowStretchingHorizontally; }

    // Where it hangs at a button, in the window. Set before it is shown.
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
    /// Ends when it is closed, at the latest when `visit` stops. False while another one covers the pages: then it was
    /// not shown.
    Async::Task<bool> ShowUntilClosedAsync(std::stop_token visit);
    /// Before its view is made.
    virtual void OnPopupOpening() {}
    /// For the log; empty for an outcome without a name.
    virtual std::string_view OutcomeName() const { return {}; }

private:
    bool IsAtButton() const { return buttonOriginPoint.has_value(); }
    QPointF ButtonOriginPoint() const { return buttonOriginPoint.value_or(QPointF()); }

    bool isOpen_ = false;
    const Async::Completion<> closing_;
};

/// A popup is a value to wait for:
///
///     const auto popup = Async::Make<PlayResumePopup>(item);
///     const RestartResumeDecision decision = co_await popup->ShowAsync(PageScope().Token());
///
/// `Base` is for those that have something in common, like forms.
template <class Outcome, std::derived_from<ModalDialogBase> Base = ModalDialogBase>
class ModalDialog : public Base {
public:
    /// Leaving the page closes it, and cancels the wait.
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

/// What lies over the pages, the topmost last; `PopupLayer` shows it.
class PopupHost : public BindableBase, public Platform::ProcessWide<PopupHost> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* popups READ Popups CONSTANT)
    Q_PROPERTY(Tavu::ModalDialogBase* top READ Top NOTIFY changed)
    Q_PROPERTY(Tavu::ModalDialogBase* cover READ Cover NOTIFY changed)

public:
    /// One that was closed stays there until it has gone from sight.
    ListModel* Popups() const { return popups_.get(); }
    /// `view` has shown it, and goes before it.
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
    /// Other than a panel beside the page.
    bool IsPopupOpen() const;
    /// The one that takes the place of the page; null without such a one.
    ModalDialogBase* Cover() const;
    /// None of them has another outcome than it has now.
    void CloseAll();

signals:
    /// Somebody pressed the key for it in a popup, which has closed.
    void homeRequested();
    void changed();

private:
    friend ModalDialogBase;

    const std::shared_ptr<ObservableCollection<ModalDialogBase>> popups_ =
        Async::Make<ObservableCollection<ModalDialogBase>>();
};

}  // namespace Tavu
