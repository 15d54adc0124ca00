# The layers, the lowest first. A file includes only its own and those before it.
set(TALVEX_LAYERS platform foundation link fiscaldata commands plugins maintenance
    automation onec dialogs)

function(check_includes name)
  list(FIND TALVEX_LAYERS ${name} place)
  list(SUBLIST TALVEX_LAYERS ${place} -1 above)
  list(POP_FRONT above)
  foreach(file IN LISTS ARGN)
    file(STRINGS ${file} includes REGEX "^#include \"")
    foreach(layer IN LISTS above)
      if(includes MATCHES "#include \"${layer}/")
        message(SEND_ERROR "${file} includes a file of ${layer}, which lies above ${name}")
      endif()
    endforeach()
  endforeach()
endfunction()

# A layer of the driver: the sources of its folder, and the layers beneath it that they may use.
function(talvex_layer name)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  file(GLOB_RECURSE headers CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.h)
  check_includes(${name} ${sources} ${headers})
  add_library(talvex_${name} STATIC ${sources})
  target_include_directories(talvex_${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  target_compile_options(talvex_${name} PRIVATE -fvisibility=hidden)
  target_link_libraries(talvex_${name} PUBLIC ${ARGN})
endfunction()

# The tests of a layer link that layer and the ones beneath it, whole: what they need of a higher
# layer is missing there.
function(talvex_tests name)
  # The thread sanitizer has a build of its own: only files named for their thread tests go there.
  set(which "*.cpp")
  if(TALVEX_SANITIZE STREQUAL "thread")
    set(which "*ThreadsTest.cpp")
  endif()
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/${name}/${which})
  if(NOT sources)
    return()
  endif()
  if(ARGN)
    list(APPEND sources ${CMAKE_CURRENT_SOURCE_DIR}/DriverFolder.cpp)
  endif()
  add_executable(test_${name} ${sources})
  target_include_directories(test_${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
  target_compile_options(test_${name} PRIVATE -O0)  # they run once for each time they are compiled
  list(TRANSFORM ARGN PREPEND talvex_ OUTPUT_VARIABLE layers)
  target_link_libraries(test_${name} PRIVATE ${layers} talvex-platform talvex_emulator
                                             GTest::gmock_main)
  list(JOIN layers "," joined)
  set_target_properties(test_${name} PROPERTIES LINK_LIBRARY_OVERRIDE "WHOLE_ARCHIVE,${joined}")
  # Each variable in a property of its own: the tests would get only the first of a list.
  gtest_discover_tests(test_${name} DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 120
    ENVIRONMENT TALVEX_USER_DATA=${CMAKE_BINARY_DIR}/test-data/user
    ENVIRONMENT_MODIFICATION TALVEX_COMMON_DATA=set:${CMAKE_BINARY_DIR}/test-data/common)
endfunction()
