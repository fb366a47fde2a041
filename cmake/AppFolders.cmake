# tavu_add_to_app([PAGES <page>...] [COMMANDS <command>...] [SETTINGS <section>...] [SOURCES ...] [QML ...]
# [RESOURCES ...] [ICONS ...]): what a folder of src/App adds to the window's module. Of a page "HomePage" there are
# HomePage.h, which has the class, and HomePage.qml, which shows it; QML names the others. COMMANDS are types that put a
# standard command on pages, each in a header of its name (see App/Pages/Commands/StandardCommands.h), and SETTINGS in the same
# way sections of the settings (see App/Views/Settings/SettingsFlyoutDataSourceBase.h). Icons are names of Debian's
# `bootstrap-icons`.
function(tavu_add_to_app)
    cmake_parse_arguments(PARSE_ARGV 0 arg "" "" "PAGES;COMMANDS;SETTINGS;SOURCES;QML;RESOURCES;ICONS")
    cmake_path(RELATIVE_PATH CMAKE_CURRENT_SOURCE_DIR BASE_DIRECTORY ${CMAKE_SOURCE_DIR}/src/App OUTPUT_VARIABLE folder)
    tavu_write_mocs(${CMAKE_CURRENT_BINARY_DIR}/Mocs.cpp ${arg_SOURCES})
    foreach(kind PAGES COMMANDS SETTINGS SOURCES QML RESOURCES)
        list(TRANSFORM arg_${kind} PREPEND ${folder}/)
        set_property(GLOBAL APPEND PROPERTY TAVU_APP_${kind} ${arg_${kind}})
    endforeach()
    set_property(GLOBAL APPEND PROPERTY TAVU_APP_SOURCES ${CMAKE_CURRENT_BINARY_DIR}/Mocs.cpp)
    set_property(GLOBAL APPEND PROPERTY TAVU_APP_ICONS ${arg_ICONS})
    set_property(GLOBAL APPEND PROPERTY TAVU_APP_FOLDERS ${folder})
endfunction()

# tavu_write_mocs(<file> <source>...): includes what moc generates for these headers, so that it is compiled with their
# folder. Otherwise a change to one of them would compile it for the whole window anew.
function(tavu_write_mocs file)
    set(includes "")
    list(FILTER ARGN INCLUDE REGEX "\\.h$")
    foreach(header ${ARGN})
        file(STRINGS ${header} macro REGEX "^ *Q_OBJECT" LIMIT_COUNT 1)
        if(macro)
            cmake_path(GET header STEM name)
            string(APPEND includes "#include \"moc_${name}.cpp\"\n")
        endif()
    endforeach()
    file(CONFIGURE OUTPUT ${file} @ONLY CONTENT "// Made by the build.\n@includes@")
endfunction()

# tavu_write_page_list(<file>): the function that tells the window of all pages, standard commands and sections of the
# settings, as their folders name them.
function(tavu_write_page_list file)
    get_property(pages GLOBAL PROPERTY TAVU_APP_PAGES)
    get_property(commands GLOBAL PROPERTY TAVU_APP_COMMANDS)
    get_property(settings GLOBAL PROPERTY TAVU_APP_SETTINGS)
    set(includes "")
    set(lines "")
    foreach(page ${pages})
        cmake_path(GET page FILENAME type)
        string(APPEND includes "#include <App/${page}.h>\n")
        string(APPEND lines "    RegisterPage<${type}>(QUrl(\"qrc:/qt/qml/Tavu/App/${page}.qml\"));\n")
    endforeach()
    foreach(command ${commands})
        cmake_path(GET command FILENAME type)
        string(APPEND includes "#include <App/${command}.h>\n")
        string(APPEND lines "    RegisterStandardCommand<${type}>();\n")
    endforeach()
    foreach(section ${settings})
        cmake_path(GET section FILENAME type)
        string(APPEND includes "#include <App/${section}.h>\n")
        string(APPEND lines "    RegisterSettingsSection<${type}>();\n")
    endforeach()
    get_property(sources GLOBAL PROPERTY TAVU_APP_SOURCES)
    file(CONFIGURE OUTPUT ${file} @ONLY CONTENT [[
// Made by the build from what the folders of src/App name as their PAGES, COMMANDS and SETTINGS.
// It also changes with each new file, since moc only looks for one when something else has changed: @sources@
#include <App/Views/RegisterPages.h>

@includes@#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Views/Settings/SettingsSections.h>

void Tavu::RegisterPages() {
    using NavigationHelper::RegisterPage;

@lines@}
]])
endfunction()
