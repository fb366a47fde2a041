// Reads whatever libFuzzer makes up as the head of a request to our listener. The head must either be refused with an
// HTTP status, or give a request of which everything can be read and answered.
#include <Net/Http/Paths.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Listener/RangedAnswer.h>
#include <Net/Listener/RequestHead.h>

using namespace TavuNet;

extern "C" int LLVMFuzzerTestOneInput(const char* data, std::size_t size) {
    try {
        const auto request = ParseRequestHead(QByteArray(data, qsizetype(size)));
        request.Query().Pairs();
        request.ContentLength();
        PathParser(request.url.path()).MetadataId();
        const auto answer = AnswerWithRange(request, ToDevice("twelve bytes"), "text/plain");
        const qint64 length = answer.headers.Get("Content-Length").toLongLong();
        if (length < 0 || length > 12 || (length > 0 && answer.body->read(length).size() != length)) std::abort();
        for (const auto& [name, value] : TavuHttpAnswer::AccessGranted(request).headers)
            if (value.contains('\r') || value.contains('\n')) std::abort();
    } catch (const TavuHttpException& refusal) {
        if (refusal.statusCode < 400 || refusal.statusCode > 499) std::abort();
    }
    return 0;
}
