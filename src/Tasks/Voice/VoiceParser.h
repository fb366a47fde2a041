#pragma once

#include <Foundation/PlayQueues/LaunchArguments.h>
#include <Net/Model/TavuContainer.h>
#include <Net/TavuException.h>
#include <Platform/Desktop/VoiceAssistant.h>

namespace Tavu {

/// Ends a command with an answer instead of something to play.
struct VoiceAnswer : TavuNet::TavuException {
    /// See `GetVoiceMessage`.
    explicit VoiceAnswer(const QString& name, const QStringList& arguments = {});

    Platform::VoiceMessage message;
};

/// Finds on the primary server what the user asked for, and asks back when several things match. A command that cannot
/// be carried out fails, with a `VoiceAnswer` where there is something to say. Main thread only.
class VoiceParser : public Async::Object {
public:
    /// `assistant` must outlive this object.
    VoiceParser(Platform::VoiceAssistant& assistant, Platform::VoiceCommand command, bool shuffle)
        : assistant_(assistant), command_(std::move(command)), shuffle_(shuffle) {}
    virtual ~VoiceParser() = default;

    virtual Async::Task<LaunchArguments> ExecuteVoiceCommandAsync(std::stop_token token) = 0;

protected:
    using Container = std::shared_ptr<TavuNet::TavuContainer>;
    using Items = TavuNet::TavuContainer::Items;
    using Item = Items::value_type;

    QString ParseCommandByKey(const QString& key) const;
    /// Loads a container from the primary server.
    Async::Task<Container> RetrieveContainerByQueryAsync(QString path, std::stop_token token);
    /// Lets the user choose among `items`, which all have this title and are of this kind.
    Async::Task<Item> DisambiguateTavuItemsAsync(Items items, QString title, QString kind, std::stop_token token);
    /// The offset at which a partly watched item is resumed, if the user wants that.
    Async::Task<std::chrono::milliseconds> AskForOffsetAsync(Item item, std::stop_token token);
    /// Starts Tavu with the item that the server which answered last has at `key`.
    LaunchArguments ToLaunchArguments(const QString& key, std::chrono::milliseconds offset = {}) const;

private:
    Platform::VoiceAssistant& assistant_;
    const Platform::VoiceCommand command_;
    const bool shuffle_;
    QString serverAddress_;
};

/// "Play the album Blue Harbour"
class TitlesByTypeVoiceParser : public VoiceParser {
public:
    using VoiceParser::VoiceParser;
    Async::Task<LaunchArguments> ExecuteVoiceCommandAsync(std::stop_token token) override;
};

/// "Play the playlist Road Trip"
class PlaylistVoiceParser : public VoiceParser {
public:
    using VoiceParser::VoiceParser;
    Async::Task<LaunchArguments> ExecuteVoiceCommandAsync(std::stop_token token) override;
};

/// "Play the library Music"
class LibraryVoiceParser : public VoiceParser {
public:
    using VoiceParser::VoiceParser;
    Async::Task<LaunchArguments> ExecuteVoiceCommandAsync(std::stop_token token) override;
};

}  // namespace Tavu
