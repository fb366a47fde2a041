#include "CommandLine.h"

#include <Foundation/Process.h>

#include <QCoreApplication>

#include <cstdio>
#include <cstdlib>

namespace Tavu::CommandLine {

namespace {

void Print(std::FILE* where, const QString& text) { std::fputs(qPrintable(text + '\n'), where); }

QString Help() {
    return QObject::tr(
        "Usage: tavu [link | --tile]\n"
        "Plays movies, shows, music and photos from your own media server.\n"
        "\n"
        "  link           save the video on a web page to Watch Later, or play a tavu: link\n"
        "  --tile         open a small window that shows what’s new\n"
        "  -h, --help     show this help\n"
        "  -v, --version  show the version");
}

}  // namespace

std::optional<int> Answer(const QString& argument) {
    if (argument == "--help" || argument == "-h") Print(stdout, Help());
    else if (argument == "--version" || argument == "-v") Print(stdout, "Tavu " + Process::Version());
    else return std::nullopt;
    return EXIT_SUCCESS;
}

std::optional<int> Refuse(const QString& argument) {
    if (!argument.startsWith('-')) return std::nullopt;
    Print(stderr, QObject::tr("tavu: unknown option %1 (see tavu --help)").arg(argument));
    return EXIT_FAILURE;
}

namespace {

const char* firstArgument = nullptr;
QtMessageHandler usualHandler = nullptr;

void ExplainFailure(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    if (type != QtFatalMsg) return usualHandler(type, context, text);
    const auto status = Refuse(firstArgument);
    if (!status) Print(stderr, QObject::tr("tavu: cannot open a window: no display found"));
    std::_Exit(status.value_or(EXIT_FAILURE));
}

}  // namespace

DisplaySearch::DisplaySearch(const char* argument) {
    firstArgument = argument;
    usualHandler = qInstallMessageHandler(&ExplainFailure);
}

DisplaySearch::~DisplaySearch() { qInstallMessageHandler(usualHandler); }

}  // namespace Tavu::CommandLine
