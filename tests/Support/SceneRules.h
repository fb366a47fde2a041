#pragma once

#include <gtest/gtest.h>

#include <QAccessible>
#include <QGuiApplication>
#include <QQuickItem>
#include <QQuickWindow>

#include <algorithm>
#include <map>

/// What must be true of everything that a window of ours shows, whatever page it comes from.
namespace SceneRules {

/// The types of the item and its ancestors, so that a developer finds it in the QML.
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

/// The accessible name of each item in a window.
using Names = std::map<const QObject*, QString>;

/// Qt's controls use their text as accessible name, but only while a screen reader runs.
inline QString NameOf(const QAccessibleInterface& thing, const QQuickItem& item) {
    QString name = thing.text(QAccessible::Name);
    for (const char* text : {"text", "displayText", "title"})
        if (name.isEmpty() && item.inherits("QQuickControl")) name = item.property(text).toString();
    return name;
}

inline bool NeedsName(QAccessible::Role role) {
    switch (role) {
        case QAccessible::Client:
        case QAccessible::Grouping:
        case QAccessible::List:
        case QAccessible::PopupMenu:
        case QAccessible::ToolTip: return false;  // its content has names
        default: return true;
    }
}

inline void CollectNames(const QAccessibleInterface& thing, Names& names) {
    for (int i = 0; i < thing.childCount(); ++i) {
        const QAccessibleInterface* child = thing.child(i);
        const auto* item = child ? qobject_cast<QQuickItem*>(child->object()) : nullptr;
        if (!item || !item->isVisible()) continue;
        names[item] = NameOf(*child, *item);
        if (names[item].isEmpty() && NeedsName(child->role()))
            ADD_FAILURE() << Place(*item) << " has no name for the screen reader.";
        CollectNames(*child, names);
    }
}

inline void ExpectWords(const QQuickItem& item, const Names& names) {
    if (!item.isVisible() || item.opacity() == 0) return;  // it is transparent and only keeps its space
    const QString text = item.inherits("QQuickText") ? item.property("text").toString() : QString();
    const QQuickItem* speaker = &item;
    while (speaker && !(names.contains(speaker) && names.at(speaker).contains(text))) speaker = speaker->parentItem();
    const auto speaks = [](const QObject* part) { return part->inherits("QQuickAccessibleAttached"); };
    const bool speaksItself = std::ranges::any_of(item.children(), speaks);
    if (!speaker && !speaksItself && !text.isEmpty())
        ADD_FAILURE() << Place(item) << ": nobody tells the screen reader \"" << text.toStdString()
                      << "\". Use PlainText, or say it in the control's name.";
    for (const QQuickItem* child : item.childItems()) ExpectWords(*child, names);
}

/// A screen reader must have a name for everything that can be read, pressed or filled in.
inline void ExpectNames(QQuickWindow& window) {
    QAccessible::setActive(true);
    Names names;
    if (const auto* root = QAccessible::queryAccessibleInterface(&window)) CollectNames(*root, names);
    ExpectWords(*window.contentItem(), names);
}

/// An application that checks each frame of its windows for texts that could read markup. Windows that a test has made
/// of Qt's own controls are left out: they have `property bool hasForeignControls: true`.
class Application : public QGuiApplication {
public:
    using QGuiApplication::QGuiApplication;

    bool notify(QObject* receiver, QEvent* event) override {
        if (event->type() == QEvent::UpdateRequest)
            if (const auto* window = qobject_cast<QQuickWindow*>(receiver);
                window && !window->property("hasForeignControls").toBool())
                ExpectPlainText(*window->contentItem());
        return QGuiApplication::notify(receiver, event);
    }
};

}  // namespace SceneRules
