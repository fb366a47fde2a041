#pragma once

#include "MediaFiltersDataSource.h"

#include <App/Popups/ModalDialog.h>

#include <variant>

namespace Tavu {

class PageBase;
class SectionPageDataSource;

/// The popup in which the user chooses the filters of a section. Each choice is applied at once.
class AdvancedFilteringPopup : public ModalDialog<std::monostate> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(Tavu::MediaFiltersDataSource* filters READ Filters CONSTANT)
    Q_PROPERTY(QString summary MEMBER summary_ NOTIFY summaryChanged)

public:
    /// `summary` is the number of items in the filtered list: "38 movies".
    AdvancedFilteringPopup(std::shared_ptr<MediaFiltersDataSource> filters, QString summary)
        : filters_(std::move(filters)), summary_(std::move(summary)) {}

    /// Opens the popup beside `button`, unless the page shows another popup.
    static void Open(PageBase& page, const QRectF& button, const SectionPageDataSource& section);

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Library/AdvancedFilteringPopup.qml"); }
    SizingMode Sizing() const override { return SizingMode::NonFullscreen; }

signals:
    void summaryChanged();

private:
    void FollowSummary(const SectionPageDataSource& section);
    MediaFiltersDataSource* Filters() const { return filters_.get(); }

    const std::shared_ptr<MediaFiltersDataSource> filters_;
    QString summary_;
};

}  // namespace Tavu
