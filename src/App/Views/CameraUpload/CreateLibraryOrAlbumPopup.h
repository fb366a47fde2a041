#pragma once

#include <App/Popups/ModalDialog.h>
#include <Net/Devices/TavuServer.h>

namespace Tavu {

/// Asks for the name of a new library for uploads, and its server, or of a new album. It does not create them. The
/// outcome is the name; empty when the user has cancelled.
class CreateLibraryOrAlbumPopup : public Tavu::ModalDialog<QString> {  // for qmllint
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QString heading MEMBER heading_ CONSTANT)
    Q_PROPERTY(QString title MEMBER title_ CONSTANT)
    Q_PROPERTY(QString chosenName MEMBER chosenName_ WRITE SetChosenName NOTIFY changed)
    Q_PROPERTY(QStringList servers READ ServerNames CONSTANT)
    Q_PROPERTY(int selectedServer MEMBER selectedServer_ NOTIFY changed)
    Q_PROPERTY(bool isServerAutotagCapable READ IsServerAutotagCapable NOTIFY changed)
    Q_PROPERTY(bool enablePhotoAutoTags READ EnablePhotoAutoTags WRITE SetEnablePhotoAutoTags NOTIFY changed)
    Q_PROPERTY(QString errorText MEMBER errorText_ NOTIFY changed)

public:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    /// Asks for an album.
    explicit CreateLibraryOrAlbumPopup(const QString& proposedName);
    /// Asks for a library on one of `servers`.
    CreateLibraryOrAlbumPopup(const QString& proposedName, const QList<Server>& servers);

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/CameraUpload/CreateLibraryOrAlbumPopup.qml"); }
    void SetChosenName(const QString& name);
    /// Null for an album.
    Server SelectedServer() const { return servers_.value(selectedServer_); }
    bool IsServerAutotagCapable() const;
    bool EnablePhotoAutoTags() const;
    /// The choice is kept for the next library.
    void SetEnablePhotoAutoTags(bool isEnabled);

    /// Closes the popup, unless the name is empty.
    Q_INVOKABLE void Save();

signals:
    void changed();

protected:
    QString GetOutcome() const override { return outcome_; }

private:
    QStringList ServerNames() const;

    const QString heading_;
    const QString title_;
    const QList<Server> servers_;
    QString chosenName_;
    int selectedServer_ = 0;
    QString errorText_;
    QString outcome_;
};

}  // namespace Tavu
