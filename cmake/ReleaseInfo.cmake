# Run at every build: writes what this build is, the commit and its date, the version and its pre-release tag, a line
# each. The file changes only when they do.
execute_process(COMMAND git log -1 --format=%H%n%cd --date=format:%Y-%m-%d
    WORKING_DIRECTORY ${SOURCE} OUTPUT_VARIABLE commit OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
if(NOT commit)
    set(commit "unknown\n2026-01-01")  # built from an archive
endif()
file(WRITE ${FILE}.new "${commit}\n${VERSION}\n\n")  # a release has no tag
file(COPY_FILE ${FILE}.new ${FILE} ONLY_IF_DIFFERENT)
