#pragma once

#include "MediaItemWithOrder.h"

#include <App/Binding/ObservableCollection.h>
#include <App/Views/Status/StatusPane.h>
#include <Foundation/CameraUpload/CameraUploadManager.h>

namespace Tavu {

/// The photos and videos that wait for their upload, and the upload that the user starts himself. Main thread only.
class CameraUploadStatusDataSource : public Tavu::StatusPane {  // for qmllint
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(bool isSignedIn READ IsSignedIn NOTIFY propertiesChanged)
    Q_PROPERTY(bool isEnabled READ IsEnabled NOTIFY propertiesChanged)
    /// The photos are another user's, who alone sees and uploads them.
    Q_PROPERTY(bool isOwnedByDifferentUser READ IsOwnedByDifferentUser NOTIFY propertiesChanged)
    /// Explains why this user has nothing to upload although somebody has turned it on; otherwise empty.
    Q_PROPERTY(QString absenceText READ AbsenceText NOTIFY propertiesChanged)
    Q_PROPERTY(QString description READ CameraUploadTaskDescription CONSTANT)
    /// The photo or video that is being uploaded, or comes next; null when none is left.
    Q_PROPERTY(Tavu::MediaItemWithOrder* currentlyUploadingMediaItem READ Current NOTIFY mediaItemsChanged)
    /// The first ones of those that wait behind it.
    Q_PROPERTY(Tavu::ListModel* mediaItemSubsetForUi READ SubsetData CONSTANT)
    Q_PROPERTY(bool isUpToDate READ IsUpToDate NOTIFY mediaItemsChanged)
    Q_PROPERTY(bool isUploading READ IsUploading NOTIFY isUploadingChanged)
    Q_PROPERTY(QString uploadStatus READ UploadStatus NOTIFY uploadStatusChanged)
    Q_PROPERTY(QString uploadTimeStatus READ UploadTimeStatus NOTIFY uploadStatusChanged)
    Q_PROPERTY(double totalUploadProgress READ TotalUploadProgress NOTIFY uploadStatusChanged)
    Q_PROPERTY(QString errorText READ ErrorText NOTIFY errorTextChanged)

public:
    CameraUploadStatusDataSource();

    bool IsSignedIn() const;
    /// Whether it is on for the user who is signed in.
    bool IsEnabled() const;
    bool IsOwnedByDifferentUser() const;
    QString AbsenceText() const;
    bool IsUpToDate() const { return mediaItems_.empty(); }
    bool IsUploading() const { return isUploading_; }
    const QString& UploadStatus() const { return uploadStatus_; }
    const QString& UploadTimeStatus() const { return uploadTimeStatus_; }
    double TotalUploadProgress() const { return totalUploadProgress_; }  ///< from 0 to 1
    const QString& ErrorText() const { return errorText_; }
    const ObservableCollection<MediaItemWithOrder>& MediaItemSubsetForUi() const { return *subset_; }

    /// Tells the user what is uploaded automatically, and when.
    static QString CameraUploadTaskDescription();
    /// Tells another user whose photos are uploaded.
    static QString DifferentUserMessage();

    /// Asks before it uses mobile data. Does nothing during an upload, and for another user than the owner.
    void UploadPictures();
    void CancelUpload();
    Q_INVOKABLE void ShowSettings();
    Q_INVOKABLE void SignIn();

    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token token) override {
        return RefreshStateAsync(std::move(token));
    }
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    void OnNavigatedTo(NavigationMode mode) override;
    void OnNavigatedFrom(NavigationMode mode) override;
    void OnAppResumed() override;
    void OnPropertiesChanged() override;

signals:
    void mediaItemsChanged();
    void isUploadingChanged();
    void uploadStatusChanged();
    void errorTextChanged();

private:
    MediaItemWithOrder* Current() const { return current_.get(); }
    ListModel* SubsetData() const { return subset_.get(); }

    Async::Task<> LoadLatestImagesAsync(std::stop_token run);
    Async::Task<> FollowOtherProcessAsync(std::stop_token visit);
    Async::Task<> FollowCameraFolderAsync(std::stop_token visit);
    void ShowMediaItems(std::vector<StorageFileWithPath> files);
    Async::Task<> UploadPicturesAsync();
    void OnTargetChanged();
    /// Returns an error message for the user; empty when all went well.
    Async::Task<QString> TryUploadAsync(std::stop_token work);
    Async::Task<QString> TryFindTargetAsync(CameraUploadTarget* target, std::stop_token token);
    void OnUploadStarting(const StorageFileWithPath& file, int current, int total);
    void OnUploadFinished(const StorageFileWithPath& file, int current, int total);
    void SetUploadStatus(const QString& status, const QString& timeStatus, double progress);
    void UpdateCommands();

    const std::shared_ptr<CameraUploadManager> manager_;
    std::vector<StorageFileWithPath> mediaItems_;  ///< the oldest first
    std::shared_ptr<MediaItemWithOrder> current_;
    const std::shared_ptr<ObservableCollection<MediaItemWithOrder>> subset_ =
        Async::Make<ObservableCollection<MediaItemWithOrder>>();
    const std::shared_ptr<Command> upload_, cancel_;
    Async::Latest load_{Token()};
    std::optional<Async::Scope> work_;         ///< none once the upload was cancelled
    std::chrono::milliseconds uploadBegin_{};  ///< by the clock's `Uptime`
    bool isUnknown_ = false;                   ///< the list of sent files could not be read
    bool isUploading_ = false;
    bool isFollowing_ = false;
    bool isSending_ = false;  ///< false while the upload waits for one of another process of ours
    QString uploadStatus_;
    QString uploadTimeStatus_;
    double totalUploadProgress_ = 0;
    QString errorText_;
};

}  // namespace Tavu
