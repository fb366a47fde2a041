#pragma once

#include "ChildDataSource.h"
#include "MoviePageDataSource.h"
#include "RichMediaPageDataSource.h"

namespace Tavu {

/// An artist with albums and, where the server has any, music videos.
class ArtistPageDataSource : public Tavu::RichMediaPageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* artistExtras READ ExtraList CONSTANT)

public:
    ArtistPageDataSource() : RichMediaPageDataSource("artist") {}

    ListModel* ItemList() const override { return albums_.get(); }
    /// The music videos.
    ListModel* ExtraList() const { return artistExtras_.get(); }
    /// Of all tracks.
    std::shared_ptr<TavuNet::TavuItem> AllItems() const override { return allItems_; }

protected:
    void ShowItems(const TavuNet::TavuContainer::Items& children) override;
    Async::Task<> LoadMoreAsync(std::stop_token token) override;
    void SetBreadcrumbs() override;

private:
    const std::shared_ptr<ObservableCollection<ChildDataSource>> albums_ =
        Async::Make<ObservableCollection<ChildDataSource>>();
    const std::shared_ptr<ObservableCollection<ExtraDataSource>> artistExtras_ =
        Async::Make<ObservableCollection<ExtraDataSource>>();
    std::shared_ptr<TavuNet::TavuItem> allItems_;
};

}  // namespace Tavu
