#pragma once

#include "PageBase.h"
#include "PageDataSource.h"

namespace Tavu {

/// The part of `SuspendResumePage` that is the same for all data: loading, refreshing, and what people see when that
/// fails.
class SuspendResumePageBase : public PageBase {
    Q_OBJECT
    QML_ANONYMOUS

public:
    QObject* UntypedDataSource() const override { return dataSource_.get(); }
    Async::Task<> RefreshAsync() override;

protected:
    /// For a page whose data belongs to somebody else, who keeps it.
    virtual std::shared_ptr<PageDataSource> ProvideDataSource() { return nullptr; }

    std::shared_ptr<PageDataSource> dataSource_;
};

/// A page with data:
///
///     class MoviePage : public SuspendResumePage<MoviePageDataSource> {
///         Q_OBJECT
///         QML_ANONYMOUS
///     };
///
/// When `T` has a saved form, the page stands there with its data after a restart. That form is a plain object with a
/// function `Members` (see `TavuNet::Saved`), which the thread pool reads and writes:
///
///     class MoviePageDataSource : public PageDataSource {
///     public:
///         struct State { … };
///         State SaveState() const;
///         void RestoreState(const State& state);
template <class T>
class SuspendResumePage : public SuspendResumePageBase {
public:
    T& DataSource() const { return static_cast<T&>(*dataSource_); }
};

}  // namespace Tavu
