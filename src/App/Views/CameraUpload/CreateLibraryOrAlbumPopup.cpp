#include "CreateLibraryOrAlbumPopup.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/TavuServerManager.h>

namespace Tavu {

namespace {

QString PopupText(const char* name) {
    return Resources::GetString(QStringLiteral("CreateLibrary_") + QLatin1String(name));
}

}  // namespace

CreateLibraryOrAlbumPopup::CreateLibraryOrAlbumPopup(const QString& proposedName)
    : heading_(PopupText("ModalTitleCreateAlbum")), title_(PopupText("TextBoxAlbumName")), chosenName_(proposedName) {}

CreateLibraryOrAlbumPopup::CreateLibraryOrAlbumPopup(const QString& proposedName, const QList<Server>& servers)
    : heading_(PopupText("ModalTitleCreateLibrary")),
      title_(PopupText("TextBoxLibraryName")),
      servers_(servers),
      chosenName_(proposedName) {}

QStringList CreateLibraryOrAlbumPopup::ServerNames() const {
    QStringList names;
    for (const Server& server : servers_) names << server->name;
    return names;
}

bool CreateLibraryOrAlbumPopup::IsServerAutotagCapable() const {
    const auto server = SelectedServer();
    return server && server->capabilities.testFlag(TavuNet::ConnectionCapability::PhotoAutoTag) &&
           TavuNet::TavuServerManager::Current()->MyTavuAccount().IsSignedIn();
}

bool CreateLibraryOrAlbumPopup::EnablePhotoAutoTags() const { return Preferences::Current()->EnablePhotoAutoTags(); }

void CreateLibraryOrAlbumPopup::SetEnablePhotoAutoTags(bool isEnabled) {
    Preferences::Current()->EnablePhotoAutoTags.Set(isEnabled);
    emit changed();
}

void CreateLibraryOrAlbumPopup::SetChosenName(const QString& name) {
    chosenName_ = name;
    errorText_.clear();
    emit changed();
}

void CreateLibraryOrAlbumPopup::Save() {
    outcome_ = chosenName_.trimmed();
    if (!outcome_.isEmpty()) return Close();
    errorText_ = PopupText("ErrorEmptyTitle").arg(title_);
    emit changed();
}

}  // namespace Tavu
