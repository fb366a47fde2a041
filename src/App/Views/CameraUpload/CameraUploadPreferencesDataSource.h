#pragma once

#include <App/Views/Settings/SettingsFlyoutDataSourceBase.h>
#include <Async/Scope.h>
#include <Foundation/CameraUpload/CameraUploadTarget.h>

namespace Tavu {

/// The settings of the camera upload: whether new photos and videos are uploaded, and where to. Once a library is
/// chosen, only the user changes it: a newly loaded list that lacks it, because its server is off, does not.
class CameraUploadPreferencesDataSource : public Tavu::SettingsFlyoutDataSourceBase {  // for qmllint
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(bool isSignedIn READ IsSignedIn NOTIFY propertiesChanged)
    Q_PROPERTY(bool isEnabled READ IsEnabled WRITE SetEnabled NOTIFY propertiesChanged)
    Q_PROPERTY(bool isToggleAvailable READ IsToggleAvailable NOTIFY propertiesChanged)
    Q_PROPERTY(bool isOwnedByDifferentUser READ IsOwnedByDifferentUser NOTIFY propertiesChanged)
    Q_PROPERTY(QString differentUserMessage READ DifferentUserMessage NOTIFY propertiesChanged)
    Q_PROPERTY(bool isProgressVisible READ IsProgressVisible NOTIFY propertiesChanged)
    Q_PROPERTY(bool hasServersAvailable READ HasServersAvailable NOTIFY propertiesChanged)
    Q_PROPERTY(QString obsoleteServerText READ ObsoleteServerText NOTIFY propertiesChanged)
    Q_PROPERTY(QStringList libraries READ Libraries NOTIFY propertiesChanged)
    Q_PROPERTY(int selectedLibrary READ SelectedLibrary WRITE SelectLibrary NOTIFY propertiesChanged)
    Q_PROPERTY(bool isCreateLibraryButtonEnabled READ IsCreateLibraryButtonEnabled NOTIFY propertiesChanged)
    Q_PROPERTY(QStringList albums READ Albums NOTIFY propertiesChanged)
    Q_PROPERTY(int selectedAlbum READ SelectedAlbum WRITE SelectAlbum NOTIFY propertiesChanged)
    Q_PROPERTY(QString nextCameraUploadText READ NextCameraUploadText NOTIFY propertiesChanged)
    Q_PROPERTY(bool isResetButtonEnabled READ IsResetButtonEnabled NOTIFY propertiesChanged)
    Q_PROPERTY(QString description READ Description CONSTANT)

public:
    CameraUploadPreferencesDataSource();

    QUrl View() const override {
        return QUrl("qrc:/qt/qml/Tavu/App/Views/CameraUpload/CameraUploadPreferencesContent.qml");
    }

    bool IsSignedIn() const;
    bool IsEnabled() const;
    void SetEnabled(bool isEnabled);
    /// Whether any server accepts camera uploads, even one that is not available now.
    bool IsToggleAvailable() const;
    bool IsOwnedByDifferentUser() const;
    QString DifferentUserMessage() const;
    bool IsProgressVisible() const { return isLoading_; }
    bool HasServersAvailable() const;
    QString ObsoleteServerText() const;

    /// The titles, with the names of their servers.
    QStringList Libraries() const;
    int SelectedLibrary() const { return selectedLibrary_; }  ///< -1 for none
    void SelectLibrary(int index);
    bool IsCreateLibraryButtonEnabled() const;

    /// The first entry stands for no album.
    QStringList Albums() const;
    int SelectedAlbum() const;
    void SelectAlbum(int index);

    QString NextCameraUploadText() const;
    bool IsResetButtonEnabled() const;
    QString Description() const;

    Q_INVOKABLE void CreateLibrary();
    Q_INVOKABLE void CreateAlbum();
    Q_INVOKABLE void Reset();
    Q_INVOKABLE void SignIn();

    void OnFlyoutLoaded() override;
    void OnFlyoutUnloaded() override;

private:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    Async::Task<> LoadLibrariesAsync(std::stop_token run);
    Async::Task<std::vector<CameraUploadSection>> GetLibrariesAsync(Server server, std::stop_token token);
    void ShowLibraries(std::vector<CameraUploadSection> libraries);
    Async::Task<> LoadAlbumsAsync(std::stop_token run);
    bool IsLibraryChosen() const;
    void Store(const CameraUploadSection& section);
    Async::Task<> RegisterAsync();
    Async::Task<> CreateLibraryAsync(std::stop_token token);
    Async::Task<> CreateLibraryAsync(Server server, QString name, bool enablePhotoAutoTags);
    Async::Task<> CreateAlbumAsync(std::stop_token token);
    Async::Task<> ResetAsync(std::stop_token token);

    Preferences& preferences_;
    std::vector<CameraUploadSection> libraries_;
    int selectedLibrary_ = -1;
    // The choices of all panels are numbered, so that a library that took long to create does not replace one that the
    // user has chosen meanwhile.
    static inline int choices_ = 0;
    static inline int lastChoice_ = 0;  ///< the number of the present choice
    QStringList albums_;                ///< of the chosen library
    bool isLoading_ = false;
    std::optional<Async::Scope> visit_;  ///< while the panel is open
    Async::Latest albumLoad_{Token()};
};

}  // namespace Tavu
