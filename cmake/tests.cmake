# Tests, cases, fuzz targets and benchmarks. Every test's name begins with its room, as in engine.walk.Kernel.Steps,
# and the target tests_<room> builds all that the room's tests need.

find_package(GTest REQUIRED)
find_package(Python3 REQUIRED COMPONENTS Interpreter)
include(GoogleTest)
enable_testing()
q6_precompile(test_headers cmake/test_headers.h -O0)
target_link_libraries(test_headers PRIVATE GTest::gmock)
file(CREATE_LINK ${PROJECT_SOURCE_DIR}/tests/data ${CMAKE_BINARY_DIR}/test_data SYMBOLIC)
# The leak checker guesses where loaded libraries keep their threads' variables, and at times crashes on a wrong guess.
set(Q6_TEST_ENVIRONMENT ASAN_OPTIONS=intercept_tls_get_addr=0)

# q6_tests(room [LINK ...] [NEEDS ...]): the files *_test.cpp of tests/<room> become the program test_<room>, those of
# a folder in it test_<room>_<folder>. NEEDS: what the tests start or load while they run. Each file
# tests/<room>/modlets/NAME.cpp becomes the plug-in file TEST_MODLETS/NAME.k16, each tests/<room>/libraries/NAME.cpp
# the library of outside code TEST_LIBRARIES/NAME.so.
function(q6_tests room)
    cmake_parse_arguments(TESTS "" "" "LINK;NEEDS" ${ARGN})
    file(GLOB plugins CONFIGURE_DEPENDS tests/${room}/modlets/*.cpp)
    foreach(source ${plugins})
        get_filename_component(name ${source} NAME_WE)
        q6_plugin_file(${name} TEST_MODLETS ${source})
        list(APPEND TESTS_NEEDS ${name})
    endforeach()
    file(GLOB libraries CONFIGURE_DEPENDS tests/${room}/libraries/*.cpp)
    foreach(source ${libraries})
        get_filename_component(name ${source} NAME_WE)
        add_library(${name} MODULE ${source})
        q6_use_precompiled(${name} plugin_headers)
        set_target_properties(${name} PROPERTIES PREFIX ""
            LIBRARY_OUTPUT_DIRECTORY ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/TEST_LIBRARIES)
        list(APPEND TESTS_NEEDS ${name})
    endforeach()

    add_custom_target(tests_${room})
    file(GLOB_RECURSE folders CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR}/tests tests/${room}/*_test.cpp)
    list(TRANSFORM folders REPLACE "/[^/]*$" "")
    list(REMOVE_DUPLICATES folders)
    foreach(folder ${folders})
        string(REPLACE / _ program test/${folder})
        string(REPLACE / . prefix ${folder}/)
        file(GLOB sources CONFIGURE_DEPENDS tests/${folder}/*.cpp)
        add_executable(${program} ${sources})
        q6_use_precompiled(${program} test_headers)
        target_link_libraries(${program} PRIVATE ${TESTS_LINK} GTest::gmock GTest::gtest_main)
        if(TESTS_NEEDS)
            add_dependencies(${program} ${TESTS_NEEDS})
        endif()
        gtest_discover_tests(${program} TEST_PREFIX ${prefix} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
            PROPERTIES TIMEOUT 300 ENVIRONMENT ${Q6_TEST_ENVIRONMENT})
        add_dependencies(tests_${room} ${program})
    endforeach()
endfunction()

# Each piece tests/cases/<folder>/NAME.q6r is played by the real program; play.py says what is compared.
function(q6_cases)
    add_custom_target(tests_cases DEPENDS player)
    set(cases ${PROJECT_SOURCE_DIR}/tests/cases)
    file(GLOB expectations CONFIGURE_DEPENDS RELATIVE ${cases} ${cases}/*/*.out ${cases}/*/*.probe)
    list(TRANSFORM expectations REPLACE "\\.[a-z]*$" "")
    list(REMOVE_DUPLICATES expectations)
    foreach(case ${expectations})
        get_filename_component(folder ${case} DIRECTORY)
        get_filename_component(name ${case} NAME)
        add_test(NAME cases.${folder}.${name}
            COMMAND Python3::Interpreter ${cases}/play.py $<TARGET_FILE:q6play> ${cases}/${folder} ${name})
        set_tests_properties(cases.${folder}.${name} PROPERTIES ENVIRONMENT ${Q6_TEST_ENVIRONMENT})
    endforeach()
    if(Q6_SANITIZE)
        return()
    endif()

    # Made-up lessons, 25 seeds a test; lessons.py says how to look into one that fails.
    add_dependencies(tests_cases make_piece)
    foreach(seed RANGE 1 176 25)
        add_test(NAME cases.lessons.${seed}
            COMMAND Python3::Interpreter ${cases}/lessons.py $<TARGET_FILE_DIR:q6play> ${seed} 25 --jobs 1)
        set_tests_properties(cases.lessons.${seed} PROPERTIES COST 1000)  # they start first and run beside the others
    endforeach()
endfunction()

# q6_fuzzer(name [SECONDS n] [SOURCES ...] [LINK ...]): tests/fuzz/<name>_fuzz.cpp becomes the program fuzz_<name> of
# the sanitizer build. Its test repeats the inputs in tests/data/fuzz/<name> and then hunts from them for that long,
# always with the same seed. An input that fails is left in the build's folder fuzz; once mended, keep it with the others.
add_custom_target(tests_fuzz)
function(q6_fuzzer name)
    cmake_parse_arguments(FUZZ "" "SECONDS" "SOURCES;LINK" ${ARGN})
    if(NOT Q6_SANITIZE)
        return()
    endif()
    add_executable(fuzz_${name} tests/fuzz/${name}_fuzz.cpp ${FUZZ_SOURCES})
    q6_use_precompiled(fuzz_${name} standard_headers)
    target_link_libraries(fuzz_${name} PRIVATE ${FUZZ_LINK})
    target_link_options(fuzz_${name} PRIVATE -fsanitize=fuzzer)
    add_dependencies(tests_fuzz fuzz_${name})
    set(found ${CMAKE_BINARY_DIR}/fuzz/${name})
    file(MAKE_DIRECTORY ${found})
    set(length -runs=0)
    if(FUZZ_SECONDS)
        set(length -max_total_time=${FUZZ_SECONDS})
    endif()
    add_test(NAME fuzz.${name} COMMAND fuzz_${name} ${length} -seed=1 -max_len=8192 -timeout=100 -rss_limit_mb=2048
        -verbosity=0 -artifact_prefix=${found}- ${found} ${PROJECT_SOURCE_DIR}/tests/data/fuzz/${name})
    set_tests_properties(fuzz.${name} PROPERTIES COST 1000)  # they start first and run beside the others
endfunction()

# Each file <folder>/NAME_bench.cpp becomes the program bench_NAME, which prints a table.
function(q6_benchmarks folder)
    if(Q6_SANITIZE)
        return()
    endif()
    find_package(benchmark REQUIRED)
    file(GLOB sources CONFIGURE_DEPENDS ${folder}/*_bench.cpp)
    foreach(source ${sources})
        string(REGEX REPLACE ".*/(.*)_bench.cpp" "\\1" name ${source})
        q6_program(bench_${name} ${folder}/${name}_bench ${ARGN} benchmark::benchmark_main)
        add_dependencies(bench_${name} player)
    endforeach()
endfunction()
