# What makes builds quick: a compiler cache, a fast linker and precompiled headers. The first two are used when the
# machine has them.

# Ninja cuts the paths that the compiler says it has read at an apostrophe, misses those files and so would build
# everything anew each time. In a folder such as "Anna's lessons" it is given paths from the build folder on.
if(PROJECT_SOURCE_DIR MATCHES "'")
    cmake_path(RELATIVE_PATH PROJECT_SOURCE_DIR BASE_DIRECTORY ${CMAKE_BINARY_DIR} OUTPUT_VARIABLE relative)
    string(REPLACE " " "\\ " written ${PROJECT_SOURCE_DIR})
    string(REGEX REPLACE "([][\\.*^$|])" "\\\\\\1" written ${written})
    file(WRITE ${CMAKE_BINARY_DIR}/generated/read_files.sed "s|${written}/|${relative}/|g\n")
    foreach(language ASM CXX)
        list(APPEND CMAKE_${language}_COMPILE_OBJECT "sed -i -f generated/read_files.sed <DEP_FILE>")
    endforeach()
endif()

find_program(Q6_CCACHE ccache)
if(Q6_CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    # Paths are made relative to the checkout, so that all build folders and a fresh clone share what is cached.
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_DEPEND=1 CCACHE_INODECACHE=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${Q6_CCACHE})
endif()

find_program(Q6_MOLD mold)
if(Q6_MOLD)
    add_link_options(-fuse-ld=mold)
endif()

# q6_precompile(name header [options ...]): a precompiled header that others take with q6_use_precompiled. It lies in
# the build folder under the same name for everyone, so it does not stand in the cache's way.
function(q6_precompile name header)
    set(source ${CMAKE_BINARY_DIR}/generated/${name}.cpp)
    file(CONFIGURE OUTPUT ${source} CONTENT "")
    add_library(${name} OBJECT ${source})
    target_precompile_headers(${name} PRIVATE <${header}>)
    set_target_properties(${name} PROPERTIES Q6_OPTIONS "${ARGN}")
    target_compile_options(${name} PRIVATE ${ARGN})
endfunction()

function(q6_use_precompiled target name)
    get_target_property(options ${name} Q6_OPTIONS)
    if(options)
        target_compile_options(${target} PRIVATE ${options})
    endif()
    target_precompile_headers(${target} REUSE_FROM ${name})
endfunction()

if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
    add_compile_options("$<$<COMPILE_LANGUAGE:CXX>:SHELL:-Xclang -fno-pch-timestamp>")
endif()
