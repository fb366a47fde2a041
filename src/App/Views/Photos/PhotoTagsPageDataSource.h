#pragma once

#include <App/Binding/ObservableCollection.h>
#include <App/Model/Items/TavuItemDataSource.h>
#include <App/Pages/PageDataSource.h>

namespace Tavu {

/// Photos that have something in common with another one: the day, the month, what can be seen on them.
class PhotoTagGroupDataSource : public Tavu::TavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString count READ Count NOTIFY propertiesChanged)
    Q_PROPERTY(QString glyph READ Glyph NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)

public:
    using TavuItemDataSource::TavuItemDataSource;

    QString Title() const { return Item()->GetFirstOf({"summary", "title"}).toUpper(); }
    /// "1,204"
    QString Count() const;
    QString Glyph() const;
    /// Empty when the server has no picture.
    QString Image() const;
};

/// What the server relates to a photo.
class PhotoTagsPageDataSource : public Tavu::PageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* tagGroups READ TagGroups CONSTANT)

public:
    ListModel* TagGroups() const { return tagGroups_.get(); }
    ListModel* ItemList() const override { return TagGroups(); }

    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;

protected:
    void SetBreadcrumbs() override;

private:
    std::shared_ptr<TavuNet::TavuItem> item_;
    std::shared_ptr<PlayQueue> queue_;                   ///< has the photo; a group opened here may have replaced it
    std::shared_ptr<TavuNet::TavuContainer> container_;  ///< the server's answer; null without one
    const std::shared_ptr<ObservableCollection<PhotoTagGroupDataSource>> tagGroups_ =
        Async::Make<ObservableCollection<PhotoTagGroupDataSource>>();
};

}  // namespace Tavu
