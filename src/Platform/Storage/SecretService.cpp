#include "SecretService.h"

#include <Async/Scope.h>
#include <Platform/Process/LoadedLibrary.h>

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDBusReply>
#include <QDBusVariant>

#undef signals  // a member has this name there
#include <libsecret/secret.h>
#define signals Q_SIGNALS

namespace Platform {

namespace {

using namespace std::chrono_literals;

constexpr const char* application = "tavu";
constexpr const char* coding = "base64";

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

/// Whoever asks a locked service for a secret makes it ask the user for his password. One that hangs counts as locked
/// until it has answered, so that the start waits for it once.
Async::Task<bool> IsUnlockedAsync(std::stop_token token) {
    static std::optional<QDBusPendingCall> unanswered;
    if (unanswered && !unanswered->isFinished()) co_return false;
    const auto bus =
        co_await Async::RunInBackground([] { return QDBusConnection::sessionBus(); });  // waits for the bus
    if (!bus.isConnected()) co_return false;
    QDBusMessage question =
        QDBusMessage::createMethodCall("org.freedesktop.secrets", "/org/freedesktop/secrets/aliases/default",
                                       "org.freedesktop.DBus.Properties", "Get");
    question.setAutoStartService(false);  // that would be a locked one
    question << "org.freedesktop.Secret.Collection" << "Locked";
    const QDBusPendingCall call = bus.asyncCall(question, 60'000);
    QDBusPendingCallWatcher answer(call);
    Async::Scope patience(token);
    patience.EndAfter(5s);
    co_await Async::Emitted(&answer, &QDBusPendingCallWatcher::finished, patience.Token()).Ended();
    Async::ThrowIfCanceled(token);
    if (!call.isFinished()) {
        unanswered = call;
        co_return false;
    }
    const QDBusReply<QDBusVariant> isLocked = answer.reply();
    co_return isLocked.isValid() && !isLocked.value().variant().toBool();
}

/// `question` waits for the answer of the service, and fails by its last argument.
template <class Question>
Async::Task<std::invoke_result_t<Question, const SecretLibrary&, GCancellable*, GError**>> AskAsync(
    Question question, std::stop_token token) {
    if (!co_await IsUnlockedAsync(token)) throw std::runtime_error("No unlocked Secret Service");
    const SecretLibrary* library = co_await Async::RunInBackground(&SecretLibrary::Get);
    if (!library) throw std::runtime_error("libsecret is not installed");
    const std::shared_ptr<GCancellable> end(library->newCancellable(), library->unref);
    Async::Scope patience(token);
    patience.EndAfter(5s);
    const std::stop_callback giveUp(patience.Token(), [library, end] { library->cancel(end.get()); });
    const auto answer = Async::RunInBackground([question, library, end] {
        GError* error = nullptr;
        auto answer = question(*library, end.get(), &error);
        if (!error) return answer;
        const std::runtime_error failure(error->message);
        library->freeError(error);
        throw failure;
    });
    co_await answer.Ended();
    Async::ThrowIfCanceled(token);
    co_return co_await answer;
}

}  // namespace

Async::Task<QByteArray> SecretService::ReadAsync(QString name, std::stop_token token) {
    const auto read = [user = name.toUtf8()](const SecretLibrary& library, GCancellable* end, GError** error) {
        const std::unique_ptr<char, decltype(&secret_password_free)> text(
            library.lookup(Schema(), end, error, "user", user.constData(), "server", application, "type", coding,
                           nullptr),
            library.freePassword);
        return text ? QByteArray::fromBase64(text.get()) : QByteArray();
    };
    co_return co_await AskAsync(read, token);
}

Async::Task<> SecretService::WriteAsync(QString name, QByteArray secret, std::stop_token token) {
    const auto write = [user = name.toUtf8(), text = secret.toBase64()](const SecretLibrary& library, GCancellable* end,
                                                                        GError** error) {
        return library.store(Schema(), SECRET_COLLECTION_DEFAULT, user.constData(), text.constData(), end, error,
                             "user", user.constData(), "server", application, "type", coding, nullptr);
    };
    co_await AskAsync(write, token);
}

Async::Task<> SecretService::RemoveAsync(QString name, std::stop_token token) {
    const auto remove = [user = name.toUtf8()](const SecretLibrary& library, GCancellable* end, GError** error) {
        return library.clear(Schema(), end, error, "user", user.constData(), "server", application, "type", coding,
                             nullptr);
    };
    if (!co_await AskAsync(remove, token)) throw std::runtime_error("No secret has this name");
}

}  // namespace Platform
