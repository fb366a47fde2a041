find_program(TAVU_LRELEASE lrelease PATHS ${QT6_INSTALL_PREFIX}/${QT6_INSTALL_BINS} NO_DEFAULT_PATH REQUIRED)

# tavu_add_texts(<library> <folder> <name>.ts...): puts catalogues of texts into the library's resources, in the form
# that QTranslator loads.
function(tavu_add_texts library folder)
    set(catalogues "")
    foreach(source ${ARGN})
        cmake_path(GET source STEM name)
        set(catalogue ${CMAKE_CURRENT_BINARY_DIR}/${name}.qm)
        add_custom_command(OUTPUT ${catalogue} DEPENDS ${source}
            COMMAND ${TAVU_LRELEASE} -silent ${CMAKE_CURRENT_SOURCE_DIR}/${source} -qm ${catalogue})
        set_source_files_properties(${catalogue} PROPERTIES QT_RESOURCE_ALIAS ${name}.qm)
        list(APPEND catalogues ${catalogue})
    endforeach()
    qt_add_resources(${library} "${library}_texts" PREFIX ${folder} FILES ${catalogues})
endfunction()
