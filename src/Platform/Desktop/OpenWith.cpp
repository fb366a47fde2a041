#include "OpenWith.h"

#include "Portal.h"

#include <QDBusUnixFileDescriptor>
#include <QFile>

#include <stdexcept>

namespace Platform {

Async::Task<> OpenWithAsync(QString path, std::stop_token token) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) throw std::runtime_error(file.errorString().toStdString());
    const PortalQuestion question{.interface = "OpenURI",
                                  .method = "OpenFile",
                                  .arguments = {QVariant::fromValue(QDBusUnixFileDescriptor(file.handle()))},
                                  .options = {{"ask", true}}};
    if (co_await AskPortalAsync(question, token)) co_return;
    if (co_await RunDesktopCommandAsync("xdg-open", {path}, token)) co_return;
    throw std::runtime_error("No program shows the file");
}

}  // namespace Platform
