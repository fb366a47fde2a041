#pragma once

#include <Net/Model/TavuContainer.h>
#include <Platform/Desktop/VoiceAssistant.h>

/// Tavu's answers to spoken commands.
namespace Tavu {

/// From two texts of the resources, "<name>Text" and "<name>Voice", in which "%1" is the first argument.
Platform::VoiceMessage GetVoiceMessage(const QString& name, const QStringList& arguments = {});

/// "Which one do you mean?"
Platform::VoiceQuestion DisambiguateByTitle(const TavuNet::TavuContainer::Items& items);
/// "Do you want to continue where you stopped?"
Platform::VoiceQuestion ContinueWatching();

}  // namespace Tavu
