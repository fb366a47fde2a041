#pragma once

#include "PageBase.h"
#include "PageDataSource.h"

namespace Tavu {

enum class PageLoadingErrorDialogOutcome { Cancel = 0, Back = 1, Retry = 2 };

/// The part of `SuspendResumePage` that is the same for all data: loading it, refreshing it, and what people see when
/// that fails.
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
    /// For a page whose data belongs to somebody else, who keeps it.
    virtual std::shared_ptr<PageDataSource> ProvideDataSource() { return nullptr; }

    void CreateState(const QString& parameterKey) override;
    void LoadState(NavigationMode mode) override;

    /// Whoever loses the primary server is led home, to choose another one. Not from pages that have nothing of it.
    virtual bool NeedsPrimaryServer() const { return true; }

    /// Whether the server answers now, though it did not answer the request that failed.
    Async::Task<bool> IsThereAsync(std::exception_ptr failure);
    /// Asks whether to try again what failed; otherwise the user may have gone back. False when he is not here any
    /// more. Goes on by itself when the server is back.
    Async::Task<bool> AskToRetryAsync(QString title, std::exception_ptr failure);
    /// Whether it is worth trying again: tests the connection on which it failed.
    Async::Task<bool> CanRetryAsync(std::exception_ptr failure);

private:
    /// What the page is told at the beginning of a run, after a success and after a failure.
    struct Hooks {
        void (SuspendResumePageBase::*begin)();
        void (SuspendResumePageBase::*end)();
        void (SuspendResumePageBase::*error)();
    };
    using Work = std::function<Async::Task<>()>;

    virtual std::shared_ptr<PageDataSource> MakeDataSource() const = 0;
    virtual TavuNet::SavedAny SaveDataSource() const = 0;
    /// Null when there is none, or when it makes no sense any more.
    virtual std::shared_ptr<PageDataSource> RestoreDataSource(const TavuNet::SavedAny& state) const = 0;

    void SetDataSource(std::shared_ptr<PageDataSource> dataSource);
    Async::Task<> LoadAsync();
    void OnDataLoaded();
    void ReportVisit() const;

    // See LoadRecovery.cpp.

    std::shared_ptr<TavuNet::TavuServer> ServerBehind() const;
    Async::Task<> GetStateAsync(Work work, Hooks hooks);
    Async::Task<std::exception_ptr> TryAsync(Work work, std::exception_ptr lastFailure);
    Async::Task<bool> RecoverAsync(std::exception_ptr failure);
    void FollowConnections();
    Async::Task<> OnPrimaryServerConnectivityLostAsync();
    Async::Task<> LeaveLostServerAsync();

    std::shared_ptr<PageDataSource> dataSource_;
    std::optional<NavigationParameter> parameter_;  ///< none after a restart when it has no saved form
    bool isNew_ = false;                            ///< the data has not heard yet what it is about
    bool isLoadWanted_ = false;                     ///< as soon as the page has its visual items
    bool isLoading_ = false;
    int failedRuns_ = 0;                             ///< those that wait until it is worth trying again
    std::optional<Async::Task<>> lostConnectivity_;  ///< the last reaction to that
};

/// A page with data:
///
///     class MoviePage : public SuspendResumePage<MoviePageDataSource> {
///         Q_OBJECT
///         QML_ELEMENT
///         QML_UNCREATABLE("A PageFrame makes pages")
///     };
///
/// After a restart it is opened anew with what it was opened with (see `NavigationParameterState`). When the data has a
/// saved form, the page stands there with that at once, and needs no server. Such a form is a plain object, which the
/// thread pool writes and reads (see `TavuNet::Saved`), with a name of its own:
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

// Moc knows no templates, and qmllint knows only what moc tells it. So where a page or its data derives such a
// template, moc reads the plain base. These classes stand in namespace Tavu, and their constructors name the template
// only in sources: in a header, moc would take everything behind that for private, and QML would not find it.
#ifdef Q_MOC_RUN
#define SuspendResumePage Tavu::SuspendResumePageBase, private Data
#endif
