#pragma once

#include "MoviePageDataSource.h"

#include <App/Popups/ModalDialog.h>

#include <QDesktopServices>

namespace Tavu {

/// Shows the whole text that the server has of a review.
class MovieReviewPopup : public ModalDialog<std::monostate> {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(Tavu::ReviewDataSource* review READ Review CONSTANT)
    Q_PROPERTY(bool hasLink READ HasLink CONSTANT)

public:
    explicit MovieReviewPopup(ReviewDataSource& review) : review_(review) {}

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Details/Videos/MovieReviewPopup.qml"); }
    SizingMode Sizing() const override { return SizingMode::CenterFullScreen; }
    bool IsLightDismissEnabled() const override { return true; }

    ReviewDataSource* Review() const { return &review_; }
    bool HasLink() const { return review_.Link().isValid(); }
    /// Opens the complete review in the browser.
    Q_INVOKABLE void OpenLink() const { QDesktopServices::openUrl(review_.Link()); }

private:
    ReviewDataSource& review_;
    const std::shared_ptr<const void> life_ = review_.KeepAlive();
};

}  // namespace Tavu
