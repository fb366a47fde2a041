#include "Desktop.h"

#include "Waiting.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QFile>

#include <sys/prctl.h>
#include <cmath>
#include <csignal>
#include <span>

#include <sys/wait.h>

namespace Evening {

namespace {

constexpr int soundRate = 8000;

/// All child processes, including orphans that this process has adopted.
std::vector<pid_t> Children() {
    std::vector<pid_t> children;
    for (const QString& entry : QDir("/proc").entryList(QDir::Dirs)) {
        QFile status("/proc/" + entry + "/stat");
        if (!entry.front().isDigit() || !status.open(QIODevice::ReadOnly)) continue;
        const QByteArray line = status.readAll();  // "12 (its name) S 1 …"
        if (line.mid(line.lastIndexOf(')') + 4).split(' ').first().toInt() == ::getpid())
            children.push_back(entry.toInt());
    }
    return children;
}

}  // namespace

Desktop::Desktop() {
    ::prctl(PR_SET_CHILD_SUBREAPER, 1);  // adopts orphaned processes of the programs
    const std::pair<const char*, const char*> folders[] = {{"HOME", "home"},
                                                           {"XDG_DATA_HOME", "data"},
                                                           {"XDG_STATE_HOME", "state"},
                                                           {"XDG_CACHE_HOME", "cache"},
                                                           {"XDG_CONFIG_HOME", "config"},
                                                           {"XDG_RUNTIME_DIR", "run"}};
    for (const auto& [variable, folder] : folders) {
        QDir().mkpath(Folder(folder));
        environment_.insert(variable, Folder(folder));
    }
    QFile::setPermissions(Folder("run"), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    const QString sound = Folder("run/sound"), display = Folder("run/display");
    for (const char* variable : {"TAVU_SERVER", "WAYLAND_DISPLAY"}) environment_.remove(variable);
    environment_.insert("QT_QPA_PLATFORM", "xcb");
    environment_.insert("LC_ALL", "C.UTF-8");
    environment_.insert("DBUS_SESSION_BUS_ADDRESS", Bus());
    environment_.insert("DBUS_SYSTEM_BUS_ADDRESS", Bus());
    environment_.insert("PULSE_SERVER", "unix:" + sound);

    Start("bus", "dbus-daemon", {"--session", "--nofork", "--nopidfile", "--address=" + Bus()});
    Start("screen", "sh",
          {"-c", R"(exec Xvfb -displayfd 3 -screen 0 "$0" -nolisten tcp 3> "$1")",
           QStringLiteral("%1x%2x24").arg(Size.width()).arg(Size.height()), display});
    Start("loudspeakers", "pulseaudio",
          {"-n", "--daemonize=no", "--use-pid-file=no", "--exit-idle-time=-1", "--disable-shm",
           "--load=module-null-sink sink_name=loudspeakers",
           "--load=module-native-protocol-unix auth-anonymous=1 socket=" + sound});
    const auto read = [](const QString& name) {
        QFile file(name);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    WaitFor("a screen, a bus and loudspeakers",
            [&] { return read(display).endsWith('\n') && QFile::exists(Folder("run/bus")) && QFile::exists(sound); });
    environment_.insert("DISPLAY", ':' + read(display).trimmed());
    recorder_ = &Start("recorder", "parec",
                       {"--device=loudspeakers.monitor", "--format=s16le", "--channels=1", "--latency-msec=50",
                        "--rate=" + QString::number(soundRate)});
}

Desktop::~Desktop() {
    for (const auto& program : programs_) program->kill();
    for (const auto& program : programs_) program->waitForFinished();
    // A process that ends may leave children behind. This process adopts them, and ends them next.
    for (auto children = Children(); !children.empty(); children = Children())
        for (const pid_t child : children) {
            ::kill(child, SIGKILL);
            ::waitpid(child, nullptr, 0);
        }
}

QProcess& Desktop::Start(const QString& name, const QString& program, const QStringList& arguments) {
    auto& process = *programs_.emplace_back(std::make_unique<QProcess>());
    process.setProcessEnvironment(environment_);
    process.setStandardErrorFile(Folder(name + ".log"), QIODevice::Append);
    process.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGKILL); });
    process.start(program, arguments);
    if (!process.waitForStarted()) throw StepFailure(program + ": " + process.errorString());
    return process;
}

QByteArray Desktop::Run(const QString& program, const QStringList& arguments) {
    QProcess process;
    process.setProcessEnvironment(environment_);
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGKILL); });
    process.start(program, arguments);
    const QString words = program + ' ' + arguments.join(' ');
    WaitFor("the end of " + words, [&] { return process.state() == QProcess::NotRunning; });
    if (process.error() == QProcess::FailedToStart) throw StepFailure(process.errorString());
    if (process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0)
        throw StepFailure("a success of " + words);
    return process.readAllStandardOutput();
}

QImage Desktop::TakeScreenshot() {
    return QImage::fromData(Run("ffmpeg", {"-loglevel", "error", "-f", "x11grab", "-i", environment_.value("DISPLAY"),
                                           "-frames:v", "1", "-c:v", "bmp", "-f", "image2pipe", "-"}));
}

Desktop::Sound Desktop::Listen() {
    constexpr qsizetype count = soundRate / 2;  // half a second
    recorder_->readAllStandardOutput();         // drops older sound
    QByteArray heard;
    for (const QDeadlineTimer limit(1000); heard.size() < count * qsizetype(sizeof(qint16)) && !limit.hasExpired();) {
        recorder_->waitForReadyRead(100);
        heard += recorder_->readAllStandardOutput();
    }
    const std::span samples(reinterpret_cast<const qint16*>(heard.constData()), heard.size() / sizeof(qint16));
    double sum = 0, waves = 0;
    for (std::size_t i = 1; i < samples.size(); ++i) {
        sum += double(samples[i]) * samples[i];
        if (samples[i - 1] < 0 && samples[i] >= 0) ++waves;
    }
    const double length = std::max<double>(count, samples.size());  // unused loudspeakers may deliver no samples
    return {.loudness = std::sqrt(sum / length) / 32768, .pitch = waves * soundRate / length};
}

void Desktop::Click(QPoint place) {
    Run("xdotool", {"mousemove", "--sync", QString::number(place.x()), QString::number(place.y())});
    const QByteArray window = Run("xdotool", {"getmouselocation", "--shell"}).split('=').last().trimmed();
    Run("xdotool", {"windowfocus", "--sync", window, "click", "1"});
}

void Desktop::Type(const QString& text) { Run("xdotool", {"type", "--delay", "20", text}); }
void Desktop::Press(const QString& key) { Run("xdotool", {"key", key}); }

}  // namespace Evening
