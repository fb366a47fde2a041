#pragma once

#include <App/Pages/PageBase.h>

namespace Tavu {

enum class SkipMyTavuPopupOutcome { Cancel = 0, Skip = 1 };

/// The first page. It brings back who was signed in, asks who of the home sits there, and welcomes those who are new.
/// Then it gives way to the shell.
class SplashScreenPage : public PageBase {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(bool isFirstRun READ IsFirstRun NOTIFY isFirstRunChanged)
    Q_PROPERTY(bool isBusy READ IsBusy NOTIFY isBusyChanged)

public:
    /// Nobody is signed in, and nobody has said yet that he does not want to be.
    static bool IsFirstRunDue();

    /// Begins anew when it runs already: the machine slept meanwhile.
    Async::Task<> StartAsync() { return StartAsync(start_.Begin()); }

    bool IsFirstRun() const { return isFirstRun_; }
    bool IsBusy() const { return isBusy_; }

    // What those who are new can do.

    Q_INVOKABLE void SignIn();
    Q_INVOKABLE void CreateAccount();
    Q_INVOKABLE void Skip();
    /// The welcome comes back at the next start.
    Q_INVOKABLE void Close() { emit closed(); }

signals:
    void isFirstRunChanged();
    void isBusyChanged();
    /// The shell may come.
    void closed();

private:
    Async::Task<> StartAsync(std::stop_token run);
    Async::Task<> ShowSignInPopupAsync(std::stop_token visit);
    Async::Task<> ShowJoinPopupAsync(std::stop_token visit);
    Async::Task<> ShowSkipPopupAsync(std::stop_token visit);
    void EndFirstRun();

    bool isFirstRun_ = false;
    bool isBusy_ = false;
    Async::Latest start_{Token()};
};

}  // namespace Tavu
