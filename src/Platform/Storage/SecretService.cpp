#include "SecretService.h"

#include <Async/Scope.h>
#include <Platform/Process/LoadedLibrary.h>

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusObjectPath>
#include <QDBusPendingCallWatcher>
#include <QDBusReply>
#include <QDBusServiceWatcher>
#include <QDBusVariant>

#undef signals  // libsecret has a member with this name
#include <libsecret/secret.h>
#define signals Q_SIGNALS

namespace Platform {

namespace {

using namespace std::chrono_literals;

constexpr const char* application = "tavu";
constexpr const char* coding = "base64";
const QString serviceName = QStringLiteral("org.freedesktop.secrets");
const QString servicePath = QStringLiteral("/org/freedesktop/secrets");

struct SecretLibrary : LoadedLibrary {
    /// Null when it is not installed. Any thread, but the first call takes a while.
    static const SecretLibrary* Get() {
        static const SecretLibrary library;
        return library ? &library : nullptr;
    }

    decltype(secret_password_lookup_sync)* const lookup = Find("secret_password_lookup_sync");
    decltype(secret_password_store_sync)* const store = Find("secret_password_store_sync");
    decltype(secret_password_clear_sync)* const clear = Find("secret_password_clear_sync");
    decltype(secret_password_free)* const freePassword = Find("secret_password_free");
    decltype(g_cancellable_new)* const newCancellable = Find("g_cancellable_new");
    decltype(g_cancellable_cancel)* const cancel = Find("g_cancellable_cancel");
    decltype(g_object_unref)* const unref = Find("g_object_unref");
    decltype(g_error_free)* const freeError = Find("g_error_free");

private:
    SecretLibrary() : LoadedLibrary("libsecret-1.so.0") {}
};

const SecretSchema* Schema() {
    static const SecretSchema schema = [] {
        SecretSchema names{};
        names.name = "org.qt.keychain";
        names.flags = SECRET_SCHEMA_DONT_MATCH_NAME;
        names.attributes[0] = {"user", SECRET_SCHEMA_ATTRIBUTE_STRING};
        names.attributes[1] = {"server", SECRET_SCHEMA_ATTRIBUTE_STRING};
        names.attributes[2] = {"type", SECRET_SCHEMA_ATTRIBUTE_STRING};
        return names;
    }();
    return &schema;
}

enum class State { Absent, Locked, Unlocked };

/// Requests check this first, since a locked service would ask the user for the password. A service that hangs counts
/// as absent until it has answered, so that the start waits for it only once.
Async::Task<State> FindStateAsync(std::stop_token token) {
    static std::optional<QDBusPendingCall> unanswered;
    if (unanswered && !unanswered->isFinished()) co_return State::Absent;
    const auto bus =
        co_await Async::RunInBackground([] { return QDBusConnection::sessionBus(); });  // waits for the bus
    if (!bus.isConnected()) co_return State::Absent;
    QDBusMessage question = QDBusMessage::createMethodCall(serviceName, servicePath + "/aliases/default",
                                                           "org.freedesktop.DBus.Properties", "Get");
    question.setAutoStartService(false);  // a service that is started now would be locked
    question << "org.freedesktop.Secret.Collection" << "Locked";
    const QDBusPendingCall call = bus.asyncCall(question, 60'000);
    QDBusPendingCallWatcher answer(call);
    Async::Scope patience(token);
    patience.EndAfter(5s);
    co_await Async::Emitted(&answer, &QDBusPendingCallWatcher::finished, patience.Token()).Ended();
    Async::ThrowIfCanceled(token);
    if (!call.isFinished()) {
        unanswered = call;
        co_return State::Absent;
    }
    const QDBusReply<QDBusVariant> isLocked = answer.reply();
    if (!isLocked.isValid()) co_return State::Absent;
    co_return isLocked.value().variant().toBool() ? State::Locked : State::Unlocked;
}

template <class Question>
using AnswerTo = std::invoke_result_t<Question, const SecretLibrary&, GCancellable*, GError**>;

/// `question` blocks until the service has answered, and reports a failure in its last argument.
template <class Question>
Async::Task<AnswerTo<Question>> AskAsync(Question question, std::stop_token token) {
    const SecretLibrary* library = co_await Async::RunInBackground(&SecretLibrary::Get);
    if (!library) throw std::runtime_error("libsecret is not installed");
    const std::shared_ptr<GCancellable> end(library->newCancellable(), library->unref);
    const std::stop_callback giveUp(token, [library, end] { library->cancel(end.get()); });
    const auto answer = Async::RunInBackground([question, library, end] {
        GError* error = nullptr;
        auto answer = question(*library, end.get(), &error);
        if (!error) return answer;
        const std::runtime_error failure(error->message);
        library->freeError(error);
        throw failure;
    });
    co_return co_await answer;
}

/// The same, but only for a service that is unlocked and answers soon.
template <class Question>
Async::Task<AnswerTo<Question>> AskSafelyAsync(Question question, std::stop_token token) {
    if (co_await FindStateAsync(token) != State::Unlocked) throw std::runtime_error("No unlocked Secret Service");
    Async::Scope patience(token);
    patience.EndAfter(5s);
    const auto answer = AskAsync(question, patience.Token());
    co_await answer.Ended();
    Async::ThrowIfCanceled(token);
    co_return co_await answer;
}

auto Reading(const QString& name) {
    return [user = name.toUtf8()](const SecretLibrary& library, GCancellable* end, GError** error) {
        const std::unique_ptr<char, decltype(&secret_password_free)> text(
            library.lookup(Schema(), end, error, "user", user.constData(), "server", application, "type", coding,
                           nullptr),
            library.freePassword);
        return text ? QByteArray::fromBase64(text.get()) : QByteArray();
    };
}

QDBusMessage MakeCall(const QString& path, const QString& interface, const QString& method) {
    return QDBusMessage::createMethodCall(serviceName, path, "org.freedesktop.Secret." + interface, method);
}

Async::Task<QDBusMessage> CallAsync(QString path, QString interface, QString method, QVariantList arguments,
                                    std::stop_token token) {
    QDBusMessage call = MakeCall(path, interface, method);
    call.setArguments(arguments);
    QDBusPendingCallWatcher answer(QDBusConnection::sessionBus().asyncCall(call, 5000));
    co_await Async::Emitted(&answer, &QDBusPendingCallWatcher::finished, token);
    co_return answer.reply();
}

/// The locked secrets with this name.
Async::Task<QList<QDBusObjectPath>> FindLockedAsync(QString name, std::stop_token token) {
    QDBusArgument attributes;
    attributes.beginMap(QMetaType::fromType<QString>(), QMetaType::fromType<QString>());
    for (const auto& [key, value] : {std::pair<QString, QString>("user", name), {"server", application}}) {
        attributes.beginMapEntry();
        attributes << key << value;
        attributes.endMapEntry();
    }
    attributes.endMap();
    const auto answer =
        co_await CallAsync(servicePath, "Service", "SearchItems", {QVariant::fromValue(attributes)}, token);
    co_return qdbus_cast<QList<QDBusObjectPath>>(answer.arguments().value(1));  // the first list has the unlocked ones
}

/// The service's dialog that asks the user, which closes with this object. Ends with the service, too.
class Prompt : public QObject {
    Q_OBJECT

public:
    explicit Prompt(const QString& path) : path_(path) {
        auto bus = QDBusConnection::sessionBus();
        bus.connect(serviceName, path, "org.freedesktop.Secret.Prompt", "Completed", this, SLOT(OnCompleted(bool)));
        connect(&watcher_, &QDBusServiceWatcher::serviceUnregistered, this, &Prompt::ended);
    }

    ~Prompt() override { QDBusConnection::sessionBus().send(MakeCall(path_, "Prompt", "Dismiss")); }

signals:
    void ended();

private:
    Q_SLOT void OnCompleted(bool) { emit ended(); }

    const QString path_;
    QDBusServiceWatcher watcher_{serviceName, QDBusConnection::sessionBus(),
                                 QDBusServiceWatcher::WatchForUnregistration};
};

}  // namespace

Async::Task<QByteArray> SecretService::ReadAsync(QString name, std::stop_token token) {
    co_return co_await AskSafelyAsync(Reading(name), token);
}

Async::Task<> SecretService::WriteAsync(QString name, QByteArray secret, std::stop_token token) {
    const auto write = [user = name.toUtf8(), text = secret.toBase64()](const SecretLibrary& library, GCancellable* end,
                                                                        GError** error) {
        return library.store(Schema(), SECRET_COLLECTION_DEFAULT, user.constData(), text.constData(), end, error,
                             "user", user.constData(), "server", application, "type", coding, nullptr);
    };
    co_await AskSafelyAsync(write, token);
}

Async::Task<> SecretService::RemoveAsync(QString name, std::stop_token token) {
    const auto remove = [user = name.toUtf8()](const SecretLibrary& library, GCancellable* end, GError** error) {
        return library.clear(Schema(), end, error, "user", user.constData(), "server", application, "type", coding,
                             nullptr);
    };
    if (!co_await AskSafelyAsync(remove, token)) throw std::runtime_error("No secret has this name");
}

Async::Task<bool> SecretService::IsLockedAsync(QString name, std::stop_token token) {
    if (co_await FindStateAsync(token) != State::Locked) co_return false;
    co_return !(co_await FindLockedAsync(name, token)).isEmpty();
}

/// Works without libsecret, which would block a thread of the pool until the user answers.
Async::Task<> SecretService::UnlockAsync(QString name, std::stop_token token) {
    const auto locked = co_await FindLockedAsync(name, token);
    const auto answer = co_await CallAsync(servicePath, "Service", "Unlock", {QVariant::fromValue(locked)}, token);
    const QString path = answer.arguments().value(1).value<QDBusObjectPath>().path();
    if (path.size() <= 1) co_return;  // "/" when no question is needed
    Prompt prompt(path);
    const auto end = Async::Emitted(&prompt, &Prompt::ended, token);
    const auto shown = co_await CallAsync(path, "Prompt", "Prompt", {QString()}, token);
    if (shown.type() == QDBusMessage::ReplyMessage) co_await end;
}

}  // namespace Platform

#include "SecretService.moc"
