#pragma once

#include <App/Pictures/PictureStore.h>
#include <Net/Timelines/TimelineData.h>
#include <Platform/Desktop/MediaControls.h>

namespace Tavu {

/// Shows in the desktop's media widget what the window plays, here or on another player; nothing while the user's PIN
/// is asked for. Main thread only.
class MediaWidget : public Async::Object, public PictureViewer {
public:
    MediaWidget();
    virtual ~MediaWidget() { GiveUpArt(); }

    struct Skip {
        bool isNextPossible = false;
        bool isPreviousPossible = false;
    };
    /// Playback without a state in its timeline has stopped. The widget still shows the item, and the user can resume
    /// it there.
    void Show(const TavuNet::TavuItem& item, const TavuNet::TimelineData& timeline, Skip skip);
    void Clear();

    /// The media type that the desktop's widget shows for this window. Its buttons are for players of this type, or
    /// without one for whatever is on the current page.
    static std::optional<TavuNet::MediaType> TypeOnDesktop() { return typeOnDesktop_; }

private:
    void BringArt(const QString& source);
    void GiveUpArt();
    bool IsInSight() const override { return true; }
    void OnPictureArrived(const QImage& picture) override;
    Async::Task<> ShowArtAsync(QImage picture, std::stop_token token);
    void ShowOnDesktop() const;

    static inline std::optional<TavuNet::MediaType> typeOnDesktop_;

    const QObject context_;
    std::optional<TavuNet::MediaType> type_;
    Platform::MediaControls::Playing playing_;
    PictureRequest art_;
    Async::Latest writing_{Token()};
};

}  // namespace Tavu
