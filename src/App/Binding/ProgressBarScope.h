#pragma once

#include "BindableBase.h"

namespace Tavu {

/// Whether any work of a page, a popup or the shell is under way. Meanwhile the view shows a moving line or ring.
class ReferenceCountedProgressBar : public BindableBase {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(bool isBusy READ IsBusy NOTIFY isBusyChanged)

public:
    bool IsBusy() const { return count_ > 0; }
    void Increment() {
        if (++count_ == 1) emit isBusyChanged();
    }
    void Decrement() {
        if (--count_ == 0) emit isBusyChanged();
    }

signals:
    void isBusyChanged();

private:
    int count_ = 0;
};

/// A page, popup or shell with a progress bar.
class IProgressBarControl {
public:
    virtual ~IProgressBarControl() = default;
    virtual std::shared_ptr<ReferenceCountedProgressBar> ProgressBar() const = 0;
};

/// Counts as work under way as long as it exists, even after the page is closed:
///
///     const ProgressBarScope busy(dynamic_cast<IProgressBarControl*>(Page()));  // nothing happens for null
class ProgressBarScope {
public:
    explicit ProgressBarScope(const IProgressBarControl* control)
        : ProgressBarScope(control ? control->ProgressBar() : nullptr) {}
    explicit ProgressBarScope(std::shared_ptr<ReferenceCountedProgressBar> progressBar)
        : progressBar_(std::move(progressBar)) {
        if (progressBar_) progressBar_->Increment();
    }
    ProgressBarScope(const ProgressBarScope&) = delete;
    ~ProgressBarScope() {
        if (progressBar_) progressBar_->Decrement();
    }

private:
    const std::shared_ptr<ReferenceCountedProgressBar> progressBar_;
};

}  // namespace Tavu
