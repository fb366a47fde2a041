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

/// What a screen reader says of each thing that it finds in a window.
using Names = std::map<const QObject*, QString>;

/// Qt's controls take their text for it, but not before a screen reader runs.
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
        case QAccessible::ToolTip: return false;  // what is in it speaks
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
    if (!item.isVisible() || item.opacity() == 0) return;  // it only keeps its place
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

/// People who cannot see the window hear everything that can be read, pressed or filled in.
inline void ExpectNames(QQuickWindow& window) {
    QAccessible::setActive(true);
    Names names;
    if (const auto* root = QAccessible::queryAccessibleInterface(&window)) CollectNames(*root, names);
    ExpectWords(*window.contentItem(), names);
}

/// An application that looks at each frame of its windows, but for those that a test has made of Qt's own controls:
/// they say `property bool hasForeignControls: true`.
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
