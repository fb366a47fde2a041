#pragma once

#include <App/Views/Settings/SettingsFlyoutDataSourceBase.h>

namespace Tavu {

/// Sync in the settings: how much room it may take and where, when it begins by itself, and the end of all of it.
class SyncPreferencesFlyoutDataSource : public Tavu::SettingsFlyoutDataSourceBase {  // for qmllint
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    SyncPreferencesFlyoutDataSource();

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Sync/SyncPreferencesContent.qml"); }
    /// Finds out how much room there is; until then only the limit is known.
    Async::Task<> LoadStateAsync(NavigationParameter, std::stop_token token) override;

    /// An empty address when the user picked none.
    Q_INVOKABLE void OnFolderPicked(const QUrl& folder);

signals:
    /// The desktop shall ask for one; `OnFolderPicked` takes the answer.
    void folderWanted();

private:
    using Change = Async::Task<> (SyncPreferencesFlyoutDataSource::*)();

    void AddLimit();
    /// Its button is grey, like its likes, while one of them is at work.
    SettingLine& AddChange(const QString& title, const QString& label, Change change);
    Async::Task<> ChangeStorageAsync(Change change);
    Async::Task<> MoveAsync();
    Async::Task<> ResetAsync();
    Async::Task<> DeleteAllAsync();

    SettingRange* limit_ = nullptr;
    SettingLine* elsewhere_ = nullptr;  ///< says where the storage is while that is a folder of the user's choice
    std::optional<Async::Completion<QUrl>> folder_;  ///< while the user picks one
    bool isStorageChanging_ = false;
};

}  // namespace Tavu
