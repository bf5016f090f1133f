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
