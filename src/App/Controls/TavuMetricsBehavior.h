#pragma once

#include <QtQml/qqml.h>
#include <QObject>

namespace Tavu {

/// The name of a control in the usage metrics, under which a click on it is reported:
///
///     IconButton { TavuMetricsBehavior.action: "searchInput" }
///
/// Page and type come from the current page, and a page without a name reports nothing. `paneName` may be set at any
/// item around the control.
class TavuMetricsBehavior : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Stands at controls")
    QML_ATTACHED(Tavu::TavuMetricsBehavior)  // qmllint finds no type without its namespace
    Q_PROPERTY(QString action MEMBER action_ WRITE SetAction)
    Q_PROPERTY(QString paneName MEMBER paneName_)

public:
    explicit TavuMetricsBehavior(QObject* control) : QObject(control) {}
    static TavuMetricsBehavior* qmlAttachedProperties(QObject* control) { return new TavuMetricsBehavior(control); }

    // Written in lower case, since QML finds no capitalised functions of attached objects.

    /// Reports a click on one of several things in a control, such as a bar of commands.
    Q_INVOKABLE void reportClick(const QString& action) const;
    /// Reports that the user has opened something that is like a page: "sidebar".
    Q_INVOKABLE void reportView(const QString& pageName) const;

private:
    void SetAction(const QString& action);
    Q_SLOT void OnClicked() const { reportClick(action_); }
    /// The name that is set at the control or at the nearest item around it.
    QString FindPaneName() const;

    QString action_;
    QString paneName_;
};

}  // namespace Tavu
