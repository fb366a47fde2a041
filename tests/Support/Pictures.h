#pragma once

#include <Support/Await.h>
#include <Support/Places.h>
#include <Support/SceneRules.h>

#include <QDir>
#include <QQuickItem>
#include <QQuickWindow>
#include <QTest>

#include <algorithm>
#include <iterator>
#include <vector>

/// Saves a screenshot of the window in build/pictures/, for people to look at. Also checks that a screen reader can
/// read everything in the window.
inline QImage TakePicture(QQuickWindow& window, const QString& name) {
    SceneRules::ExpectNames(window);
    const QImage picture = window.grabWindow();
    const QString folder = SourceFile("build/pictures/");
    QDir().mkpath(folder);
    picture.save(folder + name + ".png");
    return picture;
}

/// The visible item whose text or accessible name is `text`; null when there is none.
inline QQuickItem* FindByText(QQuickItem* root, const QString& text) {
    if (!root->isVisible()) return nullptr;
    if (root->property("text").toString() == text) return root;
    for (QQuickItem* child : root->childItems())
        if (auto* found = FindByText(child, text)) return found;
    return nullptr;
}

/// All visible items of a kind.
template <class T>
std::vector<T*> FindItems(const QQuickItem& root) {
    std::vector<T*> found;
    for (QQuickItem* child : root.childItems()) {
        if (!child->isVisible()) continue;
        if (auto* item = qobject_cast<T*>(child)) found.push_back(item);
        std::ranges::copy(FindItems<T>(*child), std::back_inserter(found));
    }
    return found;
}

/// Clicks the item once it is inside the window and off the edge that resizes it, since panels slide in.
inline void Click(QQuickItem& item) {
    const auto place = [&] { return item.mapToScene(item.boundingRect().center()).toPoint(); };
    const QMargins edge(6, 6, 6, 6);
    ASSERT_TRUE(Eventually([&] { return QRect({}, item.window()->size()).marginsRemoved(edge).contains(place()); }));
    QTest::mouseClick(item.window(), Qt::LeftButton, {}, place());
}
