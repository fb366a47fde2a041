#pragma once

#include <App/Pages/SuspendResumePage.h>
#include <Async/Completion.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/SavedItems.h>

#include <QtQml/qqmlregistration.h>

namespace Tavu {

/// A plain page that shows one item of a server. Tests can make its loads fail, or wait forever.
struct FilmPageState : PageDataSourceState {
    TavuNet::TavuItemState item;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("Item", item);
    }
};

class FilmPageDataSource : public PageDataSource {
    Q_OBJECT
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)

public:
    using Item = std::shared_ptr<TavuNet::TavuItem>;
    using State = FilmPageState;

    QString Title() const { return item_ && isDetailed_ ? item_->GetTitle() : QString(); }

    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override {
        item_ = std::any_cast<Item>(parameter);
        co_await RefreshStateAsync(token);
    }
    Async::Task<> RefreshStateAsync(std::stop_token token) override {
        if (failure) std::rethrow_exception(std::exchange(failure, nullptr));
        if (isPatient) co_await never_.Awaited(Token());
        const auto details = co_await item_->Client()->GetContainerAsync(item_->Address(), token);
        item_ = details->Children().at(0);
        isDetailed_ = true;
        OnPropertiesChanged();
    }

    State SaveState() const { return {{}, item_ ? TavuNet::ToState(*item_) : TavuNet::TavuItemState()}; }
    bool RestoreState(const State& state) {
        item_ = ToItem(state.item);
        isDetailed_ = state.isDataLoaded;
        return item_ != nullptr;
    }

    inline static std::exception_ptr failure;  ///< of the next load
    inline static bool isPatient = false;      ///< the load waits forever, even after the user has left
    inline static int scopes = 0;              ///< that have not ended

private:
    void RegisterPageAndSubPageScope(Async::Scope& scope) override {
        ++scopes;
        connect(scope.Context(), &QObject::destroyed, [] { --scopes; });
    }

    const Async::Completion<> never_;
    Item item_;
    bool isDetailed_ = false;
};

class FilmPage : public SuspendResumePage<FilmPageDataSource> {
    Q_OBJECT

public:
    static constexpr auto Name = NavigationPage::MoviePage;

    FilmPage() { ++pages; }
    ~FilmPage() override { --pages; }

    /// Tells `facet` what happens from now on.
    void Watch(std::shared_ptr<PageFacet> facet) { AddFacet(std::move(facet)); }

    bool OnNavigatingFrom(NavigationMode) override { return !isStubborn; }

    inline static int pages = 0;
    bool isStubborn = false;
};

}  // namespace Tavu
