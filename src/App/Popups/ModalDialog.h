#pragma once

#include <App/Binding/ObservableCollection.h>
#include <Async/Completion.h>
#include <Net/Tools/EnumNames.h>
#include <Platform/ProcessWide.h>

#include <QPointF>
#include <QUrl>

namespace Tavu {

/// Base of every popup: what it knows and decides. `view` names the QML file that shows it and is given it as `popup`.
/// Made with `Async::Make` for one use. Main thread only.
class ModalDialogBase : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QUrl view READ View CONSTANT)
    Q_PROPERTY(bool canBeDismissed READ CanBeDismissed NOTIFY canBeDismissedChanged)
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
    };
    Q_ENUM(SizingMode)
    enum class VerticalPosition { AboveButton, BelowButton };
    Q_ENUM(VerticalPosition)
    enum class HorizontalPosition { LeftOfButton, CenterOfButton };
    Q_ENUM(HorizontalPosition)

    virtual QUrl View() const = 0;
    /// By Escape, Back and a press outside. Not while it does what cannot be taken back.
    virtual bool CanBeDismissed() const { return true; }
    virtual SizingMode Sizing() const { return SizingMode::AllowStretchingHorizontally; }

    // Where it hangs at a button, in the window. Set before it is shown.
    std::optional<QPointF> buttonOriginPoint;
    VerticalPosition verticalPosition = VerticalPosition::BelowButton;
    HorizontalPosition horizontalPosition = HorizontalPosition::CenterOfButton;

    bool IsOpen() const { return isOpen_; }
    Q_INVOKABLE void Close() { closing_.Set(); }
    /// Closes it; false when it cannot be dismissed now.
    Q_INVOKABLE virtual bool OnBackPress();

signals:
    void canBeDismissedChanged();
    void opened();
    void closed();

protected:
    /// Ends when it is closed, at the latest when `visit` stops; at once while another one covers the pages.
    Async::Task<> ShowUntilClosedAsync(std::stop_token visit);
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
template <class Outcome>
class ModalDialog : public ModalDialogBase {
public:
    /// Leaving the page closes it, and cancels the wait.
    Async::Task<Outcome> ShowAsync(std::stop_token visit) {
        co_await ShowUntilClosedAsync(visit);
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

/// The popups that are open, the topmost last; `PopupLayer` shows them.
class PopupHost : public BindableBase, public Platform::ProcessWide<PopupHost> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* popups READ Popups CONSTANT)
    Q_PROPERTY(Tavu::ModalDialogBase* cover READ Cover NOTIFY changed)

public:
    ListModel* Popups() const { return popups_.get(); }
    /// Null when none is open.
    ModalDialogBase* Top() const { return popups_->IsEmpty() ? nullptr : (*popups_)[popups_->Count() - 1].get(); }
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
