#pragma once

#include "Preference.h"

#include <Net/Account/MyTavuAccount.h>
#include <Platform/Storage/DataProtection.h>

#include <QObject>

class QXmlStreamWriter;

namespace Tavu {

/// What the rows of the preferences share: the file behind them, its encryption, and who is signed in. Any thread may
/// read and write; each change is announced on the main thread by `EventManager::preferenceChanged`, also when another
/// of our processes made it.
class PreferenceTable : public QObject, public Async::Object {
    Q_OBJECT
public:
    const std::vector<PreferenceRow*>& Rows() const { return rows_; }
    /// Internal preferences have keys that begin with "_"; the others are settings of the user.
    static bool IsUserPreference(const QString& key) { return !key.startsWith('_'); }

    /// Changes that are made while the returned object exists are written together, and announced afterwards.
    [[nodiscard]] Async::Changes::Change Together() { return store_->Begin(); }
    /// Ends when all changes so far are on the disk.
    Async::Task<> SavedAsync() { return store_->SavedAsync(); }
    /// Ends when the rows have the values that other processes have saved so far.
    Async::Task<> TakenOverAsync() { return store_->TakenOverAsync(); }

    /// False when the settings file exists but could not be read, so that all rows have their defaults.
    bool AreRead() const { return store_->HasRead(); }
    /// Logs what could not be read. The log can only begin after the preferences, which contain its level.
    void LogDamage();

    /// Ends when the secure preferences have their values. Whoever needs one during the start awaits this. Finding the
    /// encryption key can take seconds; without a key the stored values stay as they are and cannot be set. The first
    /// call begins the search; when the disk had no room for a new key, the next call repeats it.
    Async::Task<> InitializeAsync();

    /// To be called on the main thread whenever somebody signs in or out, the user of the home changes, or the account
    /// is locked or unlocked.
    void SetAccount(const TavuNet::MyTavuAccount& account);
    /// Whether the present user may change protected preferences.
    bool AreProtectedPreferencesAvailable() const { return areProtectedPreferencesAvailable_; }

    /// An element for each row, in their order. `Sensitive::Yes` includes the sensitive ones.
    void ToXml(QXmlStreamWriter& writer, Sensitive included);

signals:
    /// Another user is signed in, or nobody.
    void storeChanged();

protected:
    /// `store` is created after the rows, and destroyed before them.
    void Open(Platform::SettingsStore& store);
    using Stored = std::optional<Platform::Setting>;  ///< none: the default applies

    void Write(PreferenceRow& row, const Stored& value);
    void WriteSecure(PreferenceRow& row, const QString& text);
    /// Reads the values of all rows from the store again.
    void Reload();

    static inline const QString deviceContainer = QStringLiteral("Local");

private:
    friend PreferenceRow;
    friend SecurePreferenceRow;

    Async::Task<> OpenProtectionAsync();
    Async::Task<> WriteSecureAsync(PreferenceRow* row, QString text);
    QString ReadSecure(const Stored& stored) const;

    QString ContainerOf(PreferenceType type) const;
    void FillContainerOfUser();
    void Change(PreferenceRow& row, const Stored& value);
    /// `set` is the new value when somebody has set it; none when the value has changed for another reason.
    void Load(PreferenceRow& row, const Stored& stored, const std::optional<QVariant>& set = {});
    void AnnounceChanges();

    std::vector<PreferenceRow*> rows_;
    std::optional<Async::Task<>> initialization_;
    Platform::SettingsStore* store_ = nullptr;

    // Guarded by the store.
    std::optional<Platform::DataProtection> protection_;
    std::optional<qint64> account_;         ///< the signed-in user
    std::optional<qint64> restrictedUser_;  ///< the signed-in user, if restricted: then the user has own settings

    /// A change that was not announced yet.
    struct PendingChange {
        QString key;
        std::optional<QVariant> set;
    };
    std::mutex pendingChangesMutex_;
    std::deque<PendingChange> pendingChanges_;
    bool isAnnouncing_ = false;  ///< used on the main thread only

    std::atomic<bool> areProtectedPreferencesAvailable_ = true;
};

}  // namespace Tavu
