# CPack reads this each time it makes a package.
get_filename_component(build ${CPACK_OUTPUT_CONFIG_FILE} DIRECTORY)

# Each package counts as newer than those before it, or "apt install" would leave an older one in place.
string(TIMESTAMP CPACK_DEBIAN_PACKAGE_RELEASE "%Y%m%d%H%M%S" UTC)
file(GLOB earlier ${build}/lumora_*.deb)
if(earlier)
  file(REMOVE ${earlier})
endif()

# CPack can find the libraries' packages too, but takes minutes: it looks for programs among all pictures of the tours.
file(GLOB programs ${build}/src/lumora ${build}/src/lumora-*)
list(FILTER programs EXCLUDE REGEX "\\.dir$")
file(WRITE ${build}/package/debian/control "")
execute_process(COMMAND dpkg-shlibdeps -O ${programs} WORKING_DIRECTORY ${build}/package
                OUTPUT_VARIABLE libraries OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
string(REPLACE "shlibs:Depends=" ", " libraries "${libraries}")
string(APPEND CPACK_DEBIAN_PACKAGE_DEPENDS "${libraries}")

# Who builds a package stands for it, as everywhere on Debian.
function(find_out variable given)
  set(answer "$ENV{${given}}")
  if(NOT answer)
    execute_process(COMMAND sh -c "${ARGN}" WORKING_DIRECTORY ${CMAKE_CURRENT_LIST_DIR} OUTPUT_VARIABLE answer
                    OUTPUT_STRIP_TRAILING_WHITESPACE)
  endif()
  set(${variable} "${answer}" PARENT_SCOPE)
endfunction()
find_out(name DEBFULLNAME "git config user.name || id -un")
find_out(address DEBEMAIL "git config user.email || echo $(id -un)@$(hostname -f)")
set(CPACK_DEBIAN_PACKAGE_MAINTAINER "${name} <${address}>")

# The texts that every package has. They say what the sources and the program say.
set(texts ${build}/package/texts)
file(REMOVE_RECURSE ${texts})
set(CPACK_INSTALLED_DIRECTORIES "${texts};/usr")

file(READ ${CMAKE_CURRENT_LIST_DIR}/../docs/libraries.md libraries)
string(REGEX REPLACE "^# [^\n]*\n+" "" libraries "${libraries}")
string(REGEX REPLACE "\\[([^]]*)\\]\\([^)]*\\)" "\\1" libraries "${libraries}")
string(REGEX REPLACE "\\*\\*|`" "" libraries "${libraries}")
file(WRITE ${texts}/share/doc/lumora/copyright "Lumora is copyright of its developers.\n\n${libraries}")

set(version ${CPACK_PACKAGE_VERSION}-${CPACK_DEBIAN_PACKAGE_RELEASE})
execute_process(COMMAND date -R OUTPUT_VARIABLE now OUTPUT_STRIP_TRAILING_WHITESPACE)
file(WRITE ${texts}/share/doc/lumora/changelog.Debian
     "lumora (${version}) unstable; urgency=medium\n\n  * Built from the sources.\n\n"
     " -- ${CPACK_DEBIAN_PACKAGE_MAINTAINER}  ${now}\n")

execute_process(COMMAND ${build}/src/lumora --help OUTPUT_VARIABLE help COMMAND_ERROR_IS_FATAL ANY)
string(REPLACE "-" "\\-" help "${help}")
string(REGEX REPLACE "\n([.'])" "\n\\\\&\\1" help "${help}")
file(WRITE ${texts}/share/man/man1/lumora.1
     ".TH LUMORA 1 \"\" \"Lumora ${CPACK_PACKAGE_VERSION}\"\n.SH NAME\nlumora \\- virtual tour player\n"
     ".SH DESCRIPTION\n.nf\n${help}.fi\n")
execute_process(COMMAND gzip -n9 ${texts}/share/doc/lumora/changelog.Debian ${texts}/share/man/man1/lumora.1
                COMMAND_ERROR_IS_FATAL ANY)
