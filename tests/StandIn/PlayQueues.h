#pragma once

#include "Lists.h"

namespace StandIn {

/// The play queues of all users, kept in memory. Only the server's thread uses them.
class PlayQueues : public std::enable_shared_from_this<PlayQueues> {
public:
    PlayQueues(std::shared_ptr<Library> library, int window) : library_(std::move(library)), window_(window) {}
    void Serve(HttpServer& server);

    /// Selects the entry that a player reports as playing.
    void Follow(const Address& timeline);
    /// Forgets all play queues, as some servers do when they restart: the next one has the id 1 again.
    void Lose();

private:
    HttpAnswer Create(const Address& address);
    HttpAnswer AnswerWindow(Item queue, const QByteArray& center, int window) const;
    Item Insert(Item queue, Item item, Item place = {});
    void Extend(Item queue, const Address& address);
    void Shuffle(Item queue, bool isShuffled);
    bool Remove(Item queue, Item entry);

    std::shared_ptr<Library> library_;
    pugi::xml_document queues_;
    int queueCount_ = 0;
    static constexpr int FirstEntry = 1000;  // so that no entry has the id of one in a playlist
    int entryCount_ = FirstEntry;
    int window_;
};

}  // namespace StandIn
