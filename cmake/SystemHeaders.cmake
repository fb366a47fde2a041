# What nearly every source includes of the standard library, Qt and {fmt} is parsed once, which saves a third of each
# build. None of our own headers: they change, and with a path of this checkout ccache could not share objects with others.
set(often algorithm atomic chrono coroutine cstring deque functional map memory mutex optional ranges source_location span
    stdexcept string thread unordered_map variant vector fmt/format.h)
list(TRANSFORM often PREPEND "SHELL:-include ")
get_target_property(folders Qt6::Network INTERFACE_INCLUDE_DIRECTORIES)
find_file(TAVU_QT_NETWORK QtNetwork PATHS ${folders} NO_DEFAULT_PATH REQUIRED)  # and with it QtCore

add_library(SystemHeaders OBJECT ${TAVU_QT_NETWORK})
set_source_files_properties(${TAVU_QT_NETWORK} PROPERTIES LANGUAGE CXX)
set_target_properties(SystemHeaders PROPERTIES AUTOMOC OFF AUTOUIC OFF UNITY_BUILD OFF POSITION_INDEPENDENT_CODE ON)
target_include_directories(SystemHeaders SYSTEM PRIVATE ${folders}
    $<TARGET_PROPERTY:Qt6::Core,INTERFACE_INCLUDE_DIRECTORIES>)
target_compile_definitions(SystemHeaders PRIVATE $<TARGET_PROPERTY:Qt6::Core,INTERFACE_COMPILE_DEFINITIONS>)
target_compile_options(SystemHeaders PRIVATE
    "SHELL:-x c++-header" "SHELL:-Xclang -fno-pch-timestamp" -fpch-instantiate-templates ${often})

# All that use Qt wait for it, also the libraries that Qt's own functions generate.
add_custom_target(PrecompileSystemHeaders)
add_dependencies(PrecompileSystemHeaders SystemHeaders)
add_dependencies(Qt6::Platform PrecompileSystemHeaders)
