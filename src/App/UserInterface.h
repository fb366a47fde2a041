#pragma once

#include "Model/Library/SectionItems.h"
#include "Pictures/PictureStore.h"

#include <QQmlApplicationEngine>

class QQuickWindow;

namespace Tavu {

/// The visible side of the application: fonts, pictures and the window, shown as soon as this is made. Main thread.
class UserInterface {
public:
    explicit UserInterface(const QUrl& window = QUrl("qrc:/qt/qml/Tavu/App/Views/Shell/MainWindow.qml"));

    QQuickWindow& Window() const { return *window_; }

    void Show(std::shared_ptr<SectionItems> items);
    bool IsShowing() const { return items_ != nullptr; }

private:
    Async::ServiceThread pictureThread_{QStringLiteral("Pictures")};
    const std::shared_ptr<PictureStore> pictures_;
    std::shared_ptr<SectionItems> items_;
    QQmlApplicationEngine engine_;
    QQuickWindow* window_ = nullptr;
};

}  // namespace Tavu
