# Coroutines need a compiler that handles them rightly, and so far only Clang 19 does. g++ 12 destroys the temporaries of
# `co_await Aggregate{…}` twice, which the program below shows; Clang 16 keeps an awaiter's locals in the freed coroutine
# frame, which no small program shows, so its version is refused.
if(NOT CMAKE_CXX_COMPILER_ID STREQUAL "Clang" OR CMAKE_CXX_COMPILER_VERSION VERSION_LESS 19)
    message(FATAL_ERROR "Tavu needs Clang 19 or newer, since older compilers break coroutines. This is "
        "${CMAKE_CXX_COMPILER_ID} ${CMAKE_CXX_COMPILER_VERSION}; `cmake --preset development` takes the right one.")
endif()
if(NOT DEFINED TAVU_COROUTINES_WORK)
    try_run(run compiled ${CMAKE_BINARY_DIR}/coroutines ${CMAKE_SOURCE_DIR}/cmake/Coroutines.cpp
        CXX_STANDARD 20 CXX_STANDARD_REQUIRED ON COMPILE_OUTPUT_VARIABLE output)
    if(NOT compiled OR NOT run EQUAL 0)
        message(FATAL_ERROR "This compiler destroys what a coroutine awaits more than once, or not at all.\n${output}")
    endif()
    set(TAVU_COROUTINES_WORK ON CACHE INTERNAL "The compiler passed the coroutine check")
endif()

# No object says where the checkout lies. So ccache shares them between checkouts; it takes precompiled headers, too.
add_compile_options(-ffile-prefix-map=${CMAKE_SOURCE_DIR}/=)
if(CMAKE_CXX_COMPILER_LAUNCHER MATCHES "ccache$")
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_SLOPPINESS=pch_defines,time_macros ccache)
endif()

add_compile_options(-Wall -Wextra -Wno-missing-field-initializers)
add_compile_definitions(QT_NO_FOREACH QT_MESSAGELOGCONTEXT)
add_compile_definitions(QT_STATICPLUGIN FMT_SHARED)  # the same for all, as SystemHeaders.cmake needs it
add_link_options(-fuse-ld=lld-19)
