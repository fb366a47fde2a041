#pragma once

#include <Async/Task.h>
#include <Foundation/Pages/NavigationPage.h>
#include <Net/Tracing/Log.h>

#include <QtQml/qqmlregistration.h>
#include <QObject>

namespace Tavu {

/// Base of everything that views show: the data of pages, the tiles of their lists, settings. Made with `Async::Make`;
/// QML never deletes it. Main thread only.
///
/// Each value of its own has a signal of its own, raised by `SetProperty`. Whatever is worked out of an item or another
/// object has `NOTIFY propertiesChanged`, for when that one changed in place.
class BindableBase : public QObject, public Async::Object {
    Q_OBJECT
    QML_ANONYMOUS

public:
    BindableBase();
    /// For an object that QML itself makes, and owns.
    enum class MadeBy { Qml };
    explicit BindableBase(MadeBy) {}

    /// Brings what the page shows, the first time; the page shows progress and failure.
    virtual Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token);
    /// Brings it again.
    virtual Async::Task<> RefreshStateAsync(std::stop_token token);
    /// Logs a failure instead.
    Async::Task<> TryRefreshStateAsync(std::stop_token token);

    /// For whoever changed what stands behind this object.
    virtual void OnPropertiesChanged() { emit propertiesChanged(); }

    /// As the log names it, without the namespace.
    QLatin1StringView ClassName() const;
    /// Its lines begin with the class name.
    TavuNet::Log Trace() const { return TavuNet::Log(ClassName()); }

signals:
    void propertiesChanged();

    // Loads that the page did not begin, as for the next window of a long list. The page shows them like its own.

    void loadingOutOfBand();
    void loadedOutOfBand();
    void errorLoadingOutOfBand(std::exception_ptr error);

protected:
    /// `SetProperty(title_, title, &SectionPage::titleChanged)` says whether it was news.
    template <class Value, class Owner>
    bool SetProperty(Value& stored, std::type_identity_t<Value> value, void (Owner::*changed)()) {
        if (stored == value) return false;
        stored = std::move(value);
        emit(static_cast<Owner*>(this)->*changed)();
        return true;
    }
};

}  // namespace Tavu
