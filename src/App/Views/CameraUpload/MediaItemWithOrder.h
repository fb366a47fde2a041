#pragma once

#include <App/Binding/BindableBase.h>
#include <Foundation/CameraUpload/CameraRoll.h>

namespace Tavu {

/// A photo or video that waits for its upload, as the status page shows it.
class MediaItemWithOrder : public Tavu::BindableBase {  // for qmllint
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString name READ Name CONSTANT)
    Q_PROPERTY(QString picture READ Picture CONSTANT)
    Q_PROPERTY(bool isClip READ IsClip CONSTANT)
    Q_PROPERTY(double uploadProgress READ UploadProgress NOTIFY uploadProgressChanged)

public:
    explicit MediaItemWithOrder(StorageFileWithPath file) : file_(std::move(file)) {}

    const StorageFileWithPath& File() const { return file_; }
    double UploadProgress() const { return uploadProgress_; }  ///< from 0 to 1
    void SetUploadProgress(double progress) {
        SetProperty(uploadProgress_, progress, &MediaItemWithOrder::uploadProgressChanged);
    }

signals:
    void uploadProgressChanged();

private:
    QString Name() const;
    QString Picture() const;
    bool IsClip() const { return file_.fileType == TavuNet::MetadataType::Clip; }

    const StorageFileWithPath file_;
    double uploadProgress_ = 0;
};

}  // namespace Tavu
