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
    /// The keys of what only we need to know begin with "_".
    static bool IsUserPreference(const QString& key) { return !key.startsWith('_'); }

    /// What is changed while the answer lives is written in one go, and announced after it.
    [[nodiscard]] Async::Changes::Change Together() { return store_->Begin(); }
    /// Ends when all changes so far are on the disk.
    Async::Task<> SavedAsync() { return store_->SavedAsync(); }
    /// Ends when the rows have what other processes saved so far.
    Async::Task<> TakenOverAsync() { return store_->TakenOverAsync(); }

    /// False when there are settings on the disk, but all rows have their defaults: the file could not be read.
    bool AreRead() const { return store_->HasRead(); }
    /// Says what could not be read. The log begins only after the preferences, which have its level.
    void LogDamage();

    /// Ends when the secure preferences have their values, so whoever needs one during the start awaits this. Finding
    /// their key can take seconds; without one they stay as they are and cannot be set. Begins with the first call, and
    /// again with the next when there was no room on the disk for a key.
    Async::Task<> InitializeAsync();

    /// To be told, on the main thread, whenever somebody signs in or out, another user of the home takes over, or one
    /// is locked or unlocked.
    void SetAccount(const TavuNet::MyTavuAccount& account);
    /// Whether the present user may change protected preferences.
    bool AreProtectedPreferencesAvailable() const { return areProtectedPreferencesAvailable_; }

    /// An element for each row, in their order. `Sensitive::Yes` includes the sensitive ones.
    void ToXml(QXmlStreamWriter& writer, Sensitive included);

signals:
    /// Another account is signed in, or none.
    void storeChanged();

protected:
    /// The store lives as long as the rows do, but ends before them.
    void Open(Platform::SettingsStore& store);
    using Stored = std::optional<Platform::Setting>;  ///< none: the default counts

    void Write(PreferenceRow& row, const Stored& value);
    void WriteSecure(PreferenceRow& row, const QString& text);
    /// Lets all rows look at what the store holds now.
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
    /// `set` is the new value when somebody set it, and none when another one counts for another reason.
    void Load(PreferenceRow& row, const Stored& stored, const std::optional<QVariant>& set = {});
    void TellNews();

    std::vector<PreferenceRow*> rows_;
    std::optional<Async::Task<>> initialization_;
    Platform::SettingsStore* store_ = nullptr;

    // Guarded by the store.
    std::optional<Platform::DataProtection> protection_;
    std::optional<qint64> account_;         ///< who is signed in
    std::optional<qint64> restrictedUser_;  ///< the same, if he has settings of his own

    /// A change that is not announced yet.
    struct News {
        QString key;
        std::optional<QVariant> set;
    };
    std::mutex newsMutex_;
    std::deque<News> news_;
    bool isTelling_ = false;  ///< on the main thread

    std::atomic<bool> areProtectedPreferencesAvailable_ = true;
};

}  // namespace Tavu
