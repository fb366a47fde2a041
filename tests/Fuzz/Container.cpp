// Reads whatever libFuzzer makes up as a server's answer. Reading must either throw one of two exceptions, or give a
// container of which everything can be read and written.
#include <Net/Model/TavuContainer.h>
#include <Net/TavuException.h>
#include <Probes/ContainerTree.h>

using namespace TavuNet;

namespace {

std::shared_ptr<TavuContainer> Read(QByteArray text) {
    try {
        return TavuContainer::FromXml({}, "/library", std::move(text));
    } catch (const XmlException&) {
    } catch (const TavuException&) {
    }
    return {};
}

void AskForEverything(const TavuItem& item) {
    item.GetTitle();
    item.Address();
    item.OriginallyAvailable();
    item.Rating();
    for (const auto& media : item.Media()) {
        media->GetTotalSize();
        media->GetPartIndexAndInitialPosition(std::chrono::minutes(1));
        for (const auto& part : media->Parts()) part->GetTitle();
    }
    if (item.Extras())
        for (const auto& video : item.Extras()->videos) AskForEverything(*video);
    for (const auto& related : item.Related())
        for (const auto& hub : related.hubs)
            for (const auto& entry : hub.items)
                if (entry.item) AskForEverything(*entry.item);
    for (const auto& entry : item.HubItems()) AskForEverything(*entry.item);
    XmlWriter writer;
    for (const auto& related : item.Related()) related.ToXml(writer);
    if (item.OnDeck()) item.OnDeck()->ToXml(writer);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const char* data, std::size_t size) {
    const auto container = Read(QByteArray(data, static_cast<qsizetype>(size)));
    if (!container) return 0;
    for (const auto& item : container->Children()) AskForEverything(*item);
    PrintTree(*container);
    XmlWriter writer;
    container->ToXml(writer, FailedItems::EndTheWrite);
    Read(writer.Text());
    return 0;
}
