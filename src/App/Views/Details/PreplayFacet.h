#pragma once

#include "IPreplayControl.h"
#include "TavuItemPageDataSource.h"

#include <App/Model/Items/ShareData.h>
#include <App/Pages/Commands/DeleteMedia.h>
#include <App/Pages/PageBase.h>

namespace Tavu {

/// The commands of an item's page, such as "Play" or "Mark watched". A wide window shows them in the head of the
/// page, a narrow one in the app bar. Main thread only.
class PreplayFacet : public PageFacet, public IPreplayControl {
public:
    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;

    /// Plays the item of the page.
    virtual void Play() = 0;
    Async::Task<> MarkAsWatchedAsync(bool isWatched) override;
    Async::Task<> DeleteAsync() override { return DeleteMediaAsync(page_, Item()); }

protected:
    using Place = PageCommands::Place;
    using Execute = std::function<void(const QRectF& button)>;

    /// This and the `Add…` functions are for the constructors of derived classes.
    explicit PreplayFacet(PageBase& page) : page_(page) { page.Chrome().SetMenuState(PageChrome::MenuState::Folded); }
    std::shared_ptr<Command> Add(const char* name, const QString& text, const char* glyph, Place place,
                                 Execute execute);
    void AddWatchedCommands();
    void AddSyncCommand();
    void AddShareCommand();
    void AddDeleteCommand(Place place);

    /// Adapts the commands. Called whenever the page's data changes.
    virtual void Update();

    virtual ShareData GetShareData() const { return ShareData(*Item()); }

    /// Shows progress while `work` runs, and its failure in a dialog.
    Async::Task<> TryAsync(Async::Task<> work);

    TavuItemPageDataSource& Data() const { return static_cast<TavuItemPageDataSource&>(*page_.UntypedDataSource()); }
    /// The item of the page; null before the page is opened.
    const std::shared_ptr<TavuNet::TavuItem>& Item() const { return Data().Item(); }

    PageBase& page_;  ///< the owner of this facet

private:
    Async::Task<> MarkWatchedAsync(bool isWatched);
    Async::Task<> LeaveOrFailAsync(Async::Task<> work);
    void OpenShareMenu(const QRectF& button);

    // Null on pages without these commands.
    std::shared_ptr<Command> markWatched_;
    std::shared_ptr<Command> markUnwatched_;
    std::shared_ptr<DeleteCommand> delete_;
};

}  // namespace Tavu
