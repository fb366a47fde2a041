#pragma once

#include "PageBase.h"
#include "PageDataSource.h"

namespace Tavu {

enum class PageLoadingErrorDialogOutcome { Cancel = 0, Back = 1, Retry = 2 };

/// The part of `SuspendResumePage` that does not depend on the type of the data: loading and refreshing it, and what
/// the user sees when that fails.
class SuspendResumePageBase : public Tavu::PageBase {
    Q_OBJECT
    QML_ANONYMOUS

public:
    ~SuspendResumePageBase() override;

    QObject* UntypedDataSource() const override { return dataSource_.get(); }
    bool IsOpenedWith(const NavigationParameter& parameter) const override;
    QString OpenedAddress() const override;
    /// Ends when the page shows fresh data, or when the user has given up.
    Async::Task<> RefreshAsync() override;

    void OnNavigatedTo(NavigationMode mode) override;
    void OnNavigatedFrom(NavigationMode mode) override;
    void OnDropped() override {
        PageBase::OnDropped();
        dataSource_->EndPageAndSubPageScope();
    }
    void OnRestoredBehind() override;
    void OnPageActivated() override;
    void OnPageDeactivated() override;
    void OnAppResumed() override;
    void OnResumedState() override;

    TavuNet::SavedDictionary SaveState() const override;
    bool RestoreState(const TavuNet::SavedDictionary& state) override;
    static void RegisterSavedForm();

protected:
    /// For a page whose data belongs to another object, which keeps it.
    virtual std::shared_ptr<PageDataSource> ProvideDataSource() { return nullptr; }

    void CreateState(const QString& parameterKey) override;
    void LoadState(NavigationMode mode) override;

    /// When the primary server is lost, the user is taken to the home page to choose another one. False for pages that
    /// show nothing of that server.
    virtual bool NeedsPrimaryServer() const { return true; }

    /// Whether the server answers now, after a request that it did not answer.
    Async::Task<bool> IsThereAsync(std::exception_ptr failure);
    /// Shows the error and asks whether to try again. Returns true as well when the server is back before the user has
    /// answered; false when the user cancels, goes back or has left the page.
    Async::Task<bool> AskToRetryAsync(QString title, std::exception_ptr failure);
    /// Tests the connection on which the request failed. Returns whether it is worth trying again.
    Async::Task<bool> CanRetryAsync(std::exception_ptr failure);

private:
    /// The events that the page gets at the beginning of a load, after a success and after a failure.
    struct Hooks {
        void (SuspendResumePageBase::*begin)();
        void (SuspendResumePageBase::*end)();
        void (SuspendResumePageBase::*error)();
    };
    using Work = std::function<Async::Task<>()>;

    virtual std::shared_ptr<PageDataSource> MakeDataSource() const = 0;
    virtual TavuNet::SavedAny SaveDataSource() const = 0;
    /// Null when nothing was saved, or when the saved data is of no use any more.
    virtual std::shared_ptr<PageDataSource> RestoreDataSource(const TavuNet::SavedAny& state) const = 0;

    void SetDataSource(std::shared_ptr<PageDataSource> dataSource);
    Async::Task<> LoadAsync();
    void OnDataLoaded();
    void ReportVisit() const;

    // See SuspendResumePageRecovery.cpp.

    std::shared_ptr<TavuNet::TavuServer> ServerBehind() const;
    Async::Task<> GetStateAsync(Work work, Hooks hooks);
    Async::Task<std::exception_ptr> TryAsync(Work work, std::exception_ptr lastFailure);
    Async::Task<bool> RecoverAsync(std::exception_ptr failure);
    void FollowConnections();
    Async::Task<> OnPrimaryServerConnectivityLostAsync();
    Async::Task<> LeaveLostServerAsync();

    std::shared_ptr<PageDataSource> dataSource_;
    std::optional<NavigationParameter> parameter_;  ///< the page was opened with this; none after a restart when it has
                                                    ///< no saved form
    bool isNew_ = false;                            ///< the data has not got its parameter yet
    bool isLoadWanted_ = false;                     ///< load the data as soon as the page has its visual items
    bool isLoading_ = false;
    int failedRuns_ = 0;                             ///< how many failed loads wait until it is worth trying again
    std::optional<Async::Task<>> lostConnectivity_;  ///< the last run of `LeaveLostServerAsync`
};

/// A page with data:
///
///     class MoviePage : public SuspendResumePage<MoviePageDataSource> {
///         Q_OBJECT
///         QML_ELEMENT
///         QML_UNCREATABLE("A PageFrame makes pages")
///     };
///
/// After a restart the page is opened again with the same parameter (see `NavigationParameterState`). When its data has
/// a saved form, the page appears with the saved data at once, and needs no server. A saved form is a plain struct with
/// a name of its own, which the thread pool writes and reads (see `TavuNet::Saved`):
///
///     struct MoviePageState : PageDataSourceState {
///         TavuNet::TavuItemState item;
///         void Members(TavuNet::Saved& saved);  // those of the base first
///     };
///
///     class MoviePageDataSource : public PageDataSource {
///     public:
///         using State = MoviePageState;
///         State SaveState() const;                // at any time, also before the first load
///         bool RestoreState(const State& state);  // false when it makes no sense any more
template <class T>
class SuspendResumePage : public SuspendResumePageBase {
public:
    T& DataSource() const { return static_cast<T&>(*UntypedDataSource()); }

    static void RegisterSavedForm() {
        SuspendResumePageBase::RegisterSavedForm();
        if constexpr (hasSavedForm) TavuNet::SavedAny::Register<typename T::State>();
    }

private:
    static constexpr bool hasSavedForm = requires { typename T::State; };

    std::shared_ptr<PageDataSource> MakeDataSource() const override { return Async::Make<T>(); }

    TavuNet::SavedAny SaveDataSource() const override {
        if constexpr (hasSavedForm) {
            typename T::State state = DataSource().SaveState();
            state.isDataLoaded = DataSource().IsDataLoaded();
            return TavuNet::SavedAny(std::move(state));
        } else {
            return {};
        }
    }

    std::shared_ptr<PageDataSource> RestoreDataSource(const TavuNet::SavedAny& saved) const override {
        if constexpr (hasSavedForm) {
            const auto* state = saved.Get<typename T::State>();
            const auto dataSource = Async::Make<T>();
            if (!state || !dataSource->RestoreState(*state)) return nullptr;
            dataSource->SetDataLoaded(state->isDataLoaded);
            return dataSource;
        } else {
            return nullptr;
        }
    }
};

}  // namespace Tavu

// Moc does not understand templates, and qmllint knows only what moc tells it. So where a page or its data derives from
// such a template, this macro shows moc the plain base class. The derived classes are in namespace Tavu, and their
// constructors name the template only in source files: in a header, moc would take everything after that for private,
// and QML would not find it.
#ifdef Q_MOC_RUN
#define SuspendResumePage Tavu::SuspendResumePageBase, private Data
#endif
