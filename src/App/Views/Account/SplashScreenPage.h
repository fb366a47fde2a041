#pragma once

#include <App/Pages/PageBase.h>

namespace Tavu {

class ShareOperation;

enum class SkipMyTavuPopupOutcome { Cancel = 0, Skip = 1 };

/// The first page. Signs in again, asks which user of the home is here, and shows a welcome on the first run. Then the
/// shell replaces this page. In a process for a shared link, that link is added to the watch later queue instead.
class SplashScreenPage : public Tavu::PageBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    Q_PROPERTY(bool isFirstRun READ IsFirstRun NOTIFY isFirstRunChanged)
    Q_PROPERTY(bool isShareTarget READ IsShareTarget NOTIFY activityChanged)
    /// What is done with the shared link, or why that failed; empty before.
    Q_PROPERTY(QString activityText MEMBER activityText_ NOTIFY activityChanged)
    Q_PROPERTY(bool activityFailed MEMBER activityFailed_ NOTIFY activityChanged)
    Q_PROPERTY(bool isShared READ IsShared NOTIFY activityChanged)

public:
    /// Whether to show the welcome: there is an account service, but nobody is signed in, and nobody has chosen to go
    /// on without an account.
    static bool IsFirstRunDue();

    /// Has to be called before `StartAsync`. `share` lives longer.
    void SetShareOperation(ShareOperation& share);
    /// Starts again when it is already running, as after a sleep of the machine.
    Async::Task<> StartAsync() { return StartAsync(start_.Begin()); }

    TavuNet::MetricsRecord GetMetricsPageProperties() const override;
    void OnPageActivated() override;

    bool IsFirstRun() const { return isFirstRun_; }
    bool IsShareTarget() const { return share_ != nullptr; }
    /// The shared link was added to the list.
    bool IsShared() const;

    // The buttons of the welcome.

    Q_INVOKABLE void SignIn();
    Q_INVOKABLE void CreateAccount();
    Q_INVOKABLE void Skip();
    /// The welcome comes back at the next start.
    Q_INVOKABLE void Close();

signals:
    void isFirstRunChanged();
    void activityChanged();
    /// The shell can replace this page; or the process for a shared link can end.
    void closed();

private:
    Async::Task<> StartAsync(std::stop_token run);
    void SetFirstRun(bool isFirstRun);
    Async::Task<bool> MayShareAsync();
    Async::Task<bool> AddToQueueAsync(std::stop_token run);
    void SetActivity(const QString& text, bool hasFailed);
    Async::Task<> ShowSignInPopupAsync(std::stop_token visit);
    Async::Task<> ShowJoinPopupAsync(std::stop_token visit);
    Async::Task<> ShowSkipPopupAsync(std::stop_token visit);
    void EndFirstRun();

    bool isFirstRun_ = false;
    std::shared_ptr<const void> userWait_;  ///< during the first run; see `AppCore::WaitForUser`
    ShareOperation* share_ = nullptr;
    QString activityText_;
    bool activityFailed_ = false;
    Async::Latest start_{Token()};
};

}  // namespace Tavu
