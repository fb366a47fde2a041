#pragma once

#include <App/Binding/ObservableCollection.h>
#include <App/Model/Items/StreamDataSource.h>
#include <App/Pages/PageDataSource.h>
#include <Async/Lock.h>

namespace Tavu {

/// The audio streams or the subtitles of a video on its page, and the selected one. Main thread only.
class StreamSelector : public Tavu::BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* streams READ Streams CONSTANT)
    Q_PROPERTY(QString description READ Description NOTIFY propertiesChanged)
    Q_PROPERTY(bool canSelect READ CanSelect NOTIFY propertiesChanged)
    Q_PROPERTY(bool hasWarning READ HasWarning NOTIFY propertiesChanged)

public:
    using Item = std::shared_ptr<TavuNet::TavuItem>;
    using Media = std::shared_ptr<TavuNet::TavuMedia>;

    /// `page` owns this object.
    StreamSelector(PageDataSource& page, TavuNet::TavuStreamType type) : page_(page), type_(type) {}

    /// `media` is the version of the item that plays.
    void Show(Item item, Media media);
    /// Reads the selection again, after it was changed elsewhere.
    void Refresh();

    ListModel* Streams() const { return streams_.get(); }
    /// The title of the selected stream: "English (AC-3 5.1)".
    QString Description() const;
    bool CanSelect() const;
    /// The server cannot select streams for this item. `ExplainWarning` tells the user why.
    bool HasWarning() const;

    /// Selects a stream on the server. Several calls are carried out one after the other. A failure is shown in a
    /// dialog, and the former selection remains.
    Q_INVOKABLE void Select(int row);
    Q_INVOKABLE void ExplainWarning();

private:
    bool IsAudio() const { return type_ == TavuNet::TavuStreamType::Audio; }
    void MarkSelected(int id);
    Async::Task<> SelectAsync(int id);

    PageDataSource& page_;
    const TavuNet::TavuStreamType type_;
    Item item_;
    Media media_;
    const std::shared_ptr<ObservableCollection<StreamDataSource>> streams_ =
        Async::Make<ObservableCollection<StreamDataSource>>();
    Async::Lock selection_;
};

}  // namespace Tavu
