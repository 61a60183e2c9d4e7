# The Debian package, which setup/release makes. All of Orvane is in one folder there, so that programs find their files
# relative to themselves.

option(ORVANE_PACKAGE "Build for the Debian package: the programs find their parts only once it is installed" OFF)
set(installed_orvane lib/orvane)

# orvane_brings(VARIABLE FILES...): adds the files to the package, and sets VARIABLE to their folder there.
function(orvane_brings variable)
    if(ORVANE_PACKAGE)
        string(TOLOWER "${installed_orvane}/${variable}" folder)
        install(FILES ${ARGN} DESTINATION "${folder}")
        set(${variable} "/usr/${folder}" PARENT_SCOPE)
    endif()
endfunction()

# orvane_package(): call this after all programs are defined.
function(orvane_package)
    if(NOT ORVANE_PACKAGE)
        return()
    endif()
    set(programs orvane orvane-reader orvane-page-reader orvane-tab-relay)
    set_target_properties(${programs} PROPERTIES INSTALL_RPATH "$ORIGIN")
    install(TARGETS ${programs} DESTINATION "${installed_orvane}")
    file(GLOB runtime "${LLAMA_LIB_DIR}/lib*.so.*")
    install(FILES ${runtime} "${CMAKE_BINARY_DIR}/bin/orvane-tabs.tar" DESTINATION "${installed_orvane}")
    file(CREATE_LINK "../${installed_orvane}/orvane" "${CMAKE_BINARY_DIR}/orvane" SYMBOLIC)
    install(FILES "${CMAKE_BINARY_DIR}/orvane" DESTINATION bin)
    set(about "${CMAKE_SOURCE_DIR}/setup/package")
    install(FILES "${about}/com.orvane.os.desktop" DESTINATION share/applications)
    install(FILES "${about}/copyright" DESTINATION share/doc/orvane)
    install(FILES "${about}/com.orvane.os.policy" DESTINATION share/polkit-1/actions)
    install(PROGRAMS "${about}/install-tabs" DESTINATION "${installed_orvane}")
    install(PROGRAMS "${CMAKE_SOURCE_DIR}/verify-ledger" DESTINATION bin RENAME orvane-verify-ledger)

    foreach(program orvane orvane-verify-ledger)
        set(manual "${CMAKE_BINARY_DIR}/${program}.1")
        file(COPY "${about}/${program}.1" DESTINATION "${CMAKE_BINARY_DIR}")
        execute_process(COMMAND gzip -9nf "${manual}" COMMAND_ERROR_IS_FATAL ANY)
        install(FILES "${manual}.gz" DESTINATION share/man/man1)
    endforeach()

    set(mark "${CMAKE_SOURCE_DIR}/src/ui/theme/mark.svg")
    set(icons share/icons/hicolor)
    install(FILES "${mark}" DESTINATION ${icons}/scalable/apps RENAME com.orvane.os.svg)
    foreach(side 48 128 256)
        set(picture "${CMAKE_BINARY_DIR}/mark-${side}.png")
        add_custom_command(OUTPUT "${picture}" DEPENDS "${mark}" VERBATIM COMMAND draw-icon "${mark}" "${picture}" ${side})
        list(APPEND pictures "${picture}")
        install(FILES "${picture}" DESTINATION ${icons}/${side}x${side}/apps RENAME com.orvane.os.png)
    endforeach()
    add_custom_target(pictures ALL DEPENDS ${pictures})

    # Debian 13 has another version of XNNPACK, so the package brings this one.
    find_library(xnnpack XNNPACK REQUIRED NO_CACHE)
    file(REAL_PATH "${xnnpack}" xnnpack)
    file(COPY "${xnnpack}" DESTINATION "${CMAKE_BINARY_DIR}/brought")
    install(FILES "${xnnpack}" DESTINATION "${installed_orvane}")

    # Debian's tools find the libraries. The programs that Orvane starts are in setup/packages.txt, beside packages that
    # only a build needs.
    file(STRINGS "${CMAKE_SOURCE_DIR}/setup/packages.txt" needed)
    list(FILTER needed EXCLUDE REGEX "-dev$|^(cmake|g\\+\\+|git|libwayland-bin|ninja-build|pkg-config|wayland-protocols)$")
    # The first version that can bind open files. Debian 12 has it among its security updates.
    list(TRANSFORM needed REPLACE "^bubblewrap$" "bubblewrap (>= 0.10)")
    list(JOIN needed ", " CPACK_DEBIAN_PACKAGE_DEPENDS)
    set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
    set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS_PRIVATE_DIRS "${LLAMA_LIB_DIR}" "${CMAKE_BINARY_DIR}/brought")
    # The ledger's checker uses them to read the key from the keychain.
    set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "python3, libsecret-tools")
    set(CPACK_DEBIAN_PACKAGE_CONTROL_EXTRA "${about}/postinst" "${about}/postrm")
    set(CPACK_DEBIAN_PACKAGE_CONTROL_STRICT_PERMISSION ON)
    set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
    set(CPACK_DEBIAN_PACKAGE_SECTION utils)
    set(CPACK_DEBIAN_COMPRESSION_TYPE xz)
    set(CPACK_GENERATOR DEB)
    set(CPACK_PACKAGE_NAME orvane)
    # The contact address is at the host of the update feed.
    string(REGEX REPLACE "^https://([^/:]+).*" "Orvane <orvane@\\1>" CPACK_PACKAGE_CONTACT "${ORVANE_UPDATE_FEED}")
    set(CPACK_DEBIAN_PACKAGE_DESCRIPTION "Desktop assistant that keeps its model, voice and memory on your computer
You type, speak, or point with your hand at the camera. Orvane answers, and
works other apps, files, the web, mail, calendar and alarms for you. It sends,
pays and deletes nothing before you approve it.")
    string(TIMESTAMP today "%a, %d %b %Y %H:%M:%S +0000" UTC)
    file(WRITE "${CMAKE_BINARY_DIR}/changelog"
        "orvane (${PROJECT_VERSION}) stable; urgency=medium\n\n  * Version ${PROJECT_VERSION}.\n\n -- ${CPACK_PACKAGE_CONTACT}  ${today}\n")
    execute_process(COMMAND gzip -9nf "${CMAKE_BINARY_DIR}/changelog" COMMAND_ERROR_IS_FATAL ANY)
    install(FILES "${CMAKE_BINARY_DIR}/changelog.gz" DESTINATION share/doc/orvane)
    set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
    set(CPACK_STRIP_FILES ON)
    include(CPack)
endfunction()
