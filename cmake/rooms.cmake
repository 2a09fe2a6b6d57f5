# A room is a folder of sources that becomes one library; its files are found, not listed.

# q6_room(target folder [SHARED] [PLUGIN] [LINK ...]). PLUGIN: plug-in files link it, each a copy of its own.
function(q6_room target folder)
    cmake_parse_arguments(ROOM "SHARED;PLUGIN" "" "LINK" ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
    if(NOT sources)
        add_library(${target} INTERFACE)
        target_link_libraries(${target} INTERFACE ${ROOM_LINK})
        return()
    endif()
    if(ROOM_SHARED)
        add_library(${target} SHARED ${sources})
        target_link_libraries(${target} PRIVATE ${ROOM_LINK})
        target_link_options(${target} PRIVATE -Wl,-Bsymbolic-functions ${Q6_ALL_NAMES_DEFINED})
    else()
        add_library(${target} STATIC ${sources})
        target_link_libraries(${target} PUBLIC ${ROOM_LINK})
    endif()
    if(ROOM_PLUGIN)
        q6_use_precompiled(${target} plugin_headers)
    else()
        q6_use_precompiled(${target} standard_headers)
    endif()
endfunction()

# The data files under resources/ as one object file; resources/resources.h finds them by name.
function(q6_resources folder)
    file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR}/${folder} ${folder}/*)
    list(FILTER files EXCLUDE REGEX "\\.(h|cpp|md)$")
    set(assembly "    .section .rodata\n")
    set(table "")
    set(paths "")
    set(number 0)
    foreach(file ${files})
        set(path ${PROJECT_SOURCE_DIR}/${folder}/${file})
        list(APPEND paths ${path})
        string(APPEND assembly "    .global resource_${number}\n    .global resource_${number}_end\n"
            "resource_${number}:\n    .incbin \"${path}\"\nresource_${number}_end:\n    .byte 0\n")
        string(APPEND table "RESOURCE(${number}, \"${file}\")\n")
        math(EXPR number "${number} + 1")
    endforeach()
    string(APPEND assembly "    .section .note.GNU-stack,\"\",@progbits\n")
    set(generated ${CMAKE_BINARY_DIR}/generated)
    file(CONFIGURE OUTPUT ${generated}/resource_data.S CONTENT "${assembly}" @ONLY)
    file(CONFIGURE OUTPUT ${generated}/resource_table.inc CONTENT "${table}" @ONLY)
    set_source_files_properties(${generated}/resource_data.S PROPERTIES OBJECT_DEPENDS "${paths}")
    add_library(resources OBJECT ${folder}/resources.cpp ${generated}/resource_data.S)
    target_include_directories(resources PRIVATE ${generated})
endfunction()

# A program whose main function is source.cpp.
function(q6_program target source)
    cmake_parse_arguments(PROGRAM "" "" "LINK" ${ARGN})
    add_executable(${target} ${source}.cpp)
    target_link_libraries(${target} PRIVATE ${PROGRAM_LINK})
    q6_use_precompiled(${target} standard_headers)
endfunction()

# One program for each file <folder>/*.cpp.
function(q6_tools folder)
    file(GLOB sources CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR} ${folder}/*.cpp)
    foreach(source ${sources})
        get_filename_component(name ${source} NAME_WE)
        q6_program(${name} ${folder}/${name} ${ARGN})
    endforeach()
endfunction()

# The module <name>.k16 in a folder beside the programs. It exports the five entries and shares nothing with other
# files, inline statics included. It needs no path to the machine's library: whoever loads it has that loaded.
function(q6_plugin_file name folder)
    add_library(${name} MODULE ${ARGN})
    q6_use_precompiled(${name} plugin_headers)
    set(exports ${PROJECT_SOURCE_DIR}/modlets/framework/exports.map)
    target_link_options(${name} PRIVATE -Wl,--version-script=${exports} ${Q6_ALL_NAMES_DEFINED})
    target_link_libraries(${name} PRIVATE modlet_framework)
    set_target_properties(${name} PROPERTIES PREFIX "" SUFFIX ".k16" SKIP_BUILD_RPATH ON LINK_DEPENDS ${exports}
        LIBRARY_OUTPUT_DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/${folder})
endfunction()

# A plug-in file: modlets/<folder>/*.cpp become MODLETS/<name>.k16. The target `modlets` is all of them.
add_custom_target(modlets)
function(q6_modlet name folder)
    cmake_parse_arguments(MODLET "" "" "LINK" ${ARGN})
    file(GLOB sources CONFIGURE_DEPENDS modlets/${folder}/*.cpp)
    if(sources)
        q6_plugin_file(${name} MODLETS ${sources})
        target_link_libraries(${name} PRIVATE ${MODLET_LINK})
        add_dependencies(modlets ${name})
    endif()
endfunction()

# Sample pieces: <folder>/<name>.txt, as the piece maker reads them, become samples/<name>.q6r beside the player.
function(q6_samples folder)
    file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.txt)
    file(GLOB media CONFIGURE_DEPENDS ${folder}/media/*)
    set(made ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/samples)
    set(pieces "")
    foreach(source ${sources})
        get_filename_component(name ${source} NAME_WE)
        add_custom_command(OUTPUT ${made}/${name}.q6r
            COMMAND ${CMAKE_COMMAND} -E make_directory ${made}
            COMMAND make_piece ${source} ${made}/${name}.q6r
            DEPENDS make_piece ${source} ${media}
            VERBATIM)
        list(APPEND pieces ${made}/${name}.q6r)
    endforeach()
    add_custom_target(samples ALL DEPENDS ${pieces})
endfunction()
