#pragma once

#include "TavuShellDataSource.h"

#include <App/Pages/Navigation/PageFrame.h>
#include <App/Pages/Playback/BackgroundAudioElement.h>
#include <App/Pages/SuspendResumePage.h>
#include <Core/Application/IMainWindow.h>

namespace Tavu {

/// The page around all others: the menu, the heading, the commands and the background art. All pages with content are
/// in its inner frame.
class TavuShell : public SuspendResumePage<TavuShellDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    Q_PROPERTY(Tavu::PageFrame* innerFrame READ InnerFrame NOTIFY innerFrameChanged)
    Q_PROPERTY(bool isLocked READ IsLocked NOTIFY isLockedChanged)
    /// The current page is the home page.
    Q_PROPERTY(bool isMainPage READ IsMainPage NOTIFY pageChanged)
    /// The menu lies over the page, in a narrow window.
    Q_PROPERTY(bool isMenuOpen MEMBER isMenuOpen_ NOTIFY isMenuOpenChanged)

public:
    ~TavuShell() override;

    /// Null before the shell is open and the account unlocked.
    PageFrame* InnerFrame() const { return innerFrame_.get(); }

    /// The account is locked: nothing of the pages may be visible before the user has entered the PIN.
    bool IsLocked() const;
    bool IsMainPage() const;

    bool IsTavuShell() const override { return true; }
    void OnNavigatedTo(NavigationMode mode) override;
    void OnDropped() override;

    /// Refreshes the current page, as its own command does.
    Q_INVOKABLE void RefreshPage();

    /// Opens the panel with the servers to choose from, or closes it.
    Q_INVOKABLE void ShowPrimaryServerList();

    /// Opens the settings at their first section, or closes them.
    Q_INVOKABLE void ShowPreferences();
    void ShowPreferences(PreferencesPageSection section);
    /// Opens the sign-in, the choice of a user, or the settings of the account.
    Q_INVOKABLE void ShowAccount();

    /// Closes what is open over the page, the topmost first, or else goes back.
    Q_INVOKABLE bool OnBackPress() override;
    Q_INVOKABLE bool OnForwardPress() override;

signals:
    void innerFrameChanged();
    void isLockedChanged();
    void pageChanged();
    void isMenuOpenChanged();
    /// The user has pressed the key for the search.
    void searchBoxRequested();

protected:
    void RegisterPageScope(Async::Scope& scope) override;

private:
    /// Creates the inner frame, unless the account is locked: then this is called again after the PIN.
    void SetupInitialNavigation();
    Async::Task<> RefreshNowAndThenAsync(std::stop_token page);
    void OnPageChanged();
    void ShowPlaceInMenu();
    void LogBackgroundArt();
    void RefreshAll();
    void Search(const QString& text) { DataSource().SearchBox().Search(text); }
    void CloseFlyouts();
    /// A panel covers the page, or the menu of a narrow window. Then no key acts on the page.
    bool IsPageCovered() const;
    bool OnKey(const QKeyEvent& event);

    std::shared_ptr<PageFrame> innerFrame_;
    const std::shared_ptr<BackgroundAudioElement> backgroundAudio_ = Async::Make<BackgroundAudioElement>();
    QString backgroundArt_;  ///< of the current page
    bool isMenuOpen_ = false;
    qint64 userId_ = 0;  ///< the user when the shell was opened
    Async::Latest pageTime_{Token()};
};

}  // namespace Tavu
