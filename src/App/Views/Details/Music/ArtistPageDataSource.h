#pragma once

#include <App/Views/Details/ExtraDataSource.h>
#include <App/Views/Details/RichMediaPageDataSource.h>

namespace Tavu {

/// An artist with albums and, where the server has any, music videos.
class ArtistPageDataSource : public Tavu::RichMediaPageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* artistExtras READ ExtraList CONSTANT)

public:
    ArtistPageDataSource() : RichMediaPageDataSource("artist") {}

    /// The music videos.
    ListModel* ExtraList() const { return artistExtras_.get(); }
    std::vector<ListModel*> ItemLists() const override { return {ItemList(), ExtraList()}; }

    void OnResumedState() override;

protected:
    Async::Task<> LoadMoreAsync(std::stop_token token) override;
    void SetBreadcrumbs() override;

private:
    const std::shared_ptr<ObservableCollection<ExtraDataSource>> artistExtras_ =
        Async::Make<ObservableCollection<ExtraDataSource>>();
};

}  // namespace Tavu
