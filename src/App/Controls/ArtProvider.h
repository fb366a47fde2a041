#pragma once

#include <Async/Lock.h>
#include <Async/Thread.h>

#include <QQuickAsyncImageProvider>

namespace Tavu {

/// Answers `image://art/…` with artwork that is ready for the screen; `Theme.backdropArt` and `Theme.tileArt` make the
/// names. What servers have is asked for in the wanted size, on the given thread, and everything is decoded and drawn
/// on the pool.
class ArtProvider : public QQuickAsyncImageProvider {
public:
    /// `thread` outlives the engine, which keeps providers for as long as a picture is on its way.
    explicit ArtProvider(const Async::ServiceThread& thread) : thread_(thread.Place()), end_(thread.Token()) {}

    QQuickImageResponse* requestImageResponse(const QString& id, const QSize& requestedSize) override;

private:
    const Async::Home thread_;
    const std::stop_token end_;
    Async::Lock requests_{6};  // as many as there are connections to a server
};

}  // namespace Tavu
