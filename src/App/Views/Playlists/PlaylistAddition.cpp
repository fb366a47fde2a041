#include "PlaylistAddition.h"

#include <App/Model/Items/ITavuItemDataSource.h>
#include <App/Popups/FailureText.h>
#include <Foundation/Events/EventManager.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

using Item = PlayQueue::Item;

/// Null for an empty answer.
Item FirstOf(const TavuClient::Container& answer) {
    return answer->Children().empty() ? nullptr : answer->Children().front();
}

}  // namespace

PlaylistAddition::PlaylistAddition(PlaylistContent content) : content_(std::move(content)) {
    const QString section = content_.container->Get("librarySectionUUID");
    if (!content_.selection) pieces_.push_back({content_.container->address, section});
    else
        for (const auto& tile : *content_.selection)
            if (const auto* shown = dynamic_cast<const ITavuItemDataSource*>(tile.get()); shown && shown->Item()) {
                const Item& item = shown->Item();
                pieces_.push_back({item->Address(), section.isEmpty() ? item->LibrarySectionUuid() : section, tile});
            }
}

void PlaylistAddition::AddTo(DetailedItemDataSourceBase* playlist) {
    if (!isBusy_) LogExceptionIfFaulted(run_.emplace(AddToAsync(playlist->Item())));
}

void PlaylistAddition::Create(const QString& title) {
    if (isBusy_) return;
    const QString name = title.trimmed();
    if (name.isEmpty()) return Show(false, tr("The playlist name cannot be empty"));
    LogExceptionIfFaulted(run_.emplace(CreateAsync(name)));
}

Async::Task<> PlaylistAddition::AddToAsync(Item playlist) {
    Show(true, {});
    try {
        co_await SendRestAsync(playlist);
    } catch (const std::exception&) {
        Trace().Failed("adding items to playlist");
        End(FailureText());
    }
}

Async::Task<> PlaylistAddition::CreateAsync(QString title) {
    Show(true, {});
    try {
        if (!created_) co_await CreatePlaylistAsync(title);
        co_await SendRestAsync(created_);
    } catch (const std::exception&) {
        Trace().Failed("creating playlist {0}", title);
        End(FailureText());
    }
}

/// Creates the playlist with the first piece as its content.
Async::Task<> PlaylistAddition::CreatePlaylistAsync(QString title) {
    SetPlaylist({});
    const auto answer =
        co_await PlayQueueClient(client_()).CreatePlaylistAsync({.type = ToPlaylistType(content_.mediaType),
                                                                 .title = title,
                                                                 .isSmart = content_.isSmart,
                                                                 .content = NextContent()});
    created_ = FirstOf(answer);
    if (!created_) throw TavuException(tr("Something went wrong. Please try again."));
    SetPlaylist(KeyOf(created_));
    ++takenCount_;
    auto* events = EventManager::Current();
    emit events->playlistCreated();
}

Async::Task<> PlaylistAddition::SendRestAsync(Item playlist) {
    // Requests with an edit turn are completed before the program ends.
    const auto turn = co_await ObtainEditTurnAsync(*playlist, {});
    SetPlaylist(KeyOf(playlist));
    while (takenCount_ < pieces_.size()) {
        const auto answer = co_await PlayQueueClient(client_()).AddToPlaylistAsync(*playlist, NextContent());
        ++takenCount_;
        if (const Item changed = FirstOf(answer)) playlist = changed;
    }
    result_ = playlist;
    End({});
    emit completed();
}

PlayQueueClient::LibraryContent PlaylistAddition::NextContent() const {
    const Piece& next = pieces_[takenCount_];
    return {.librarySectionUuid = next.section, .address = next.address};
}

void PlaylistAddition::SetPlaylist(const ItemKey& playlist) {
    if (std::exchange(playlist_, playlist) != playlist) takenCount_ = 0;
}

/// Deselects what was added. That is not done earlier, because the user may have closed the popup and begun something
/// else with the whole selection.
void PlaylistAddition::End(const QString& errorText) {
    std::vector<BindableBase*> taken;
    for (std::size_t i = 0; i < takenCount_; ++i) taken.push_back(pieces_[i].tile.get());
    if (content_.selection) content_.selection->Deselect(taken);
    Show(false, errorText);
}

void PlaylistAddition::Show(bool isBusy, const QString& errorText) {
    isBusy_ = isBusy;
    errorText_ = errorText;
    emit changed();
}

}  // namespace Tavu
