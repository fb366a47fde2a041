# What nearly every source includes of Qt and the standard library is parsed once, which saves half of a build. Only their
# headers, none of ours: those change, and with a path of this checkout ccache could not share objects with others.
set(often algorithm atomic chrono coroutine cstring deque functional map memory mutex optional ranges source_location span
    stdexcept string thread unordered_map variant vector)
list(TRANSFORM often PREPEND "SHELL:-include ")
get_target_property(folders Qt6::Core INTERFACE_INCLUDE_DIRECTORIES)
find_file(TAVU_QT_CORE QtCore PATHS ${folders} NO_DEFAULT_PATH REQUIRED)

add_library(SystemHeaders OBJECT ${TAVU_QT_CORE})
set_source_files_properties(${TAVU_QT_CORE} PROPERTIES LANGUAGE CXX)
set_target_properties(SystemHeaders PROPERTIES AUTOMOC OFF AUTOUIC OFF UNITY_BUILD OFF)
target_link_libraries(SystemHeaders PRIVATE Qt6::Core)
target_compile_options(SystemHeaders PRIVATE
    "SHELL:-x c++-header" "SHELL:-Xclang -fno-pch-timestamp" -fpch-instantiate-templates ${often})

# A library only waits for the sources of another; a target of its own makes it wait for what was built of them.
add_custom_target(PrecompileSystemHeaders)
add_dependencies(PrecompileSystemHeaders SystemHeaders)
