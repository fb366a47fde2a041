#include "VideoPicture.h"

#include "MpvVideoPlayer.h"

#include <Net/Tracing/Log.h>

#include <mpv/render_gl.h>
#include <qpa/qplatformnativeinterface.h>
#include <QGuiApplication>
#include <QOpenGLContext>
#include <QOpenGLFramebufferObject>
#include <QOpenGLFunctions>
#include <QQuickOpenGLUtils>
#include <QQuickWindow>
#include <QSGImageNode>

#include <span>

namespace Tavu {

namespace {

/// Parameters for libmpv. The last one is empty.
using Parameters = std::vector<mpv_render_param>;

/// libmpv needs the display to access the graphics memory into which the decoder writes.
mpv_render_param DisplayParameter() {
    if (const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>())
        return {MPV_RENDER_PARAM_X11_DISPLAY, x11->display()};
    void* wayland = qGuiApp->platformNativeInterface()->nativeResourceForIntegration("wl_display");
    return {wayland ? MPV_RENDER_PARAM_WL_DISPLAY : MPV_RENDER_PARAM_INVALID, wayland};
}

QByteArray FindGraphicsCard() {
    QOpenGLContext* context = QOpenGLContext::currentContext();
    return context ? reinterpret_cast<const char*>(context->functions()->glGetString(GL_RENDERER)) : "";
}

/// Whether OpenGL has a graphics card. Without one it takes more than twice as long as libmpv's software renderer.
/// Render thread only.
bool HasGraphicsCard(const QQuickWindow& window) {
    if (window.rendererInterface()->graphicsApi() != QSGRendererInterface::OpenGL) return false;
    static const QByteArray card = FindGraphicsCard();
    return !card.contains("llvmpipe") && !card.contains("softpipe");
}

/// libmpv's software renderer leaves the alpha of every pixel at 0. Under Wayland, where Qt gives an alpha channel to
/// opaque windows, too, the desktop would blend the film with what is behind the window.
void MakeOpaque(QImage& image) {
    const std::span pixels(reinterpret_cast<QRgb*>(image.bits()), size_t(image.sizeInBytes()) / sizeof(QRgb));
    for (QRgb& pixel : pixels) pixel |= 0xff000000;
}

}  // namespace

/// Owns libmpv's render context, which is created, used and destroyed on the window's render thread. Keeps the player's
/// handle alive until then.
class VideoPicture::RenderContext {
public:
    using Decoder = MpvVideoPlayer::Decoder;

    explicit RenderContext(Decoder decoder) : decoder_(decoder) {}
    RenderContext(const RenderContext&) = delete;
    ~RenderContext() {
        if (context_) library_->render_context_free(context_);
    }

    /// Called before `Draw`, while the main thread is blocked.
    void Synchronize(const VideoPicture& picture) {
        if (handle_) return;
        player_ = qobject_cast<MpvVideoPlayer*>(picture.player_);
        if (player_) handle_ = player_->Handle();
        wakeup_ = picture.wakeup_;
    }

    bool HasHandle() const { return handle_ != nullptr; }

    void Draw(Parameters api, Parameters target) {
        if (!context_) Begin(std::move(api));
        if (context_) library_->render_context_render(context_, target.data());
    }

private:
    void Begin(Parameters api) {
        library_ = Platform::MpvLibrary::Get();
        if (const int error = library_->render_context_create(&context_, handle_.get(), api.data()); error < 0)
            return TavuNet::Log("VideoPicture").Error("No pictures: {0}", library_->error_string(error));
        library_->render_context_set_update_callback(context_, &Platform::MpvWakeup::Notify, wakeup_.get());
        Async::Home::Main().Post([player = player_, decoder = decoder_] {
            if (player) player->OnPictureReady(decoder);
        });
    }

    const Decoder decoder_;
    const Platform::MpvLibrary* library_ = nullptr;
    Platform::Mpv::Handle handle_;
    std::shared_ptr<Platform::MpvWakeup> wakeup_;
    QPointer<MpvVideoPlayer> player_;  // used on the main thread only
    mpv_render_context* context_ = nullptr;
};

class VideoPicture::OpenGlPicture : public Renderer {
public:
    void synchronize(QQuickFramebufferObject* item) override {
        renderContext_.Synchronize(*static_cast<VideoPicture*>(item));
    }

    void render() override {
        if (!renderContext_.HasHandle()) return;
        const auto find = [](void*, const char* name) {
            return reinterpret_cast<void*>(QOpenGLContext::currentContext()->getProcAddress(name));
        };
        mpv_opengl_init_params functions{find, nullptr};
        mpv_opengl_fbo target{int(framebufferObject()->handle()), framebufferObject()->width(),
                              framebufferObject()->height(), 0};
        QQuickOpenGLUtils::resetOpenGLState();
        renderContext_.Draw({{MPV_RENDER_PARAM_API_TYPE, const_cast<char*>(MPV_RENDER_API_TYPE_OPENGL)},
                             {MPV_RENDER_PARAM_OPENGL_INIT_PARAMS, &functions},
                             DisplayParameter(),
                             {}},
                            {{MPV_RENDER_PARAM_OPENGL_FBO, &target}, {}});
        QQuickOpenGLUtils::resetOpenGLState();
    }

private:
    RenderContext renderContext_{MpvVideoPlayer::Decoder::GraphicsCard};
};

class VideoPicture::SoftwarePicture : public QSGNode {
public:
    explicit SoftwarePicture(QQuickWindow& window) : window_(window), image_(window.createImageNode()) {
        image_->setOwnsTexture(true);
    }

    void Update(const VideoPicture& picture) {
        renderContext_.Synchronize(picture);
        const QSize size = (picture.size() * window_.effectiveDevicePixelRatio()).toSize();
        if (!renderContext_.HasHandle() || size.isEmpty()) return;

        if (next_.size() != size || !next_.isDetached()) next_ = MakeImage(size);
        int extent[] = {size.width(), size.height()};
        size_t stride = size_t(next_.bytesPerLine());
        renderContext_.Draw({{MPV_RENDER_PARAM_API_TYPE, const_cast<char*>(MPV_RENDER_API_TYPE_SW)}, {}},
                            {{MPV_RENDER_PARAM_SW_SIZE, extent},
                             {MPV_RENDER_PARAM_SW_FORMAT, const_cast<char*>("bgr0")},
                             {MPV_RENDER_PARAM_SW_STRIDE, &stride},
                             {MPV_RENDER_PARAM_SW_POINTER, next_.bits()},
                             {}});
        MakeOpaque(next_);
        image_->setTexture(window_.createTextureFromImage(next_, QQuickWindow::TextureIsOpaque));
        std::swap(next_, shown_);
        image_->setRect(0, 0, picture.width(), picture.height());
        if (!image_->parent()) appendChildNode(image_.get());
    }

private:
    /// libmpv would copy every picture once more if its lines were not aligned to 64 bytes.
    static QImage MakeImage(QSize size) {
        constexpr int alignment = 64;
        const int stride = (size.width() * 4 + alignment - 1) / alignment * alignment;
        void* pixels = std::aligned_alloc(alignment, size_t(stride) * size_t(size.height()));
        return {static_cast<uchar*>(pixels), size.width(), size.height(), stride,
                QImage::Format_RGB32,        &std::free,   pixels};
    }

    QQuickWindow& window_;
    std::unique_ptr<QSGImageNode> image_;
    // They take turns. New memory for each picture would cost more than drawing it, since the system maps it page by
    // page.
    QImage next_, shown_;
    RenderContext renderContext_{MpvVideoPlayer::Decoder::Processor};
};

VideoPicture::VideoPicture(QQuickItem* parent) : QQuickFramebufferObject(parent) {}

void VideoPicture::SetPlayer(VideoPlayer* player) {
    if (player_ == player) return;
    player_ = player;
    if (auto* own = qobject_cast<MpvVideoPlayer*>(player)) {
        connect(own, &MpvVideoPlayer::pictureWanted, this, &VideoPicture::update);
        own->SetZoomed(isZoomed_);
        own->SetCoveredPart(coveredPart_);
    }
    update();
    emit playerChanged();
}

void VideoPicture::SetZoomed(bool isZoomed) {
    if (std::exchange(isZoomed_, isZoomed) == isZoomed) return;
    if (auto* own = qobject_cast<MpvVideoPlayer*>(player_)) own->SetZoomed(isZoomed);
    emit isZoomedChanged();
}

void VideoPicture::SetCoveredPart(double part) {
    if (std::exchange(coveredPart_, part) == part) return;
    if (auto* own = qobject_cast<MpvVideoPlayer*>(player_)) own->SetCoveredPart(part);
    emit coveredPartChanged();
}

QQuickFramebufferObject::Renderer* VideoPicture::createRenderer() const { return new OpenGlPicture; }

QSGNode* VideoPicture::updatePaintNode(QSGNode* node, UpdatePaintNodeData* data) {
    if (HasGraphicsCard(*window())) return QQuickFramebufferObject::updatePaintNode(node, data);
    auto* picture = node ? static_cast<SoftwarePicture*>(node) : new SoftwarePicture(*window());
    picture->Update(*this);
    return picture;
}

}  // namespace Tavu
