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
    /// Without a state in its timeline it has stopped, but people may still go on from the widget.
    void Show(const TavuNet::TavuItem& item, const TavuNet::TimelineData& timeline, Skip skip);
    void Clear();

    /// The kind of what the desktop shows of this window: its buttons are for that. None for whatever is on the page.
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
