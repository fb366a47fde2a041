#include "Mpv.h"

#include <Async/Cancellation.h>
#include <Platform/Process/MemoryPressure.h>

#include <QDir>

#include <stdexcept>

#include <unistd.h>

namespace Platform {

namespace {

/// The options of all our players.
const Mpv::Options ours{
    // No settings and scripts of the user.
    {"config", "no"},
    {"load-scripts", "no"},
    {"load-stats-overlay", "no"},
    {"load-osd-console", "no"},
    {"load-auto-profiles", "no"},
    {"ytdl", "no"},
    {"osc", "no"},
    {"osd-level", "0"},
    {"input-default-bindings", "no"},
    {"autoload-files", "no"},
    {"ordered-chapters", "no"},
    // A file may name others, on any host. Some of FFmpeg's formats open them without asking libmpv, so FFmpeg is
    // allowed only a protocol that does not exist.
    {"access-references", "no"},
    {"demuxer-lavf-o", "protocol_whitelist=none"},
    {"tls-verify", "yes"},
    {"demuxer-termination-timeout", "0"},  // or the next film waits until a slow server has sent what nobody needs
    {"idle", "yes"},
    {"audio-fallback-to-null", "yes"},
    // The sound mixer shows both. By default it would show the address, and the token in it.
    {"audio-client-name", "Tavu"},
    {"title", "Tavu"},
};

/// The segments of a list are references, too. None of these formats opens anything by itself, as others do from within
/// a segment. By default FFmpeg would also wait for the second segment before it plays the first, and would ask for it
/// on the same connection, which `OneServerProxy` does not answer.
constexpr char listRules[] =
    "format_whitelist=[hls,mpegts,mov,matroska,aac,ac3,eac3,mp3,webvtt],http_multiple=0,http_persistent=0";

/// FFmpeg keeps all tags of a file in memory, and a server can send tags for ever. A file that takes this much before
/// it is open is no media.
constexpr quint64 MostForOpening = 512 << 20;

/// The duration of a file is not exact, so its end may come a little early.
constexpr std::chrono::seconds EndTolerance{5};

/// "sdl" is missing: it ends the program when the sound server has no device. JACK's library is used only while its
/// server runs: it keeps locks in shared memory, and after a process was killed, other processes wait for them.
QByteArray SoundOutputs() {
    const QString server = QStringLiteral("jack_*_%1_0").arg(::getuid());  // the server's socket
    const bool isJackRunning = !QDir("/dev/shm").entryList({server}, QDir::System).isEmpty();
    return isJackRunning ? "pipewire,pulse,alsa,jack" : "pipewire,pulse,alsa";
}

/// Each value follows its length, so it may contain any characters.
QByteArray ToText(const Mpv::Options& options) {
    QByteArray text;
    for (const auto& [name, value] : options)
        text += (text.isEmpty() ? "" : ",") + name + "=%" + QByteArray::number(value.size()) + '%' + value;
    return text;
}

QVariant ToVariant(const mpv_node& node) {
    switch (node.format) {
        case MPV_FORMAT_STRING: return QString::fromUtf8(node.u.string);
        case MPV_FORMAT_FLAG: return node.u.flag != 0;
        case MPV_FORMAT_INT64: return qint64(node.u.int64);
        case MPV_FORMAT_DOUBLE: return node.u.double_;
        case MPV_FORMAT_BYTE_ARRAY:
            return QByteArray(static_cast<const char*>(node.u.ba->data), qsizetype(node.u.ba->size));
        case MPV_FORMAT_NODE_ARRAY: {
            QVariantList list;
            for (int i = 0; i < node.u.list->num; ++i) list.append(ToVariant(node.u.list->values[i]));
            return list;
        }
        case MPV_FORMAT_NODE_MAP: {
            QVariantMap map;
            for (int i = 0; i < node.u.list->num; ++i)
                map.insert(QString::fromUtf8(node.u.list->keys[i]), ToVariant(node.u.list->values[i]));
            return map;
        }
        default: return {};
    }
}

QByteArray ToFileName(const QUrl& address) {
    return address.isLocalFile() ? address.toLocalFile().toUtf8() : address.toEncoded();
}

}  // namespace

void MpvWakeup::Notify(void* wakeup) {
    const auto self = static_cast<MpvWakeup*>(wakeup)->shared_from_this();
    if (self->isNotified_.exchange(true)) return;
    self->home_.Post([self] {
        self->isNotified_ = false;
        if (self->receiver_) self->react_();
    });
}

QByteArray Mpv::FilterForProcessor() {
    // libmpv 0.35 takes this value for cd/m², against its own manual, and 300 is a little above the white of paper. Its
    // own choice is some cd/m², which shows everything white. Other versions may follow the manual, where the unit is
    // the brightness of white, and 300 would make a film black. So they choose themselves.
    const MpvLibrary* library = MpvLibrary::Get();
    return library && library->client_api_version() == MPV_MAKE_VERSION(2, 0) ? "format=sig-peak=300" : "";
}

Mpv::Handle Mpv::Open(const Options& options) {
    const MpvLibrary* library = MpvLibrary::Get();
    if (!library) throw std::runtime_error(tr("The package libmpv2 is not installed").toStdString());
    const auto end = [library](mpv_handle* handle) {
        if (!handle) return;
        Async::Home().Post([library, handle] {
            library->terminate_destroy(handle);
            ReleaseFreeMemory();  // a film leaves hundreds of megabytes in small pieces
        });
    };
    const Handle handle(library->create(), end);
    if (!handle) throw std::runtime_error("libmpv refuses to start");
    for (const Options& list : {ours, {{"ao", SoundOutputs()}}, options})
        for (const auto& [name, value] : list) library->set_option_string(handle.get(), name, value);
    if (const int error = library->initialize(handle.get()); error < 0)
        throw std::runtime_error(library->error_string(error));
    library->request_log_messages(handle.get(), "warn");
    return handle;
}

Async::Task<std::unique_ptr<Mpv>> Mpv::StartAsync(Options options) {
    Handle handle = co_await Async::RunInBackground([options] { return Open(options); });
    co_return std::unique_ptr<Mpv>(new Mpv(std::move(handle)));
}

Mpv::Mpv(Handle handle) : handle_(std::move(handle)) {
    Observe("current-ao");
    opening_.setInterval(100);
    opening_.callOnTimeout([this] {
        if (MemoryUsage() < memoryBefore_ + MostForOpening || std::exchange(isTooLarge_, true)) return;
        Command({"stop"});
    });
    library_.set_wakeup_callback(handle_.get(), &MpvWakeup::Notify, wakeup_.get());
}

Mpv::~Mpv() {
    library_.set_wakeup_callback(handle_.get(), nullptr, nullptr);
    Command({"stop"});  // the code that draws pictures may hold the handle a little longer
}

void Mpv::TakeEvents() {
    const QPointer<Mpv> self(this);  // a slot may delete it
    const Handle handle = handle_;
    while (self) {
        mpv_event* event = library_.wait_event(handle.get(), 0);
        if (event->event_id == MPV_EVENT_NONE) return emit eventsDelivered();
        WatchOpening(*event);
        if (!FollowSoundDevices(*event)) emit eventReceived(*event);
    }
}

void Mpv::WatchOpening(mpv_event& event) {
    if (event.event_id == MPV_EVENT_START_FILE) {
        memoryBefore_ = MemoryUsage();
        opening_.start();
    } else if (event.event_id == MPV_EVENT_FILE_LOADED) {
        opening_.stop();
    } else if (event.event_id == MPV_EVENT_END_FILE) {
        opening_.stop();
        if (!std::exchange(isTooLarge_, false)) return;
        auto& end = *static_cast<mpv_event_end_file*>(event.data);
        end.reason = MPV_END_FILE_REASON_ERROR;
        end.error = MPV_ERROR_UNKNOWN_FORMAT;
    }
}

/// libmpv keeps the silent output that it once fell back to, even when there is a device again.
bool Mpv::FollowSoundDevices(const mpv_event& event) {
    if (event.event_id != MPV_EVENT_PROPERTY_CHANGE) return false;
    const QByteArrayView property = static_cast<const mpv_event_property*>(event.data)->name;
    if (property == "current-ao") {
        isSilent_ = Value(event) == "null";
        if (isSilent_ && !std::exchange(isObservingDevices_, true)) Observe("audio-device-list");
    } else if (property == "audio-device-list") {
        // The first event only lists the present devices. A film that is just starting would never start if the output
        // changed then.
        const bool hasChanged = std::exchange(devices_, Value(event)).isValid();
        if (isSilent_ && hasChanged) Command({"ao-reload"});
    } else {
        return false;
    }
    return true;
}

bool Mpv::IsList(const QUrl& address) { return !address.isLocalFile() && address.path().endsWith(".m3u8"); }

/// Keeps a server from making the player open other addresses.
Mpv::Options Mpv::Confine(const QUrl& address, const Route& route) {
    // libmpv reads local files itself. `serverProxy_` stays as it is, since the file before may still need it.
    if (address.isLocalFile()) return {{"stream-lavf-o", "protocol_whitelist=none"}};
    const bool isList = IsList(address), isSecure = address.scheme() == "https";
    QByteArray proxy = route.proxy;
    if (!route.address.isNull() || isList || (!isSecure && (route.mayResolveTo || route.identify))) {
        if (!serverProxy_ || !serverProxy_->LeadsTo(address, route))
            serverProxy_ = std::make_unique<OneServerProxy>(address, route);
        proxy = serverProxy_->Address();
    }
    QByteArray network = "max_redirects=0,http_proxy=" + proxy;  // without a value the environment's would be used
    if (isSecure && !isList)
        network +=
            ",protocol_whitelist=[https,tls,tcp,httpproxy],verifyhost=" + address.host(QUrl::FullyEncoded).toLatin1();
    else network += ",protocol_whitelist=[http,tcp]";
    Options options{{"stream-lavf-o", network}};
    if (isList)
        options.insert(options.end(),
                       {{"access-references", "yes"}, {"demuxer", "lavf"}, {"demuxer-lavf-o", listRules}});
    return options;
}

quint64 Mpv::Load(const QUrl& address, const Route& route, Options options) {
    const Options confinement = Confine(address, route);
    options.insert(options.end(), confinement.begin(), confinement.end());
    const QUrl opened = IsList(address) ? OneServerProxy::ToUnencrypted(address) : address;
    return Command({"loadfile", ToFileName(opened), "replace", ToText(options)});
}

quint64 Mpv::Append(const QUrl& address, const Route& route, const QUrl& present) {
    constexpr auto place = QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment;
    const bool isSamePlace = address.matches(present, place);
    // Only one server can be reached at a time: see `serverProxy_`.
    const bool isPossible = isSamePlace || address.isLocalFile() || present.isLocalFile();
    if (!isPossible || IsList(address) || IsList(present)) return 0;
    // libmpv opens the next file early, but with the options of the present one, which are about its server.
    Set("prefetch-playlist", isSamePlace ? "yes" : "no");
    return Command({"loadfile", ToFileName(address), "append", ToText(Confine(address, route))});
}

quint64 Mpv::Command(const std::vector<QByteArray>& arguments) {
    std::vector<const char*> texts;
    for (const QByteArray& argument : arguments) texts.push_back(argument.constData());
    texts.push_back(nullptr);
    library_.command_async(handle_.get(), ++lastNumber_, texts.data());
    return lastNumber_;
}

void Mpv::Set(const char* property, const QByteArray& value) {
    const char* text = value.constData();
    library_.set_property_async(handle_.get(), ++lastNumber_, property, MPV_FORMAT_STRING, &text);
}

quint64 Mpv::Ask(const char* property) {
    library_.get_property_async(handle_.get(), ++lastNumber_, property, MPV_FORMAT_NODE);
    return lastNumber_;
}

/// After the sound server itself was gone, libmpv reports no devices, so look for one when playback resumes.
void Mpv::SetPaused(bool isPaused) {
    Set("pause", isPaused ? "yes" : "no");
    if (!isPaused && isSilent_) Command({"ao-reload"});
}

void Mpv::Observe(const char* property) { library_.observe_property(handle_.get(), 0, property, MPV_FORMAT_NODE); }

void Mpv::AddHook(const char* name) { library_.hook_add(handle_.get(), 0, name, 0); }
void Mpv::Continue(quint64 hook) { library_.hook_continue(handle_.get(), hook); }

QVariant Mpv::Value(const mpv_event& event) {
    if (event.event_id == MPV_EVENT_COMMAND_REPLY)
        return ToVariant(static_cast<mpv_event_command*>(event.data)->result);
    const auto* property = static_cast<const mpv_event_property*>(event.data);
    return property->format == MPV_FORMAT_NODE ? ToVariant(*static_cast<const mpv_node*>(property->data)) : QVariant();
}

Mpv::Time Mpv::ToTime(const QVariant& seconds) {
    return std::chrono::round<Time>(std::chrono::duration<double>(seconds.toDouble()));
}

QByteArray Mpv::ToSeconds(Time time) { return QByteArray::number(double(time.count()) / 1000, 'f', 3); }

bool Mpv::HasPlayedAll(Time position, Time duration, qint64 bytesPlayed, qint64 size) {
    const Time missing = duration - position;
    if (missing <= EndTolerance) return true;
    const double missingBytes = double(size) * double(missing.count()) / double(duration.count());
    return size > 0 && double(size - bytesPlayed) < missingBytes / 2;
}

}  // namespace Platform
