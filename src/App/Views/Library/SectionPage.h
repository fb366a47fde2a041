#pragma once

#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Pages/IncrementalLoadingPage.h>
#include <App/Pages/SimpleIncrementalLoadingPageDataSource.h>

namespace Tavu {

struct SectionPageState : PageDataSourceState {
    TavuNet::TavuItemState section;
    TavuNet::TavuContainerState items;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("Items", items);
        saved("Section", section);
    }
};

/// Everything in one section of a library, as a wall.
class SectionPageDataSource : public SimpleIncrementalLoadingPageDataSource<DetailedItemDataSourceBase> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    using State = SectionPageState;
    State SaveState() const;
    bool RestoreState(const State& state);

    Async::Task<> LoadStateAsync(NavigationParameter section, std::stop_token token) override;

protected:
    QString Address() const override { return section_ ? section_->Address() + "/all" : QString(); }
    std::shared_ptr<DetailedItemDataSourceBase> CreateItem(const std::shared_ptr<TavuNet::TavuItem>& item) override {
        return Async::Make<DetailedItemDataSourceBase>(item);
    }
    void SetBreadcrumbs() override;

private:
    void SetSection(std::shared_ptr<TavuNet::TavuItem> section);

    std::shared_ptr<TavuNet::TavuItem> section_;  ///< null before the first load
};

class SectionPage : public IncrementalLoadingPage<SectionPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::MovieSectionPage;

    SectionPage();

    Q_INVOKABLE void Open(Tavu::BindableBase* tile);
    /// Goes on with it.
    Q_INVOKABLE void Play(Tavu::BindableBase* tile);
};

}  // namespace Tavu
