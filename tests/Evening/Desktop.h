#pragma once

#include <QImage>
#include <QProcess>
#include <QTemporaryDir>

#include <memory>
#include <vector>

namespace Evening {

/// A desktop with a home folder, a screen, a message bus and loudspeakers of its own. What runs on it ends with it,
/// also what its programs have started and left behind.
class Desktop {
public:
    static constexpr QSize Size{1280, 720};  ///< a film fills it

    Desktop();
    ~Desktop();
    Desktop(const Desktop&) = delete;

    QString Folder(const QString& name) const { return home_.filePath(name); }
    /// For the session and the system.
    QString Bus() const { return "unix:path=" + Folder("run/bus"); }

    /// What it prints goes to `name`.log in the home folder.
    QProcess& Start(const QString& name, const QString& program, const QStringList& arguments = {});
    /// A program that does one thing. Returns what it printed; a status that is no success is a `Disappointment`.
    QByteArray Run(const QString& program, const QStringList& arguments = {});

    QImage Look();

    /// What comes out of the loudspeakers within half a second from now.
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
