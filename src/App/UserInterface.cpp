#include "UserInterface.h"

#include "Controls/ShadowProvider.h"

#include <Platform/Folders.h>

#include <QFont>
#include <QGuiApplication>
#include <QQuickWindow>

#include <stdexcept>

namespace Tavu {

UserInterface::UserInterface(const QUrl& window)
    : pictures_(Async::Make<PictureStore>(pictureThread_, PictureFiles(Platform::CacheFolder() + "/Pictures"))) {
    QFont font;
    font.setFamilies({"Manrope", "Noto Sans", "DejaVu Sans"});  // the second for scripts that the first lacks
    QGuiApplication::setFont(font);

    engine_.addImportPath(":/qt/qml");
    engine_.addImageProvider("shadow", new ShadowProvider);  // belongs to the engine
    engine_.load(window);
    if (engine_.rootObjects().isEmpty()) throw std::runtime_error("The window could not be made");
    window_ = qobject_cast<QQuickWindow*>(engine_.rootObjects().constFirst());
}

void UserInterface::Show(std::shared_ptr<SectionItems> items) {
    window_->setProperty("items", QVariant::fromValue(items.get()));
    items_ = std::move(items);
}

}  // namespace Tavu
