#pragma once

#include <App/Views/Settings/SettingsFlyoutDataSourceBase.h>

namespace Tavu {

/// The sync settings: the limit and the folder of the storage, when runs start automatically, and a button that deletes
/// everything.
class SyncPreferencesFlyoutDataSource : public Tavu::SettingsFlyoutDataSourceBase {  // for qmllint
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    SyncPreferencesFlyoutDataSource();

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Sync/SyncPreferencesContent.qml"); }
    /// Reads how much disk space is used and free; until then only the limit is shown.
    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token token) override;

    /// `folder` is empty when the user picked none.
    Q_INVOKABLE void OnFolderPicked(const QUrl& folder);

signals:
    /// Opens the folder dialog of the desktop, which answers with `OnFolderPicked`.
    void folderWanted();

private:
    using Change = Async::Task<> (SyncPreferencesFlyoutDataSource::*)();

    void AddLimit();
    /// Adds a button that changes the storage. All these buttons are disabled while one change is in progress.
    SettingLine& AddChange(const QString& title, const QString& label, Change change);
    Async::Task<> ChangeStorageAsync(Change change);
    Async::Task<> MoveAsync();
    Async::Task<> ResetAsync();
    Async::Task<> DeleteAllAsync();

    SettingRange* limit_ = nullptr;
    SettingLine* chosenFolder_ = nullptr;            ///< shows the folder of the storage when the user has chosen it
    std::optional<Async::Completion<QUrl>> folder_;  ///< while the user picks one
    bool isStorageChanging_ = false;
};

}  // namespace Tavu
