#pragma once

#include "MediaControls.h"

#include <Platform/Process/Process.h>

#include <QDBusAbstractAdaptor>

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

/// Reports the position, but cannot seek: that is done in the window.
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
    Q_PROPERTY(bool CanSeek READ No CONSTANT)
    Q_PROPERTY(bool CanControl READ Yes CONSTANT)
    Q_PROPERTY(double Rate READ Rate CONSTANT)
    Q_PROPERTY(double MinimumRate READ Rate CONSTANT)
    Q_PROPERTY(double MaximumRate READ Rate CONSTANT)
    Q_PROPERTY(qlonglong Position READ Position)

public:
    explicit MprisPlayer(MediaControls& controls) : QDBusAbstractAdaptor(&controls), controls_(controls) {}

public slots:
    void Play() { emit controls_.pressed(MediaControls::Button::Play); }
    void Pause() { emit controls_.pressed(MediaControls::Button::Pause); }
    void PlayPause() { emit controls_.pressed(MediaControls::Button::PlayPause); }
    void Stop() { emit controls_.pressed(MediaControls::Button::Stop); }
    void Next() { emit controls_.pressed(MediaControls::Button::Next); }
    void Previous() { emit controls_.pressed(MediaControls::Button::Previous); }

private:
    QString PlaybackStatus() const { return Get("PlaybackStatus").toString(); }
    QString LoopStatus() const { return Get("LoopStatus").toString(); }
    QVariantMap Metadata() const { return Get("Metadata").toMap(); }
    bool CanGoNext() const { return Get("CanGoNext").toBool(); }
    bool CanGoPrevious() const { return Get("CanGoPrevious").toBool(); }
    bool Yes() const { return true; }
    bool No() const { return false; }
    double Rate() const { return 1; }
    qlonglong Position() const { return std::chrono::microseconds(controls_.Position()).count(); }
    QVariant Get(const char* name) const { return controls_.Properties().value(name); }

    MediaControls& controls_;
};

}  // namespace Platform
