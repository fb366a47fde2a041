#include "ContainerTree.h"

#include <Platform/Process/Format.h>

using namespace TavuNet;

namespace {

/// Appends a line of words, without the empty ones.
void PrintLine(std::string& tree, int depth, std::initializer_list<std::string> words) {
    tree.append(depth, ' ');
    for (const std::string& word : words)
        if (!word.empty()) tree += word + ' ';
    tree.back() = '\n';
}

std::string Time(std::chrono::milliseconds time) {
    const auto seconds = time.count() / 1000;
    return seconds ? fmt::format("{}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60) : std::string();
}

std::string Stream(const char* kind, const std::shared_ptr<TavuStream>& stream) {
    if (!stream) return {};
    const QString language = stream->Get("language");
    return fmt::format("[{} {}{}{}]", kind, stream->Get("codec"), language.isEmpty() ? "" : ", ", language);
}

void PrintItem(std::string& tree, const TavuItem& item, int depth) {
    PrintLine(tree, depth,
              {std::string(EnumName(item.Type())), fmt::format("\"{}\"", item.GetTitle()), Time(item.Duration())});
    for (const auto& media : item.Media()) {
        PrintLine(tree, depth + 2,
                  {"Media", media->GetVideoResolution().ToString().toStdString(), Time(media->Duration())});
        for (const auto& part : media->Parts()) {
            const SelectedStreams streams = part->GetSelectedStreams();
            PrintLine(tree, depth + 4,
                      {"Part", part->Get("key").toStdString(), Stream("video", streams.video),
                       Stream("audio", streams.audio), Stream("subtitles", streams.subtitle)});
        }
    }
    for (const auto& entry : item.HubItems()) PrintItem(tree, *entry.item, depth + 2);
}

}  // namespace

std::string PrintTree(const TavuContainer& container) {
    std::string tree = fmt::format("{} \"{}\"\n", EnumName(container.type), container.GetTitle());
    for (const auto& item : container.Children()) PrintItem(tree, *item, 2);
    return tree;
}
