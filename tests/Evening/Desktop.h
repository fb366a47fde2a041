#pragma once

#include <QImage>
#include <QProcess>
#include <QTemporaryDir>

#include <memory>
#include <vector>

namespace Evening {

/// A desktop with a home folder, a screen, a message bus and loudspeakers of its own. The destructor ends all programs
/// that run on it, also those that other programs have started and left behind.
class Desktop {
public:
    static constexpr QSize Size{1280, 720};  ///< has the aspect ratio of the films

    Desktop();
    ~Desktop();
    Desktop(const Desktop&) = delete;

    QString Folder(const QString& name) const { return home_.filePath(name); }
    /// The address of the message bus, which is both session bus and system bus.
    QString Bus() const { return "unix:path=" + Folder("run/bus"); }

    /// Starts a program. Its standard error goes to `name`.log in the home folder.
    QProcess& Start(const QString& name, const QString& program, const QStringList& arguments = {});
    /// Runs a program until it ends, and returns its output. Throws a `StepFailure` when the program fails.
    QByteArray Run(const QString& program, const QStringList& arguments = {});

    QImage TakeScreenshot();

    /// The sound from the loudspeakers during the next half second.
    struct Sound {
        double loudness = 0;  ///< up to 1
        double pitch = 0;     ///< in Hz, of a simple tone
    };
    static constexpr double Silence = 0.001;
    Sound Listen();

    void Click(QPoint place);
    void Type(const QString& text);
    /// "Return", "ctrl+p"
    void Press(const QString& key);

private:
    QTemporaryDir home_;
    QProcessEnvironment environment_ = QProcessEnvironment::systemEnvironment();
    std::vector<std::unique_ptr<QProcess>> programs_;
    QProcess* recorder_ = nullptr;
};

}  // namespace Evening
