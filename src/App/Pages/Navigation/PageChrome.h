#pragma once

#include "PageTrail.h"

#include <App/Binding/ProgressBarScope.h>
#include <App/Pages/Commands/PageCommands.h>
#include <App/Pages/Commands/TavuMenuFlyout.h>
#include <App/Pages/SyncableContent.h>

namespace Tavu {

/// What a page wants the shell to show around it. The page and its data source set these values at any time, without
/// knowing who shows them. The values stay when the user leaves the page, and so they are right when the user comes
/// back. Main thread only.
class PageChrome : public BindableBase {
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
        /// Shows only the icons, so that the page has more room. The user can still open the menu.
        Folded,
        /// For players and other pages that need the whole window. Also hides the heading with the trail and the
        /// commands.
        Hidden
    };
    Q_ENUM(MenuState)

    enum class TitleBar {
        Above,
        /// The page has the whole window, and the title bar lies over it.
        OnPage,
        /// The page has the whole window, and the title bar is hidden for now.
        Away
    };
    Q_ENUM(TitleBar)

    explicit PageChrome(const PageBase& page) : trail_(Async::Make<PageTrail>(page)) {}

    PageTrail& Trail() const { return *trail_; }

    /// Null for a page that has no commands at the moment.
    const std::shared_ptr<PageCommands>& Commands() const { return commands_; }
    /// Exchanges all commands, for a page with several panes. Keep the old ones to bring them back.
    void SetCommands(std::shared_ptr<PageCommands> commands) {
        SetProperty(commands_, std::move(commands), &PageChrome::commandsChanged);
    }

    /// Counts what the page is busy with. The shell shows a moving line meanwhile.
    const std::shared_ptr<ReferenceCountedProgressBar>& ProgressBar() const { return progressBar_; }

    /// The menu that is open over the page; null when there is none. See `PageBase::OpenFlyout`.
    const std::shared_ptr<TavuMenuFlyout>& Flyout() const { return flyout_; }
    void SetFlyout(std::shared_ptr<TavuMenuFlyout> flyout) {
        SetProperty(flyout_, std::move(flyout), &PageChrome::flyoutChanged);
    }

    /// The key of a picture (see `BackgroundArtFacet`); empty for a built-in one.
    const QString& BackgroundArt() const { return backgroundArt_; }
    void SetBackgroundArt(const QString& key) { SetProperty(backgroundArt_, key, &PageChrome::backgroundArtChanged); }

    MenuState Menu() const { return menu_; }
    void SetMenuState(MenuState menu) { SetProperty(menu_, menu, &PageChrome::menuChanged); }

    TitleBar GetTitleBar() const { return titleBar_; }
    void SetTitleBar(TitleBar titleBar) { SetProperty(titleBar_, titleBar, &PageChrome::titleBarChanged); }

    /// The library section that the page shows, or is about; null for none. The menu marks its entry.
    const std::shared_ptr<TavuNet::TavuItem>& Section() const { return section_; }
    void SetSection(std::shared_ptr<TavuNet::TavuItem> section) {
        SetProperty(section_, std::move(section), &PageChrome::sectionChanged);
    }

    /// What the command "Sync" copies to this device; none when there is nothing. The command checks whether the user
    /// may.
    const std::optional<SyncableContent>& Syncable() const { return syncable_; }
    void SetSyncable(std::optional<SyncableContent> content) {
        SetProperty(syncable_, std::move(content), &PageChrome::syncableChanged);
    }

signals:
    /// Asks the shell to refresh everything: this page needs the latest account, server and menu first.
    void refreshOfAllRequested();
    /// Asks the shell to open the search box.
    void searchBoxRequested();
    /// Asks the shell to search for `text`.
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
