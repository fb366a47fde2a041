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
/// A property that is stored here has a signal of its own, emitted by `SetProperty`. A property that is computed from
/// an item or another object has `NOTIFY propertiesChanged`, emitted when that object changed in place.
class BindableBase : public QObject, public Async::Object {
    Q_OBJECT
    QML_ANONYMOUS

public:
    BindableBase();
    /// Selects the constructor for an object that QML creates and owns.
    enum class MadeBy { Qml };
    explicit BindableBase(MadeBy) {}

    /// Loads the data of a page that opens. The page shows progress and failure.
    virtual Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token);
    /// Loads the same again.
    virtual Async::Task<> RefreshStateAsync(std::stop_token token);
    /// Like `RefreshStateAsync`, but logs a failure instead of throwing it.
    Async::Task<> TryRefreshStateAsync(std::stop_token token);

    /// Call this after changing the item or object from which the properties are computed.
    virtual void OnPropertiesChanged() { emit propertiesChanged(); }

    /// The name of the class in the log, without its namespace.
    QLatin1StringView ClassName() const;
    /// A log whose lines begin with the class name.
    TavuNet::Log Trace() const { return TavuNet::Log(ClassName()); }

signals:
    void propertiesChanged();

    // For loads that the page did not start, such as the next window of a long list. The page shows their progress and
    // failure as if they were its own.

    void loadingOutOfBand();
    void loadedOutOfBand();
    void errorLoadingOutOfBand(std::exception_ptr error);

protected:
    /// `SetProperty(title_, title, &SectionPage::titleChanged)` returns whether the value has changed.
    template <class Value, class Owner>
    bool SetProperty(Value& stored, std::type_identity_t<Value> value, void (Owner::*changed)()) {
        if (stored == value) return false;
        stored = std::move(value);
        emit(static_cast<Owner*>(this)->*changed)();
        return true;
    }
};

}  // namespace Tavu
