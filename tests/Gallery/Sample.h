#pragma once

#include <App/Controls/Tiles/SelectedItems.h>
#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Popups/ModelessMessage.h>

/// One row of a home page.
class SampleRow : public Tavu::TavuItemDataSource {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString title READ Title CONSTANT)
    Q_PROPERTY(QString kind READ Kind CONSTANT)
    Q_PROPERTY(Tavu::ListModel* items READ Items CONSTANT)

public:
    explicit SampleRow(const std::shared_ptr<TavuNet::TavuItem>& hub);

    QString Title() const { return Item()->GetTitle(); }
    /// "mixed", "episode", "album", "playlist" or "poster"
    QString Kind() const;
    Tavu::ListModel* Items() const { return tiles_.get(); }

    void OnPropertiesChanged() override;

private:
    using Tiles = Tavu::ObservableCollection<Tavu::DetailedItemDataSourceBase>;
    const std::shared_ptr<Tiles> tiles_ = Async::Make<Tiles>();
};

/// The content of the gallery: hubs and films of the primary server.
class Sample : public Tavu::BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* rows READ Rows CONSTANT)
    Q_PROPERTY(Tavu::ListModel* films READ Films CONSTANT)
    Q_PROPERTY(Tavu::SelectedItems* selectedItems READ Selection CONSTANT)
    Q_PROPERTY(Tavu::ListModel* messages READ Messages CONSTANT)

public:
    Sample();

    Tavu::ListModel* Rows() const { return rows_.get(); }
    Tavu::ListModel* Films() const { return films_.get(); }
    Tavu::SelectedItems* Selection() const { return selection_.get(); }
    Tavu::ListModel* Messages() const { return messages_.get(); }

    Async::Task<> RefreshStateAsync(std::stop_token token) override;

private:
    template <class T>
    using List = Tavu::ObservableCollection<T>;
    using Message = Tavu::ModelessMessageDataSource;

    const std::shared_ptr<List<SampleRow>> rows_ = Async::Make<List<SampleRow>>();
    const std::shared_ptr<List<Tavu::DetailedItemDataSourceBase>> films_ =
        Async::Make<List<Tavu::DetailedItemDataSourceBase>>();
    const std::shared_ptr<Tavu::SelectedItems> selection_ = Async::Make<Tavu::SelectedItems>();
    const std::shared_ptr<List<Message>> messages_ = Async::Make<List<Message>>();
};
