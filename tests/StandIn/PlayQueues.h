#pragma once

#include "Lists.h"

namespace StandIn {

/// What users are playing, in which order. It is forgotten with the server, whose thread alone uses it.
class PlayQueues : public std::enable_shared_from_this<PlayQueues> {
public:
    PlayQueues(std::shared_ptr<Library> library, int window) : library_(std::move(library)), window_(window) {}
    void Serve(HttpServer& server);

    /// A timeline tells which entry plays now.
    void Follow(const Address& timeline);
    /// As some servers do in a restart: the next queue is number 1 again.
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
    static constexpr int FirstEntry = 1000;  // no entry has the number of one in a playlist
    int entryCount_ = FirstEntry;
    int window_;
};

}  // namespace StandIn
