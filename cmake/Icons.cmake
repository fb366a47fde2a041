# tavu_add_icons(<library> <folder> <name>...): puts symbols of Debian's `bootstrap-icons` into the library's resources,
# in a folder of its QML module.
function(tavu_add_icons library folder)
    set(files "")
    foreach(name ${ARGN})
        set(file /usr/share/bootstrap-icons/svg/${name}.svg)
        if(NOT EXISTS ${file})
            message(FATAL_ERROR "There is no icon named ${name} in /usr/share/bootstrap-icons")
        endif()
        set_source_files_properties(${file} PROPERTIES QT_RESOURCE_ALIAS ${folder}/${name}.svg)
        list(APPEND files ${file})
    endforeach()
    qt_add_resources(${library} "${library}_icons" PREFIX /qt/qml/Tavu/App FILES ${files})
endfunction()
