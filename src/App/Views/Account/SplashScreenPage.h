#pragma once

#include <App/Pages/PageBase.h>

namespace Tavu {

class ShareOperation;

enum class SkipMyTavuPopupOutcome { Cancel = 0, Skip = 1 };

/// The first page. It brings back who was signed in, asks who of the home sits there, and welcomes those who are new.
/// Then it gives way to the shell; or, in a process for a shared link, puts that on the list of what to watch later.
class SplashScreenPage : public Tavu::PageBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    Q_PROPERTY(bool isFirstRun READ IsFirstRun NOTIFY isFirstRunChanged)
    Q_PROPERTY(bool isShareTarget READ IsShareTarget NOTIFY activityChanged)
    /// What is done with the shared link, or why that failed; empty before.
    Q_PROPERTY(QString activityText MEMBER activityText_ NOTIFY activityChanged)
    Q_PROPERTY(bool activityFailed MEMBER activityFailed_ NOTIFY activityChanged)

public:
    /// Nobody is signed in, though one can, and nobody has said yet that he does not want to be.
    static bool IsFirstRunDue();

    /// Before the start. The operation lives longer.
    void SetShareOperation(ShareOperation& share);
    /// Begins anew when it runs already: the machine slept meanwhile.
    Async::Task<> StartAsync() { return StartAsync(start_.Begin()); }

    TavuNet::MetricsRecord GetMetricsPageProperties() const override;
    void OnPageActivated() override;

    bool IsFirstRun() const { return isFirstRun_; }
    bool IsShareTarget() const { return share_ != nullptr; }

    // What those who are new can do.

    Q_INVOKABLE void SignIn();
    Q_INVOKABLE void CreateAccount();
    Q_INVOKABLE void Skip();
    /// The welcome comes back at the next start.
    Q_INVOKABLE void Close();

signals:
    void isFirstRunChanged();
    void activityChanged();
    /// The shell may come, or the process for a shared link end.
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
    std::shared_ptr<const void> userWait_;  ///< during the first run
    ShareOperation* share_ = nullptr;
    QString activityText_;
    bool activityFailed_ = false;
    Async::Latest start_{Token()};
};

}  // namespace Tavu
