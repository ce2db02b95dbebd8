# What others ask to be told with their work: the fonts, and the sources that are compiled into our programs. One
# file for the plug-in's bundle and the installed program.

include_guard(GLOBAL)

set(VELMORA_NOTICES ${VELMORA_BINARY_DIR}/notices.txt)

# The notice at the head of the interface's declarations, without its comment signs.
file(READ ${VST3_INTERFACE}/travesty/base.h interface)
string(REGEX MATCH "^/[*].*THIS SOFTWARE[.]" interface "${interface}")
string(REGEX REPLACE "(^|\n)[ /]*[*] ?" "\\1" interface "${interface}")

set(line "\n\n--------------------------------------------------------------------------------\n\n")
set(notices "Velmora and VelmoraFX contain the following works of others.${line}")
string(APPEND notices "The interface between plug-ins and hosts\n\n${interface}")
foreach(notice ${VELMORA_SOURCE_DIR}/resources/fonts/LICENSE.txt /usr/share/common-licenses/Apache-2.0
    /usr/share/doc/nlohmann-json3-dev/copyright /usr/share/doc/libcpp-httplib-dev/copyright)
  if(EXISTS ${notice})
    file(READ ${notice} text)
    string(APPEND notices "${line}${text}")
  else()
    message(WARNING "${notice} is missing: don't hand on what is built here without that licence.")
  endif()
endforeach()
file(WRITE ${VELMORA_NOTICES} "${notices}")
