#pragma once

#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Model/Lists/SimpleIncrementalLoadingPageDataSource.h>
#include <App/Pages/IncrementalLoadingPage.h>

namespace Tavu {

/// Everything in one section of a library, as a wall.
class SectionPageDataSource : public SimpleIncrementalLoadingPageDataSource<DetailedItemDataSourceBase> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    Async::Task<> LoadStateAsync(NavigationParameter section, std::stop_token token) override;

protected:
    QString Address() const override { return address_; }
    std::shared_ptr<DetailedItemDataSourceBase> CreateItem(const std::shared_ptr<TavuNet::TavuItem>& item) override {
        return Async::Make<DetailedItemDataSourceBase>(item);
    }
    void SetBreadcrumbs() override;

private:
    std::shared_ptr<TavuNet::TavuItem> section_;
    QString address_;
};

class SectionPage : public IncrementalLoadingPage<SectionPageDataSource> {
    Q_OBJECT
    QML_ANONYMOUS

public:
    Q_INVOKABLE void Open(Tavu::BindableBase* tile);
};

}  // namespace Tavu
