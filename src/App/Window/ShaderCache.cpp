#include "ShaderCache.h"

#include <Platform/Storage/Folders.h>

#include <QFile>
#include <QQuickWindow>
#include <QStandardPaths>

#include <filesystem>

#include <fcntl.h>

namespace Tavu {

namespace {

bool IsDiskFull() {
    constexpr std::uintmax_t enough = 64 << 20;
    std::error_code failure;
    const auto disk = std::filesystem::space(QFile::encodeName(Platform::CacheFolder()).toStdString(), failure);
    return failure || disk.available < enough;
}

}  // namespace

void KeepNoShadersOnAFullDisk() {
    if (IsDiskFull()) qputenv("MESA_SHADER_CACHE_DISABLE", "true");
}

void ReserveShaderList(QQuickWindow& window) {
    const auto reserve = [] {
        QFile list(QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/mesa_shader_cache/index");
        if (list.open(QFile::ReadWrite | QFile::ExistingOnly)) ::fallocate(list.handle(), 0, 0, list.size());
    };
    // Runs on the render thread, before that needs the first shader.
    QObject::connect(&window, &QQuickWindow::sceneGraphInitialized, &window, reserve, Qt::DirectConnection);
}

}  // namespace Tavu
