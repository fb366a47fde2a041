#pragma once

#include "PageTrail.h"

#include <App/Binding/ProgressBarScope.h>
#include <App/Pages/Commands/PageCommands.h>
#include <App/Pages/Commands/TavuMenuFlyout.h>
#include <App/Pages/SyncableContent.h>

namespace Tavu {

/// How the shell looks around a page. The page and its data source set these values at any time, without knowing who
/// shows them. They stay when the user leaves the page, and so they are right when he comes back. Main thread only.
class PageWishes : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Each page has some")
    Q_PROPERTY(Tavu::PageTrail* trail READ GetTrail CONSTANT)
    Q_PROPERTY(Tavu::PageCommands* commands READ GetCommands NOTIFY commandsChanged)
    Q_PROPERTY(Tavu::ReferenceCountedProgressBar* progressBar READ GetProgressBar CONSTANT)
    Q_PROPERTY(Tavu::TavuMenuFlyout* flyout READ GetFlyout NOTIFY flyoutChanged)
    Q_PROPERTY(QString backgroundArt READ BackgroundArt NOTIFY backgroundArtChanged)
    Q_PROPERTY(MenuState menu READ Menu NOTIFY menuChanged)
    Q_PROPERTY(TitleBar titleBar READ GetTitleBar NOTIFY titleBarChanged)

public:
    enum class MenuState {
        Open,
        /// Only its symbols, so that an item has more room. The user may open it all the same.
        Folded,
        /// For players and other pages that need the whole window. The heading, with the trail and the commands, goes
        /// with it.
        Hidden
    };
    Q_ENUM(MenuState)

    enum class TitleBar {
        Above,
        /// The page has the whole window, and the title bar lies on it.
        OnPage,
        /// The same, but for now nothing is on the page.
        Away
    };
    Q_ENUM(TitleBar)

    explicit PageWishes(const PageBase& page) : trail_(Async::Make<PageTrail>(page)) {}

    PageTrail& Trail() const { return *trail_; }

    /// Null for a page that wants none now.
    const std::shared_ptr<PageCommands>& Commands() const { return commands_; }
    /// Exchanges all of them, for a page with several panes. Keep the old ones to give them back.
    void SetCommands(std::shared_ptr<PageCommands> commands) {
        SetProperty(commands_, std::move(commands), &PageWishes::commandsChanged);
    }

    /// Whatever the page is doing. The shell shows a moving line meanwhile.
    const std::shared_ptr<ReferenceCountedProgressBar>& ProgressBar() const { return progressBar_; }

    /// The menu that is open over the page; null when there is none. See `PageBase::OpenFlyout`.
    const std::shared_ptr<TavuMenuFlyout>& Flyout() const { return flyout_; }
    void SetFlyout(std::shared_ptr<TavuMenuFlyout> flyout) {
        SetProperty(flyout_, std::move(flyout), &PageWishes::flyoutChanged);
    }

    /// The key of a picture (see `BackgroundArtFacet`); empty for one of our own.
    const QString& BackgroundArt() const { return backgroundArt_; }
    void SetBackgroundArt(const QString& key) { SetProperty(backgroundArt_, key, &PageWishes::backgroundArtChanged); }

    MenuState Menu() const { return menu_; }
    void SetMenuState(MenuState menu) { SetProperty(menu_, menu, &PageWishes::menuChanged); }

    TitleBar GetTitleBar() const { return titleBar_; }
    void SetTitleBar(TitleBar titleBar) { SetProperty(titleBar_, titleBar, &PageWishes::titleBarChanged); }

    /// The library section that the page shows, or is about; null for none. The menu marks its entry.
    const std::shared_ptr<TavuNet::TavuItem>& Section() const { return section_; }
    void SetSection(std::shared_ptr<TavuNet::TavuItem> section) {
        SetProperty(section_, std::move(section), &PageWishes::sectionChanged);
    }

    /// What the command "Sync" takes along; none for nothing. Whether the user may is for the command to know.
    const std::optional<SyncableContent>& Syncable() const { return syncable_; }
    void SetSyncable(std::optional<SyncableContent> content) {
        SetProperty(syncable_, std::move(content), &PageWishes::syncableChanged);
    }

signals:
    /// What the page shows cannot be refreshed alone: the account, the server and the menu have to be up to date first.
    void refreshOfAllRequested();
    /// The user wants to type what he looks for.
    void searchBoxRequested();
    /// He looks for what the page names.
    void searchRequested(const QString& text);

    void commandsChanged();
    void flyoutChanged();
    void backgroundArtChanged();
    void menuChanged();
    void titleBarChanged();
    void sectionChanged();
    void syncableChanged();

private:
    PageTrail* GetTrail() const { return trail_.get(); }
    PageCommands* GetCommands() const { return commands_.get(); }
    TavuMenuFlyout* GetFlyout() const { return flyout_.get(); }
    ReferenceCountedProgressBar* GetProgressBar() const { return progressBar_.get(); }

    const std::shared_ptr<PageTrail> trail_;
    std::shared_ptr<PageCommands> commands_ = Async::Make<PageCommands>();
    const std::shared_ptr<ReferenceCountedProgressBar> progressBar_ = Async::Make<ReferenceCountedProgressBar>();
    std::shared_ptr<TavuMenuFlyout> flyout_;
    QString backgroundArt_;
    std::shared_ptr<TavuNet::TavuItem> section_;
    std::optional<SyncableContent> syncable_;
    MenuState menu_ = MenuState::Open;
    TitleBar titleBar_ = TitleBar::Above;
};

}  // namespace Tavu
