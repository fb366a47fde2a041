#include "GalleryWindow.h"

#include <Foundation/Servers/OpenServer.h>

#include <QQuickWindow>

namespace {

Async::Task<> OpenAsync(QString address, std::shared_ptr<Sample> sample) {
    co_await Tavu::OpenServerAsync(address, {});
    co_await sample->RefreshStateAsync({});
}

}  // namespace

GalleryWindow::GalleryWindow() : opening(OpenAsync(server.Url().toString(), sample)) {
    window.resize(1440, 900);  // also where no screen has room for it
    window.setProperty("sample", QVariant::fromValue(sample.get()));
}
