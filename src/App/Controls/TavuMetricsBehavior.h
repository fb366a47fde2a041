#pragma once

#include <QtQml/qqml.h>
#include <QObject>

namespace Tavu {

/// What the usage metrics call a control. A click on it is reported under that name:
///
///     IconButton { TavuMetricsBehavior.action: "searchInput" }
///
/// Where a click happened, and what it was about, can stand at any item around the control; else it is said by the page
/// on show. Without a page that is counted, nothing is reported.
class TavuMetricsBehavior : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Stands at controls")
    QML_ATTACHED(Tavu::TavuMetricsBehavior)  // qmllint finds no type without its namespace
    Q_PROPERTY(QString action MEMBER action_ WRITE SetAction)
    Q_PROPERTY(QString pageName MEMBER pageName_)
    Q_PROPERTY(QString paneName MEMBER paneName_)
    Q_PROPERTY(QString type MEMBER type_)
    Q_PROPERTY(QString context MEMBER context_)

public:
    explicit TavuMetricsBehavior(QObject* control) : QObject(control) {}
    static TavuMetricsBehavior* qmlAttachedProperties(QObject* control) { return new TavuMetricsBehavior(control); }

    // Of what stands at an item, QML finds no functions with a capital.

    /// For a control that stands for many things, as a bar of commands.
    Q_INVOKABLE void reportClick(const QString& action) const;
    /// The user sees something that is like a page: "sidebar".
    Q_INVOKABLE void reportView(const QString& pageName) const;

private:
    void SetAction(const QString& action);
    Q_SLOT void OnClicked() const { reportClick(action_); }
    /// Of the control, or the next item around it that says so.
    QString Find(QString TavuMetricsBehavior::* property) const;

    QString action_;
    QString pageName_;
    QString paneName_;
    QString type_;
    QString context_;
};

}  // namespace Tavu
