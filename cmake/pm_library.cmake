# Creates a library, its statements and its tests from a folder:
#
#   pm_library(<name> [LINK <library>...] [PRIVATE <library>...] [OUTPUT <file name>] [PLUGIN]
#              [FOLDER <folder>])
#
# The sources are all *.cpp in the folder and its subfolders, except in tests/ and testing/. Statements in sql/ are
# compiled in. tests/*.cpp are built as the program <name>_tests. It contains the library's object files, so that tests
# can use hidden symbols. LINK lists what the library's headers need, PRIVATE what only its sources need. FOLDER is the
# destination in the build and the installation; the default is lib/.
function(pm_library name)
    cmake_parse_arguments(ARG "PLUGIN" "OUTPUT;FOLDER" "LINK;PRIVATE" ${ARGN})

    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
    list(FILTER sources EXCLUDE REGEX "^${CMAKE_CURRENT_SOURCE_DIR}/(.*/)?(tests|testing)/")
    if(NOT sources) # headers only
        add_library(${name} INTERFACE)
        target_include_directories(${name} INTERFACE ${CMAKE_SOURCE_DIR}/platform ${CMAKE_SOURCE_DIR}/src)
        target_link_libraries(${name} INTERFACE ${ARG_LINK} ${ARG_PRIVATE})
        pm_tests(${name} ${name})
        return()
    endif()

    add_library(${name}_objects OBJECT ${sources})
    target_include_directories(${name}_objects PUBLIC ${CMAKE_SOURCE_DIR}/platform ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(${name}_objects PUBLIC Threads::Threads ${ARG_LINK} PRIVATE ${ARG_PRIVATE})
    file(GLOB statements CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/sql/*.sql)
    if(statements)
        pm_sql(${name}_objects)
    endif()

    if(ARG_PLUGIN)
        add_library(${name} MODULE $<TARGET_OBJECTS:${name}_objects>)
    else()
        add_library(${name} SHARED $<TARGET_OBJECTS:${name}_objects>)
    endif()
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/platform ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(${name} PUBLIC Threads::Threads ${ARG_LINK} PRIVATE ${ARG_PRIVATE})
    if(ARG_OUTPUT)
        set_target_properties(${name} PROPERTIES OUTPUT_NAME ${ARG_OUTPUT})
    endif()
    set_property(GLOBAL APPEND PROPERTY PM_INSTALLED ${name})
    if(ARG_FOLDER)
        file(RELATIVE_PATH lib /${ARG_FOLDER} /lib)
        set_target_properties(${name} PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/${ARG_FOLDER}
                              INSTALL_RPATH "$ORIGIN/${lib}")
        install(TARGETS ${name} LIBRARY DESTINATION ${ARG_FOLDER})
    else()
        install(TARGETS ${name} LIBRARY DESTINATION lib)
    endif()

    pm_tests(${name} ${name}_objects ${ARG_PRIVATE})
endfunction()

# Creates a library from testing/ in the folder, with support for other libraries' tests (agents, servers, fixtures).
function(pm_testing name)
    file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/testing/*.cpp)
    add_library(${name} STATIC ${sources})
    target_link_libraries(${name} PUBLIC ${ARGN})
endfunction()

# Threads that are still waiting for devices end with their process.
set(PM_TEST_ENVIRONMENT "TSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/cmake/tsan.supp:report_thread_leaks=0")

# Creates the program <name>_tests from tests/*.cpp. Set PM_TEST_LINK in the calling folder to add libraries.
function(pm_tests name)
    file(GLOB tests CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/tests/*.cpp)
    if(NOT tests)
        return()
    endif()
    add_executable(${name}_tests ${tests})
    target_include_directories(${name}_tests PRIVATE ${CMAKE_CURRENT_SOURCE_DIR})
    target_compile_definitions(${name}_tests PRIVATE PM_SOURCE_DIR="${CMAKE_SOURCE_DIR}" PM_BINARY_DIR="${CMAKE_BINARY_DIR}")
    target_link_libraries(${name}_tests PRIVATE ${ARGN} ${PM_TEST_LINK} GTest::gmock GTest::gtest_main)
    pm_add_test(${name} ${name}_tests)
endfunction()

# Adds a test program to ctest. For slow programs, set PM_TEST_PARTS in the calling folder: their tests are divided
# into so many parts, which run at the same time and start first. Further arguments are environment variables.
function(pm_add_test name program)
    if(NOT PM_TEST_PARTS)
        set(PM_TEST_PARTS 1)
    endif()
    foreach(part RANGE 1 ${PM_TEST_PARTS})
        set(test ${name})
        if(PM_TEST_PARTS GREATER 1)
            string(APPEND test .${part})
        endif()
        math(EXPR index "${part} - 1")
        add_test(NAME ${test} COMMAND ${program})
        set_tests_properties(${test} PROPERTIES TIMEOUT 900 COST ${PM_TEST_PARTS} ENVIRONMENT
            "${PM_TEST_ENVIRONMENT};GTEST_TOTAL_SHARDS=${PM_TEST_PARTS};GTEST_SHARD_INDEX=${index};${ARGN}")
        if(PM_SANITIZE) # the sanitizers' dlopen doesn't use the search path of the calling library
            set_property(TEST ${test} APPEND PROPERTY ENVIRONMENT "LD_LIBRARY_PATH=${CMAKE_LIBRARY_OUTPUT_DIRECTORY}")
        endif()
    endforeach()
endfunction()

# Creates a program from the folder's *.cpp.
function(pm_program name)
    file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
    add_executable(${name} ${sources})
    target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR}/platform ${CMAKE_SOURCE_DIR}/src
                                               ${CMAKE_SOURCE_DIR}/hosts)
    target_link_libraries(${name} PRIVATE ${ARGN})
    install(TARGETS ${name} RUNTIME DESTINATION bin)
    set_property(GLOBAL APPEND PROPERTY PM_INSTALLED ${name})
endfunction()

# Adds these folders below `root`.
macro(pm_add_folders root)
    foreach(folder ${ARGN})
        add_subdirectory(${CMAKE_SOURCE_DIR}/${root}/${folder})
    endforeach()
endmacro()
