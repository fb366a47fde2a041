#pragma once

#include <Async/Scope.h>
#include <Core/Application/ApplicationBehavior.h>
#include <Platform/Process/ProcessWide.h>

#include <QPointer>

class QWindow;

namespace Tavu {

class Preferences;

/// Hides the mouse pointer while it does not move: over a playing video, and everywhere for users who prefer that
/// because they sit far away.
class AutoHideCursorApplicationBehavior : public ApplicationBehavior,
                                          public Async::Object,
                                          public Platform::ProcessWide<AutoHideCursorApplicationBehavior> {
    Q_OBJECT
public:
    AutoHideCursorApplicationBehavior(QWindow& window, Preferences& preferences, Async::Clock& clock);
    ~AutoHideCursorApplicationBehavior() override;

    void OnInitializingProcess() override;

    /// Lets a page hide the pointer whatever the user's preference is.
    void SetAutoHideMouseCursorPageOverride(bool isHiding);

signals:
    /// The user has moved the pointer, or released a button or finger, anywhere in the window.
    void pointerUsed();

private:
    bool eventFilter(QObject* window, QEvent* event) override;
    bool AutoHideMouseCursor() const;
    void Refresh();
    void HideCursor();
    void ShowCursor();
    void TakePointerAway();
    Async::Task<> HideCursorLaterAsync(std::stop_token token);

    const QPointer<QWindow> window_;
    Preferences& preferences_;
    Async::Clock& clock_;
    Async::Latest rest_{Token()};
    bool isPageOverride_ = false;
    bool isHidden_ = false;
    bool isAtKeys_ = false;  ///< the user has pressed a key since he moved the pointer
};

}  // namespace Tavu
