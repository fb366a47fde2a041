#include "TranscodeState.h"

namespace Tavu {

using namespace TavuNet;

TranscodeState GetTranscodeState(const TavuPart& part) {
    return ParseEnum<TranscodeState>(part.Find("transcodeState").value_or("")).value_or(TranscodeState::Unknown);
}

TranscodeStateContext GetTranscodeStateContext(const TavuPart& part) {
    return ParseEnum<TranscodeStateContext>(part.Find("transcodeStateContext").value_or(""))
        .value_or(TranscodeStateContext::UnknownError);
}

std::optional<CombinedTranscodeState> GetTranscodeState(const TavuMedia& media) {
    std::optional<CombinedTranscodeState> all;
    for (const auto& part : media.Parts()) {
        const TranscodeState state = GetTranscodeState(*part);
        if (IsFailed(state)) all = {state, GetTranscodeStateContext(*part)};
        else if (!all || (IsPending(state) && (IsReady(all->state) || IsComplete(all->state))) ||
                 (IsReady(state) && IsComplete(all->state)))
            all = {state, TranscodeStateContext::Good};
    }
    return all;
}

bool NeedsTransferAcknowledgement(const TavuMedia& media) {
    return std::ranges::any_of(media.Parts(), [](const auto& part) { return IsReady(GetTranscodeState(*part)); });
}

bool IsActiveConversionJob(const PropertyContainer& job) {
    const std::string_view type = job.Find("type").value_or("");
    return type.empty() || ((type == "download" || type == "transcode") && job.Get<double>("progress") > 0);
}

}  // namespace Tavu
