#include "SearchBoxDataSource.h"

#include "SearchResultsPage.h"

#include <App/Popups/FlyoutContainer.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// How long the user has to pause before the search begins.
constexpr std::chrono::milliseconds pauseInTyping{750};

bool HasQuickSearch() {
    const auto server = TavuServerManager::Current()->PrimaryServer();
    return server && server->IsVersionOrGreater(ServerKnowledge::HubsSearchVersion);
}

bool IsNarrow() {
    const auto* page = PageNavigation::Current();
    return page && page->LayoutState() == LayoutAwareState::Thin;
}

}  // namespace

SearchBoxDataSource::SearchBoxDataSource() {
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, this,
                     [this](AccountChange change) {
                         if (!IsAnotherUser(change)) return;
                         typing_.End();
                         SetText({});
                         quickSearch_->Clear();
                     });
}

void SearchBoxDataSource::Edit(const QString& text) {
    SetText(text);
    if (HasQuickSearch() && !IsNarrow()) LogExceptionIfFaulted(SearchSoonAsync(typing_.Begin()));
}

Async::Task<> SearchBoxDataSource::SearchSoonAsync(std::stop_token typing) {
    co_await Async::Clock::Current().DelayAsync(pauseInTyping, typing);
    HandleSearchRequest(text_, Keyboard::InBox);
}

void SearchBoxDataSource::Submit() { Search(text_, IsNarrow() ? Keyboard::InResults : Keyboard::InBox); }

void SearchBoxDataSource::Search(const QString& text, Keyboard keyboard) {
    typing_.End();
    if (HasQuickSearch()) return HandleSearchRequest(text, keyboard);
    if (text.trimmed().isEmpty()) return;
    SearchResultsPage::Show(text);
    emit searched();
}

void SearchBoxDataSource::HandleSearchRequest(const QString& text, Keyboard keyboard) {
    Log("TavuShell").Info("Handling a search request - [{0}]", text);
    const QString query = text.trimmed();  // phone keyboards add a space, and servers don't ignore it
    if (query.isEmpty()) return FlyoutContainer::CloseFlyouts();
    const bool keepFocus = keyboard == Keyboard::InBox;
    quickSearch_->SetHeader(keepFocus ? QString() : query);
    if (!Panel())
        LogExceptionIfFaulted(FlyoutContainer::DisplayFlyoutAsync(quickSearch_, {.keepFocus = keepFocus}, Token()));
    if (!Panel()) return;  // it cannot open while something covers the pages
    if (!keepFocus) Panel()->TakeFocus();
    LogExceptionIfFaulted(quickSearch_->ResolveSearchResultsAsync(query));
    emit searched();
}

bool SearchBoxDataSource::EnterResults() {
    auto* panel = Panel();
    if (!panel || quickSearch_->QuickSearchHubDataSources().IsEmpty()) return false;
    panel->TakeFocus();
    return true;
}

FlyoutContainer* SearchBoxDataSource::Panel() const {
    auto* panel = FlyoutContainer::Shown();
    return panel && panel->DataSource() == quickSearch_.get() ? panel : nullptr;
}

}  // namespace Tavu
