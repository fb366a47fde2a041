#pragma once

#include "SectionPageDataSource.h"

#include <App/Pages/Lists/IncrementalLoadingPage.h>

#include <array>

namespace Tavu {

/// A section of a library, whatever is in it: films, shows, music or photos.
class SectionPage : public IncrementalLoadingPage<SectionPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    Q_PROPERTY(bool isZoomedOut READ IsZoomedOut WRITE SetZoomedOut NOTIFY isZoomedOutChanged)

public:
    static constexpr auto Name = NavigationPage::MovieSectionPage;
    static constexpr std::array OtherNames{NavigationPage::ShowSectionPage, NavigationPage::MusicSectionPage,
                                           NavigationPage::PhotoSectionPage};

    SectionPage();

    std::optional<NavigationPage> Kind() const override { return DataSource().Kind().page; }
    TavuNet::MetricsRecord GetMetricsPageProperties() const override;

    /// Whether the letters for jumping through the list are shown over it.
    bool IsZoomedOut() const { return isZoomedOut_; }
    void SetZoomedOut(bool isZoomedOut) { SetProperty(isZoomedOut_, isZoomedOut, &SectionPage::isZoomedOutChanged); }
    /// Scrolls to the first item with the letter at this place in the data source's `letters`.
    Q_INVOKABLE void GoToLetter(int place);

    /// Opens or plays an item of the list.
    Q_INVOKABLE void Open(Tavu::BindableBase* tile);
    /// Opens or plays an item of one of the server's hubs.
    Q_INVOKABLE void OpenFromHub(Tavu::BindableBase* tile);
    /// Plays a video, from where the user left off.
    Q_INVOKABLE void Play(Tavu::BindableBase* tile);
    Q_INVOKABLE void SelectViewType(const QString& title);
    /// `button` is the rectangle of the button, in window coordinates.
    Q_INVOKABLE void OpenFilters(const QRectF& button);

    void OnNavigatedTo(NavigationMode mode) override;
    void OnNavigatedFrom(NavigationMode mode) override;
    bool OnBackPress() override;
    bool OnAcceleratorKeyActivated(const QKeyEvent& event) override;
    bool RestoreState(const TavuNet::SavedDictionary& state) override;

signals:
    void isZoomedOutChanged();
    /// The view has to scroll until this row is at the top.
    void scrollToRowRequested(int row);

protected:
    void RegisterPageScope(Async::Scope& scope) override;

private:
    void GoToRow(int row);
    void Scan();
    Async::Task<> ScanAsync(std::stop_token visit);
    Async::Task<> SkipEmptySectionAsync(std::stop_token visit);
    Async::Task<> PlayListAsync(BindableBase* tile, TavuNet::MediaType type);

    bool isZoomedOut_ = false;
    const std::shared_ptr<Command> scan_;
};

}  // namespace Tavu
