#pragma once

#include "NavigationItem.h"

#include <App/Binding/BindableBase.h>

namespace Tavu {

class PageBase;

/// The breadcrumbs of a page, which end with the page itself. The heading of the shell shows them. Main thread only.
class PageTrail : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Each page has one")
    Q_PROPERTY(QStringList titles READ Titles NOTIFY placesChanged)

public:
    explicit PageTrail(const PageBase& page) : page_(page) {}

    const std::vector<NavigationItem>& Places() const { return places_; }
    QStringList Titles() const;
    /// An entry without a title continues the trail of the page from which the user came.
    void Show(const std::vector<NavigationItem>& places);
    /// Opens the place with this index.
    Q_INVOKABLE void GoTo(int place) const;

signals:
    void placesChanged();

private:
    const PageBase& page_;
    std::vector<NavigationItem> places_;
};

}  // namespace Tavu
