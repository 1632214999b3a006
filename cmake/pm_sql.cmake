# pm_sql(<target> [<file>...]) compiles statement files into the target; the default is those in sql/ of the calling
# folder. They become string literals, which are registered when the target is loaded. pm_library() calls this for every
# folder with such files. The global property PM_SQL_FILES lists the files of all libraries.
#
# When run as a script (cmake -DOUT=… -DFILES=… -P), this file writes the source file with these literals.
if(CMAKE_SCRIPT_MODE_FILE)
    set(source "#include \"dbgate/statements.h\"\n\nnamespace {\n\nconst dao::StatementFile files[] = {\n")
    foreach(file ${FILES})
        get_filename_component(class ${file} NAME)
        string(REGEX REPLACE "\\..*" "" class ${class}) # <class>.sql or <class>.<topic>.sql
        file(READ ${file} text)
        string(APPEND source "    {\"${class}\", R\"~~~(${text})~~~\"},\n")
    endforeach()
    file(WRITE ${OUT} "${source}};\n\n} // namespace\n")
    return()
endif()

set(PM_SQL_SCRIPT ${CMAKE_CURRENT_LIST_FILE})

function(pm_sql target)
    set(files ${ARGN})
    if(NOT files)
        file(GLOB files CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/sql/*.sql)
        set_property(GLOBAL APPEND PROPERTY PM_SQL_FILES ${files})
    endif()
    set(out ${CMAKE_CURRENT_BINARY_DIR}/${target}_sql.cpp)
    add_custom_command(OUTPUT ${out} DEPENDS ${files} ${PM_SQL_SCRIPT} VERBATIM
        COMMAND ${CMAKE_COMMAND} -DOUT=${out} "-DFILES=${files}" -P ${PM_SQL_SCRIPT})
    target_sources(${target} PRIVATE ${out})
    target_link_libraries(${target} PRIVATE dbgate)
endfunction()
