#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Model/TavuMedia.h>

namespace Tavu {

/// A line in the menus where people choose the sound and the subtitles of a video. Main thread only.
class StreamDataSource : public BindableBase {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString formattedTitle READ FormattedTitle CONSTANT)
    Q_PROPERTY(bool isSelected READ IsSelected NOTIFY isSelectedChanged)

public:
    int Id() const { return id_; }
    /// "Unknown" when the file does not say.
    const QString& Language() const { return language_; }
    /// What `Description` says, and the stream's own title where that is needed: "English (AAC Stereo) · Commentary".
    QString FormattedTitle() const;
    /// Another line has the same description, so only the stream's own title tells them apart.
    void SetAmbiguous(bool isAmbiguous) { isAmbiguous_ = isAmbiguous; }

    bool IsSelected() const { return isSelected_; }
    void SetSelected(bool isSelected) { SetProperty(isSelected_, isSelected, &StreamDataSource::isSelectedChanged); }

    /// The same choice, perhaps of another part of the video.
    bool operator==(const StreamDataSource& other) const;

signals:
    void isSelectedChanged();

protected:
    explicit StreamDataSource(const TavuNet::TavuStream& stream);

    virtual QString Description() const = 0;
    /// The values in which two streams with equal identifiers and languages may still differ.
    virtual std::pair<QString, int> Form() const = 0;

private:
    const int id_;
    const QString language_;
    const QString title_;
    bool isAmbiguous_ = false;
    bool isSelected_ = false;
};

class AudioStreamDataSource : public StreamDataSource {
    Q_OBJECT
    QML_ANONYMOUS

public:
    explicit AudioStreamDataSource(const TavuNet::TavuStream& stream);

protected:
    /// "English (AC-3 5.1)".
    QString Description() const override;
    std::pair<QString, int> Form() const override { return {codec_, channels_}; }

private:
    const QString codec_;
    const int channels_;
};

class SubtitleStreamDataSource : public StreamDataSource {
    Q_OBJECT
    QML_ANONYMOUS

public:
    /// Without a stream it is the line for no subtitles.
    explicit SubtitleStreamDataSource(const TavuNet::TavuStream& stream = {});

protected:
    /// "English (SRT Forced)".
    QString Description() const override;
    std::pair<QString, int> Form() const override { return {format_, 0}; }

private:
    const QString format_;
    const bool isForced_;
};

}  // namespace Tavu
