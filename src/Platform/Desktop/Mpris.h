#pragma once

#include "MediaControls.h"

#include <Platform/Process/Process.h>

#include <QDBusAbstractAdaptor>
#include <QDBusObjectPath>

/// The D-Bus interfaces of `MediaControls`. The names are defined by MPRIS.
namespace Platform {

class MprisApplication : public QDBusAbstractAdaptor {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.mpris.MediaPlayer2")
    Q_PROPERTY(QString Identity READ Identity CONSTANT)
    Q_PROPERTY(bool CanQuit READ No CONSTANT)
    Q_PROPERTY(bool CanRaise READ Yes CONSTANT)
    Q_PROPERTY(QString DesktopEntry READ DesktopEntry CONSTANT)
    Q_PROPERTY(bool HasTrackList READ No CONSTANT)
    Q_PROPERTY(QStringList SupportedUriSchemes READ None CONSTANT)
    Q_PROPERTY(QStringList SupportedMimeTypes READ None CONSTANT)

public:
    explicit MprisApplication(MediaControls& controls) : QDBusAbstractAdaptor(&controls) {}

public slots:
    /// Opens the window, since music may play without one.
    void Raise() { OpenApplication(); }
    void Quit() {}

private:
    QString Identity() const { return QStringLiteral("Tavu"); }
    QString DesktopEntry() const { return QStringLiteral("com.tavuapp.Tavu"); }
    bool Yes() const { return true; }
    bool No() const { return false; }
    QStringList None() const { return {}; }
};

class MprisPlayer : public QDBusAbstractAdaptor {
    Q_OBJECT
    Q_CLASSINFO("D-Bus Interface", "org.mpris.MediaPlayer2.Player")
    Q_PROPERTY(QString PlaybackStatus READ PlaybackStatus)
    Q_PROPERTY(QString LoopStatus READ LoopStatus)
    Q_PROPERTY(QVariantMap Metadata READ Metadata)
    Q_PROPERTY(bool CanGoNext READ CanGoNext)
    Q_PROPERTY(bool CanGoPrevious READ CanGoPrevious)
    Q_PROPERTY(bool CanPlay READ Yes CONSTANT)
    Q_PROPERTY(bool CanPause READ Yes CONSTANT)
    Q_PROPERTY(bool CanSeek READ CanSeek)
    Q_PROPERTY(bool CanControl READ Yes CONSTANT)
    Q_PROPERTY(double Rate READ Rate CONSTANT)
    Q_PROPERTY(double MinimumRate READ Rate CONSTANT)
    Q_PROPERTY(double MaximumRate READ Rate CONSTANT)
    Q_PROPERTY(qlonglong Position READ Position)
    Q_PROPERTY(double Volume READ Volume WRITE SetVolume)

public:
    explicit MprisPlayer(MediaControls& controls) : QDBusAbstractAdaptor(&controls), controls_(controls) {}

public slots:
    void Play() { emit controls_.pressed(MediaControls::Button::Play); }
    void Pause() { emit controls_.pressed(MediaControls::Button::Pause); }
    void PlayPause() { emit controls_.pressed(MediaControls::Button::PlayPause); }
    void Stop() { emit controls_.pressed(MediaControls::Button::Stop); }
    void Next() { emit controls_.pressed(MediaControls::Button::Next); }
    void Previous() { emit controls_.pressed(MediaControls::Button::Previous); }
    void Seek(qlonglong distance) { controls_.SeekBy(std::chrono::microseconds(distance)); }
    /// All items have the same identifier.
    void SetPosition(const QDBusObjectPath&, qlonglong position) {
        controls_.SeekTo(std::chrono::microseconds(position));
    }

private:
    QString PlaybackStatus() const { return Get("PlaybackStatus").toString(); }
    QString LoopStatus() const { return Get("LoopStatus").toString(); }
    QVariantMap Metadata() const { return Get("Metadata").toMap(); }
    bool CanGoNext() const { return Get("CanGoNext").toBool(); }
    bool CanGoPrevious() const { return Get("CanGoPrevious").toBool(); }
    bool CanSeek() const { return Get("CanSeek").toBool(); }
    double Volume() const { return Get("Volume").toDouble(); }
    void SetVolume(double volume) { controls_.SetVolume(volume); }
    bool Yes() const { return true; }
    double Rate() const { return 1; }
    qlonglong Position() const { return std::chrono::microseconds(controls_.Position()).count(); }
    QVariant Get(const char* name) const { return controls_.Properties().value(name); }

    MediaControls& controls_;
};

}  // namespace Platform
