# What a host program needs: the two libraries, the headers, the package that find_package(Talvex)
# finds, and the program that registers the driver.
include(CMakePackageConfigHelpers)

set(package ${CMAKE_INSTALL_LIBDIR}/cmake/Talvex)
install(TARGETS talvex-platform EXPORT Talvex LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
# The driver has a folder of its own, since it keeps files beside itself.
set(driver ${CMAKE_INSTALL_LIBDIR}/talvex)
install(TARGETS talvex talvex-dialogs LIBRARY DESTINATION ${driver} RUNTIME DESTINATION ${driver})
install(DIRECTORY ${CMAKE_LIBRARY_OUTPUT_DIRECTORY}/locale DESTINATION ${driver})
install(TARGETS talvex-register RUNTIME DESTINATION ${CMAKE_INSTALL_BINDIR})
install(DIRECTORY include/talvex ${TALVEX_GENERATED_HEADERS}
        DESTINATION ${CMAKE_INSTALL_INCLUDEDIR} FILES_MATCHING PATTERN "*.h")
install(EXPORT Talvex NAMESPACE Talvex:: FILE TalvexConfig.cmake DESTINATION ${package})
write_basic_package_version_file(${PROJECT_BINARY_DIR}/TalvexConfigVersion.cmake
                                 COMPATIBILITY SameMajorVersion)
install(FILES ${PROJECT_BINARY_DIR}/TalvexConfigVersion.cmake DESTINATION ${package})
