#include "SectionPage.h"

#include "AdvancedFilteringPopup.h"

#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pages/SelectedItem.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Window/InputMode.h>
#include <Async/Thread.h>
#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Http/Paths.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/EnumNames.h>

#include <QKeyEvent>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto origin = "grid";

PlayQueue::Item ItemOf(BindableBase* tile) {
    const auto* shown = dynamic_cast<ITavuItemDataSource*>(tile);
    return shown ? shown->Item() : nullptr;
}

}  // namespace

SectionPage::SectionPage() : scan_(Async::Make<Command>(QString(), tr("Scan library"), "arrow-repeat")) {
    using enum StandardAppBarButton;
    AddFacet(Async::Make<BackgroundArtFacet>());
    AddStandardAppBar(Default | Sync);
    connect(scan_.get(), &Command::triggered, this, &SectionPage::Scan);
    Chrome().Commands()->Add(scan_, PageCommands::Place::More);
}

MetricsRecord SectionPage::GetMetricsPageProperties() const {
    const auto& section = DataSource().Item();
    const bool isMusic = DataSource().LibraryType() == TavuItemType::MusicSection;
    return {{"page", "library"},
            {"type", isMusic   ? "music"
                     : section ? ToMetricsType(*section)
                               : QString()},
            {"mode", QString::fromLatin1(EnumName(DataSource().ActivePivot())).toLower()}};
}

void SectionPage::OnNavigatedTo(NavigationMode mode) {
    IncrementalLoadingPage::OnNavigatedTo(mode);
    if (mode == NavigationMode::Back && DataSource().IsLibraryEmpty())
        LogExceptionIfFaulted(SkipEmptySectionAsync(PageScope().Token()));
}

void SectionPage::OnNavigatedFrom(NavigationMode mode) {
    IncrementalLoadingPage::OnNavigatedFrom(mode);
    SetZoomedOut(false);
}

void SectionPage::RegisterPageScope(Async::Scope& scope) {
    IncrementalLoadingPage::RegisterPageScope(scope);
    connect(&DataSource(), &SectionPageDataSource::viewTypeChanged, scope.Context(),
            [this] { ReportPageNavigation(); });
    const auto offer = [this] {
        const auto& section = DataSource().Item();
        const auto client = section ? TavuClient::FromItem(*section) : nullptr;
        scan_->SetHidden(!client || client->IsSecondaryServer());
        Chrome().SetSyncable(DataSource().Syncable());
    };
    connect(&DataSource(), &BindableBase::propertiesChanged, scope.Context(), offer);
    offer();
}

/// Marks the section in the menu after a restart. The page on show may be one that was opened from this one and belongs
/// to the same section.
bool SectionPage::RestoreState(const SavedDictionary& state) {
    if (!IncrementalLoadingPage::RestoreState(state)) return false;
    Chrome().SetSection(DataSource().Item());
    return true;
}

/// Goes back once more: the section has no items left.
Async::Task<> SectionPage::SkipEmptySectionAsync(std::stop_token) {
    co_await Async::Enter{Async::Home::Current()};
    if (IsInPage()) GoBack();
}

// Navigation in a long list.

void SectionPage::GoToLetter(int place) { GoToRow(DataSource().GetRowOfPlace(place)); }

void SectionPage::GoToRow(int row) {
    if (row < 0 || !DataSource().IsInBrowseMode()) return;
    SetZoomedOut(false);
    emit scrollToRowRequested(row);
    // With a remote control, the user continues at the focused item.
    if (Preferences::Current()->RemoteControlFriendlyInterface()) FocusItem(DataSource().ItemList()->ObjectAt(row));
}

bool SectionPage::OnBackPress() {
    if (!isZoomedOut_) return IncrementalLoadingPage::OnBackPress();
    SetZoomedOut(false);
    return true;
}

bool SectionPage::OnAcceleratorKeyActivated(const QKeyEvent& event) {
    const int key = event.key();
    const bool isLetter = key >= Qt::Key_A && key <= Qt::Key_Z;
    const bool isDigit = key >= Qt::Key_0 && key <= Qt::Key_9;
    const bool isPlain = !(event.modifiers() & ~Qt::ShiftModifier);
    if (event.type() != QEvent::KeyPress || !isPlain || !(isLetter || isDigit) || IsPopupOpen()) return false;
    const QString letter = isLetter ? QString(QChar(key)) : QStringLiteral("#");
    const int row = DataSource().GetRowByLetter(letter);
    if (!DataSource().IsInBrowseMode() || row < 0) return false;
    GoToRow(row);
    return true;
}

// Actions of the user.

void SectionPage::Open(BindableBase* tile) {
    const auto item = ItemOf(tile);
    if (!item) return;
    ReportItemClick(*item);
    if (item->IsMusicItem()) LogExceptionIfFaulted(PlayListAsync(tile, MediaType::Music));
    else if (item->IsPhotoItem()) LogExceptionIfFaulted(PlayListAsync(tile, MediaType::Photo));
    else LogExceptionIfFaulted(NavigateBySelectedItemAsync(*this, tile, item));
}

/// Plays the whole list, beginning with this item.
Async::Task<> SectionPage::PlayListAsync(BindableBase* tile, MediaType type) {
    SetSelectedItem(tile);
    co_await PlayNewPlayQueueAsync(
        *this,
        {.container = DataSource().Container(), .selectedItem = ItemOf(tile), .origin = origin, .queueType = type});
}

void SectionPage::OpenFromHub(BindableBase* tile) {
    const auto item = ItemOf(tile);
    if (!item) return;
    const auto* entry = dynamic_cast<HubDetailedItemDataSource*>(tile);
    ReportItemClick(*item, entry ? ToTavuMetricsContext(entry->HubIdentifier()).value_or(QString()) : QString());
    const bool isPhoto = DataSource().LibraryType() == TavuItemType::PhotoSection;
    if (isPhoto || item->IsMusicItem())
        LogExceptionIfFaulted(PlayHubAsync(*this, item, isPhoto ? MediaType::Photo : MediaType::Music, origin));
    else LogExceptionIfFaulted(NavigateBySelectedItemAsync(*this, tile, item));
}

void SectionPage::Play(BindableBase* tile) {
    if (const auto item = ItemOf(tile)) LogExceptionIfFaulted(PlayOnDeckVideoAsync(*this, item, origin));
}

void SectionPage::SelectViewType(const QString& title) {
    DataSource().SelectViewType(title);
    ReportToggleViewClick("library", DataSource().MetadataType(),
                          QString::fromLatin1(EnumName(DataSource().ViewType())).toLower());
}

void SectionPage::OpenFilters(const QRectF& button) { AdvancedFilteringPopup::Open(*this, button, DataSource()); }

void SectionPage::Scan() {
    Tavu::ReportClick({.action = "refresh", .type = "library", .mode = InputMode::LastInteraction()},
                      GetMetricsPageProperties());
    LogExceptionIfFaulted(ScanAsync(PageScope().Token()));
}

/// Asks the server to look for new files. Its answer comes when the scan begins, not when it ends.
Async::Task<> SectionPage::ScanAsync(std::stop_token visit) {
    const auto& section = DataSource().Item();
    QString failure;
    {
        const ProgressBarScope busy(this);
        try {
            const QString address = CombinePaths(section->Address(), "refresh");
            const auto response = co_await TavuClient::FromItem(*section)->GetAsync(address, visit);
            co_await response->ThrowIfUnsuccessfulAsync(visit);
            co_return;
        } catch (const TavuException&) {
            if (IsOperationCanceledException(std::current_exception())) throw;
            failure = FailureText();
        }
    }
    co_await ShowSimpleDialogAsync(tr("Error Scanning Section"), failure);
}

}  // namespace Tavu
