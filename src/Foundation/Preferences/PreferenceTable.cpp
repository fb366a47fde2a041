#include "PreferenceTable.h"

#include <Foundation/Events/EventManager.h>
#include <Net/TavuException.h>
#include <Net/Tools/ProtocolText.h>
#include <Net/Tracing/Log.h>
#include <Platform/Desktop/Listen.h>

#include <QScopeGuard>
#include <QThread>
#include <QXmlStreamWriter>

namespace Tavu {

using Platform::Setting;
using TavuNet::Log;

namespace {

QString ToText(std::monostate) { return {}; }
QString ToText(bool value) { return value ? QStringLiteral("true") : QStringLiteral("false"); }
QString ToText(double value) { return QString::number(value, 'g', QLocale::FloatingPointShortest); }
QString ToText(const std::integral auto& value) { return QString::number(value); }
QString ToText(const QString& value) { return value; }

QVariant ToVariant(const std::optional<Setting>& setting) {
    const auto convert = [](const auto& value) {
        if constexpr (std::is_same_v<std::decay_t<decltype(value)>, std::monostate>) return QVariant();
        else return QVariant(value);
    };
    return std::visit(convert, setting.value_or(Setting()));
}

}  // namespace

PreferenceRow::PreferenceRow(PreferenceTable& table, const char* key, PreferenceType type, Sensitive sensitive)
    : key(QLatin1String(key)), type(type), isSensitive(sensitive == Sensitive::Yes), table_(table) {
    table.rows_.push_back(this);
}

QString PreferenceRow::ToString() const {
    const auto together = table_.Together();
    return std::visit([](const auto& value) { return ToText(value); },
                      stored_ && !isOfAnotherType_ ? *stored_ : Default());
}

void PreferenceRow::Follow(const QObject* context, std::function<void()> react) const {
    const auto reactToOwn = [key = key, react](const QString& name) {
        if (name == key) react();
    };
    Platform::Listen(EventManager::Current(), &EventManager::preferenceChanged, context, reactToOwn);
    react();
}

void PreferenceRow::Write(const Stored& value) { table_.Write(*this, value); }

Async::Task<> SecurePreferenceRow::WriteTextAsync(const QString& text) { return table_.WriteSecureAsync(this, text); }

void SecurePreferenceRow::Load(const Stored& stored) { LoadText(table_.ReadSecure(stored)); }

QString SecureForm<QDateTime>::Write(const QDateTime& value) {
    return QString::number(TavuNet::Never().msecsTo(value));
}

QDateTime SecureForm<QDateTime>::Read(const QString& text) { return TavuNet::Never().addMSecs(text.toLongLong()); }

void PreferenceTable::Open(Platform::SettingsStore& store) {
    store_ = &store;
    Reload();
    store.Follow([this] { Reload(); });
}

void PreferenceTable::LogDamage() {
    if (const auto& failure = store_->Failure()) Log("Preferences").Failed(failure, "reading preferences");
    const auto together = Together();
    for (const PreferenceRow* row : rows_)
        if (row->isOfAnotherType_)
            Log("Preferences").Error("The value of {0} has the wrong type. The default counts.", row->key);
}

Async::Task<> PreferenceTable::InitializeAsync() {
    if (!initialization_) initialization_ = OpenProtectionAsync();
    return *initialization_;
}

Async::Task<> PreferenceTable::OpenProtectionAsync() {
    try {
        auto protection = co_await Platform::DataProtection::OpenAsync(Token());
        const auto together = Together();
        protection_ = std::move(protection);
        for (PreferenceRow* row : rows_) row->Load(row->stored_);
    } catch (const std::runtime_error&) {
        Log("Preferences").Failed("looking for the key of the secure preferences");
        initialization_.reset();
    }
}

void PreferenceTable::SetAccount(const TavuNet::MyTavuAccount& account) {
    // A user whose access token cannot be read at the moment is no less restricted.
    const auto id = account.id == TavuNet::MyTavuAccount::InvalidUserId ? std::nullopt : std::optional(account.id);
    const bool isOther = [&] {
        const auto together = Together();
        areProtectedPreferencesAvailable_ = !account.isLocked && !account.isRestricted;
        restrictedUser_ = account.isRestricted ? id : std::nullopt;
        if (restrictedUser_) FillContainerOfUser();
        const bool isOther = std::exchange(account_, id) != id;
        Reload();
        return isOther;
    }();
    if (isOther) emit storeChanged();
}

void PreferenceTable::ToXml(QXmlStreamWriter& writer, Sensitive included) {
    writer.writeStartElement(QStringLiteral("Preferences"));
    for (const PreferenceRow* row : rows_) {
        if (row->isSensitive && included == Sensitive::No) continue;
        writer.writeStartElement(row->key);
        if (const QString text = row->ToString(); !text.isEmpty()) writer.writeCharacters(text);
        writer.writeEndElement();
    }
    writer.writeEndElement();
}

void PreferenceTable::Write(PreferenceRow& row, const Stored& value) {
    Change(row, value);
    // If another change is just being announced, this one follows, but maybe not before the function returns.
    if (Async::Detail::openChanges == 0 && QThread::currentThread() == thread()) AnnounceChanges();
}

void PreferenceTable::Change(PreferenceRow& row, const Stored& value) {
    const auto together = Together();
    const QString container = ContainerOf(row.type);
    const Stored present = store_->Find(container, row.key);
    if (present == value) return;
    if (row.type == PreferenceType::LocalProtected && !AreProtectedPreferencesAvailable()) {
        if (!present && value == row.Default()) return;
        Log("Preferences").Error("Tried to change {0} protected preference", row.key);
        throw TavuNet::TavuException(
            QStringLiteral("Protected preference %1 cannot be changed by a restricted user").arg(row.key));
    }
    if (value) store_->Set(container, row.key, *value);
    else store_->Remove(container, row.key);
    Load(row, value, ToVariant(value));
}

Async::Task<> PreferenceTable::WriteSecureAsync(PreferenceRow* row, QString text) {
    co_await InitializeAsync();
    WriteSecure(*row, text);
}

void PreferenceTable::WriteSecure(PreferenceRow& row, const QString& text) {
    const auto together = Together();
    if (text.isNull()) return Write(row, Setting());
    if (!protection_) throw TavuNet::TavuException(QStringLiteral("No key to encrypt %1 with").arg(row.key));
    Write(row, QString::fromLatin1(protection_->Protect(text.toUtf8()).toBase64()));
}

QString PreferenceTable::ReadSecure(const Stored& stored) const {
    const auto* text = stored ? std::get_if<QString>(&*stored) : nullptr;
    if (!text || !protection_) return {};
    const QByteArray bytes = QByteArray::fromBase64(text->toLatin1());
    try {
        return QString::fromUtf8(protection_->Unprotect(bytes));
    } catch (const std::runtime_error&) {
        Log("Preferences").Failed("decrypting value {0}", QStringLiteral("of %1 bytes").arg(bytes.size()));
        return {};
    }
}

QString PreferenceTable::ContainerOf(PreferenceType type) const {
    const auto user = type == PreferenceType::LocalPerUser                ? restrictedUser_
                      : type == PreferenceType::LocalPerUserNoInheritance ? account_
                                                                          : std::nullopt;
    return user ? QStringLiteral("PerUser-%1").arg(*user) : deviceContainer;
}

/// Gives a restricted user copies of the device's settings, but only once: a user who was here before keeps own
/// settings, including those left at their defaults.
void PreferenceTable::FillContainerOfUser() {
    const QString container = ContainerOf(PreferenceType::LocalPerUser), isFilled = QStringLiteral("_IsFilled");
    if (store_->Find(container, isFilled)) return;
    for (const PreferenceRow* row : rows_)
        if (const auto value = store_->Find(deviceContainer, row->key);
            value && row->type == PreferenceType::LocalPerUser)
            store_->Set(container, row->key, *value);
    store_->Set(container, isFilled, true);
}

void PreferenceTable::Reload() {
    const auto together = Together();
    for (PreferenceRow* row : rows_)
        if (const auto stored = store_->Find(ContainerOf(row->type), row->key); stored != row->stored_)
            Load(*row, stored);
}

void PreferenceTable::Load(PreferenceRow& row, const Stored& stored, const std::optional<QVariant>& set) {
    row.stored_ = stored;
    row.Load(stored);
    auto together = Together();
    {
        const std::scoped_lock lock(pendingChangesMutex_);
        pendingChanges_.push_back({row.key, set});
    }
    together.Tell([this] { QMetaObject::invokeMethod(this, &PreferenceTable::AnnounceChanges); });
}

/// Announces changes in the order in which they were made, on whatever thread.
void PreferenceTable::AnnounceChanges() {
    if (std::exchange(isAnnouncing_, true)) return;
    const auto ended = qScopeGuard([this] { isAnnouncing_ = false; });
    const auto next = [this]() -> std::optional<PendingChange> {
        const std::scoped_lock lock(pendingChangesMutex_);
        if (pendingChanges_.empty()) return std::nullopt;
        const PendingChange first = std::move(pendingChanges_.front());
        pendingChanges_.pop_front();
        return first;
    };
    while (const auto change = next()) {
        auto* events = EventManager::Current();  // may be destroyed before the last change is announced
        if (events) emit events->preferenceChanged(change->key);
        if (events && change->set) emit events->preferenceSet(change->key, *change->set);
    }
}

}  // namespace Tavu
