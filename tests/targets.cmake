# One test program for each room. The lower ones stand on the rooms before them alone, so that a room
# builds and tests in seconds; the others use the whole library.
enable_testing()
find_package(GTest REQUIRED)
add_headers(test_headers ${common_headers} <gtest/gtest.h>)
target_link_libraries(test_headers PRIVATE GTest::gtest)
set(rooms_so_far)
foreach(room IN LISTS rooms)
  if(TARGET ${room})
    list(APPEND rooms_so_far ${room})
  endif()
  file(GLOB_RECURSE test_sources CONFIGURE_DEPENDS tests/${room}/*.cpp)
  if(test_sources)
    add_executable(test_${room} ${test_sources})
    target_include_directories(test_${room} PRIVATE src tests)
    target_compile_options(test_${room} PRIVATE -fPIC)  # as the headers were compiled
    if(room IN_LIST rooms_tested_alone)
      target_link_libraries(test_${room} PRIVATE ${rooms_so_far} GTest::gtest_main)
    else()
      target_link_libraries(test_${room} PRIVATE qv2d GTest::gtest_main)
    endif()
    target_precompile_headers(test_${room} REUSE_FROM test_headers)
    add_test(NAME ${room} COMMAND test_${room} --gtest_brief=1)
    set_tests_properties(${room} PROPERTIES TIMEOUT 600)
  endif()
endforeach()

target_link_libraries(test_files PRIVATE snappy)
target_link_libraries(test_entities PRIVATE polyclipping)

# Writes a picture of a drawing's display, to look at.
add_executable(draw_picture tests/support/draw_picture.cpp)
target_include_directories(draw_picture PRIVATE tests)
target_link_libraries(draw_picture PRIVATE qv2d)

# One fuzzer for each file in tests/fuzz/, built by the target "fuzzers" alone. They see which way each input
# takes through these rooms.
if(QV_SANITIZE)
  add_headers(traced_headers ${common_headers})
  target_compile_options(traced_headers PRIVATE -fsanitize=fuzzer-no-link)
  foreach(room curvekernel text hatch database entities dimension services files)
    target_compile_options(${room} PRIVATE -fsanitize=fuzzer-no-link)
    set_target_properties(${room} PROPERTIES PRECOMPILE_HEADERS_REUSE_FROM traced_headers)
  endforeach()
  file(GLOB fuzz_sources CONFIGURE_DEPENDS tests/fuzz/*.cpp)
  add_custom_target(fuzzers)
  foreach(source IN LISTS fuzz_sources)
    cmake_path(GET source STEM name)
    add_executable(fuzz_${name} EXCLUDE_FROM_ALL ${source})
    target_include_directories(fuzz_${name} PRIVATE src tests)
    target_link_libraries(fuzz_${name} PRIVATE qv2d)
    add_dependencies(fuzzers fuzz_${name})
    # The program that makes their first inputs has a `main` of its own. The compiler's option for the library
    # would put others in front of the sanitizer's.
    if(NOT name STREQUAL seeds)
      target_link_libraries(fuzz_${name} PRIVATE ${sanitizer_folder}/libclang_rt.fuzzer-x86_64.a)
    endif()
  endforeach()
endif()

# Modules for DWG and DXF drawings, which the tests load where they need them.
function(add_stand_in name interface)
  add_library(${name} MODULE tests/stand_in/module.cpp)
  set_target_properties(${name} PROPERTIES PREFIX "" LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/stand_in)
  target_compile_definitions(${name} PRIVATE INTERFACE=${interface})
  target_link_libraries(${name} PRIVATE qv2d)
endfunction()
add_stand_in(QvDwg IQvDwg)
add_stand_in(QvDxf IQvDxf)
add_stand_in(QvLibredwg IKdDwg)
add_dependencies(test_files QvDwg QvDxf QvLibredwg)

add_script_addons(tests/js)
