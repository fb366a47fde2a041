#pragma once

#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QQuickItem>
#include <QQuickWindow>

/// What must be true of everything that a window of ours shows, whatever page it comes from. Each frame of every test
/// is held against it.
namespace SceneRules {

/// The item with those around it, as far as their types tell where it is.
inline std::string Place(const QQuickItem& item) {
    std::string place;
    for (const QQuickItem* part = &item; part; part = part->parentItem()) {
        const QString type = QString(part->metaObject()->className()).section("_QMLTYPE", 0, 0);
        if (!type.startsWith("QQuick") || part == &item) place += (place.empty() ? "" : " in ") + type.toStdString();
    }
    return place;
}

/// A title from a server that reads `<img src=...>` must stay what it is.
inline void ExpectPlainText(const QQuickItem& item) {
    const bool isText = item.inherits("QQuickText") || item.inherits("QQuickTextEdit");
    if (isText && item.property("textFormat").toInt() != Qt::PlainText)
        ADD_FAILURE() << Place(item) << " could read markup: \"" << item.property("text").toString().toStdString()
                      << "\". Use PlainText.";
    for (const QQuickItem* child : item.childItems()) ExpectPlainText(*child);
}

/// An application that looks at each frame of its windows.
class Application : public QGuiApplication {
public:
    using QGuiApplication::QGuiApplication;

    bool notify(QObject* receiver, QEvent* event) override {
        if (event->type() == QEvent::UpdateRequest)
            if (const auto* window = qobject_cast<QQuickWindow*>(receiver)) ExpectPlainText(*window->contentItem());
        return QGuiApplication::notify(receiver, event);
    }
};

}  // namespace SceneRules
