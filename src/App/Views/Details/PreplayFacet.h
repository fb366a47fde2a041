#pragma once

#include "IPreplayControl.h"
#include "TavuItemPageDataSource.h"

#include <App/Model/Items/ShareData.h>
#include <App/Pages/Commands/DeleteMedia.h>
#include <App/Pages/PageBase.h>

namespace Tavu {

/// What can be done with the film, show or album that a page is about, as commands of that page: a wide window has them
/// at the head of the page, a narrow one in its bar. Main thread only.
class PreplayFacet : public PageFacet, public IPreplayControl {
public:
    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;

    /// What the page is about.
    virtual void Play() = 0;
    Async::Task<> MarkAsWatchedAsync(bool isWatched) override;
    Async::Task<> DeleteAsync() override { return DeleteMediaAsync(page_, Item()); }

protected:
    using Place = PageCommands::Place;
    using Execute = std::function<void(const QRectF& button)>;

    /// In constructors.
    explicit PreplayFacet(PageBase& page) : page_(page) { page.Wishes().SetMenuState(PageWishes::MenuState::Folded); }
    std::shared_ptr<Command> Add(const char* name, const QString& text, const char* glyph, Place place,
                                 Execute execute);
    void AddWatchedCommands();
    void AddSyncCommand();
    void AddShareCommand();
    void AddDeleteCommand(Place place);

    /// Whenever the data says something else.
    virtual void Update();

    virtual ShareData GetShareData() const { return ShareData(*Item()); }

    /// Shows progress, and tells of a failure in a dialog.
    Async::Task<> TryAsync(Async::Task<> work);

    TavuItemPageDataSource& Data() const { return static_cast<TavuItemPageDataSource&>(*page_.UntypedDataSource()); }
    /// Null before the page was opened with one.
    const std::shared_ptr<TavuNet::TavuItem>& Item() const { return Data().Item(); }

    PageBase& page_;  ///< has this facet

private:
    Async::Task<> MarkWatchedAsync(bool isWatched);
    Async::Task<> LeaveOrFailAsync(Async::Task<> work);
    void OpenShareMenu(const QRectF& button);

    // Null on pages without them.
    std::shared_ptr<Command> markWatched_;
    std::shared_ptr<Command> markUnwatched_;
    std::shared_ptr<DeleteCommand> delete_;
};

}  // namespace Tavu
