#pragma once

#include <App/Binding/BindableBase.h>

#include <vector>

namespace Tavu {

/// The filters of a list, one of which is selected. Main thread only.
class FiltersDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QStringList titles READ Titles CONSTANT)
    Q_PROPERTY(int current READ Current WRITE SetCurrent NOTIFY currentChanged)

public:
    struct Filter {
        QString title;
        QString key;  ///< the address of the filtered list
    };

    /// The first filter shows everything.
    explicit FiltersDataSource(std::vector<Filter> filters, int current = 0)
        : filters_(std::move(filters)), current_(current) {}

    QStringList Titles() const {
        QStringList titles;
        for (const Filter& filter : filters_) titles << filter.title;
        return titles;
    }
    int Current() const { return current_; }
    void SetCurrent(int current) {
        if (current >= 0 && current < int(filters_.size()))
            SetProperty(current_, current, &FiltersDataSource::currentChanged);
    }
    const QString& Key() const { return filters_.at(std::size_t(current_)).key; }

signals:
    void currentChanged();

private:
    const std::vector<Filter> filters_;
    int current_;
};

}  // namespace Tavu
