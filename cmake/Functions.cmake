find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)

# pkg_library(TARGET NAME...): an imported target for pkg-config modules.
function(pkg_library target)
  pkg_check_modules(${target} REQUIRED IMPORTED_TARGET GLOBAL ${ARGN})
endfunction()

# find_files(VARIABLE GLOB|GLOB_RECURSE PATTERN...): below the folder of the caller, whose own name may
# have brackets, which file() would take for a pattern.
function(find_files variable kind)
  set(patterns)
  foreach(pattern ${ARGN})
    cmake_path(ABSOLUTE_PATH pattern BASE_DIRECTORY "${CMAKE_CURRENT_SOURCE_DIR}" NORMALIZE)
    string(REPLACE "[" "[[]" pattern "${pattern}")
    list(APPEND patterns "${pattern}")
  endforeach()
  file(${kind} found LIST_DIRECTORIES false CONFIGURE_DEPENDS ${patterns})
  set(${variable} "${found}" PARENT_SCOPE)
endfunction()

# A folder that is still empty becomes a library all the same.
set(EMPTY_SOURCE ${CMAKE_BINARY_DIR}/empty.cpp)
file(CONFIGURE OUTPUT ${EMPTY_SOURCE} CONTENT "")  # written once, or all would link anew

# framework_library(NAME FOLDER...): one static library of the layer under everything.
function(framework_library name)
  set(sources)
  foreach(folder ${ARGN})
    find_files(found GLOB framework/${folder}/*.cpp framework/${folder}/*.h)
    list(APPEND sources ${found})
  endforeach()
  add_library(${name} STATIC ${sources} ${EMPTY_SOURCE})
  set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
  target_include_directories(${name} PUBLIC ${CMAKE_CURRENT_SOURCE_DIR})
  in_batches(${name})
endfunction()

# product_library(NAME ROOM...): the library of some folders above the framework. Each is an object
# library, because they call one another both ways. `ui` is without `ui/kit`.
function(product_library name)
  add_library(${name} STATIC ${EMPTY_SOURCE})
  set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
  target_include_directories(${name} PUBLIC ${CMAKE_CURRENT_SOURCE_DIR})
  foreach(room ${ARGN})
    find_files(sources GLOB_RECURSE ${room}/*.cpp ${room}/*.h)
    if(room STREQUAL "ui")
      list(FILTER sources EXCLUDE REGEX "/ui/kit/")
    endif()
    if(sources)
      string(REPLACE "/" "_" target "room_${room}")
      add_library(${target} OBJECT ${sources})
      set_target_properties(${target} PROPERTIES LINKER_LANGUAGE CXX)
      target_include_directories(${target} PUBLIC ${CMAKE_CURRENT_SOURCE_DIR})
      target_sources(${name} PRIVATE $<TARGET_OBJECTS:${target}>)
      if(room STREQUAL "dsp")
        set_target_properties(${target} PROPERTIES UNITY_BUILD OFF)  # its speed was tuned like that
      endif()
      in_batches(${target})
    endif()
  endforeach()
endfunction()

# add_resources(TARGET FILE...): links the bytes of files into a target, under their names;
# FindResource (framework/os/Resources.h) finds them. Once per program.
function(add_resources target)
  set(data "")
  set(table "")
  set(index 0)
  foreach(file ${ARGN})
    get_filename_component(name ${file} NAME)
    string(APPEND data "name${index}: .asciz \"${name}\"\n"
                       ".balign 16\nfirst${index}: .incbin \"${file}\"\nlast${index}: .byte 0\n")
    string(APPEND table ".quad name${index}, first${index}, last${index}\n")
    math(EXPR index "${index} + 1")
  endforeach()
  set(source ${CMAKE_CURRENT_BINARY_DIR}/${target}_resources.S)
  file(CONFIGURE OUTPUT ${source} CONTENT ".section .rodata\n@data@
.section .data.rel.ro, \"aw\"
.balign 8
.globl zarvineLinkedResources
.hidden zarvineLinkedResources
zarvineLinkedResources:
@table@.quad 0, 0, 0
.section .note.GNU-stack, \"\", %progbits
" @ONLY)
  set_source_files_properties(${source} PROPERTIES OBJECT_DEPENDS "${ARGN}")
  target_sources(${target} PRIVATE ${source})
endfunction()

# in_batches(TARGET): with CMAKE_UNITY_BUILD many files are compiled at once, in a third of the time.
# Two that have names in common, which a batch can't keep apart, go into different ones. The files of a
# batch that failed all the same are compiled alone: ZARVINE_APART lists such as `TARGET:BATCH`.
set(batch_size 120000)  # bytes of text: all processors shall have work
function(in_batches target)
  if(NOT CMAKE_UNITY_BUILD)
    return()
  endif()
  set_target_properties(${target} PROPERTIES UNITY_BUILD_MODE GROUP)
  get_target_property(sources ${target} SOURCES)
  list(FILTER sources INCLUDE REGEX "\\.cpp$")
  foreach(source ${sources})
    file(READ ${source} text)
    if(text MATCHES "\nusing namespace ")
      continue()  # it would open that to those after it, too: it stays alone
    endif()
    string(LENGTH "${text}" length)
    names_in("${text}" names)
    set(batch 0)
    set(fits OFF)
    while(NOT fits)
      math(EXPR batch "${batch} + 1")
      math(EXPR size "0${size_${batch}} + ${length}")
      set(fits ON)
      if(DEFINED size_${batch} AND size GREATER batch_size)
        set(fits OFF)
      endif()
      foreach(name ${names})
        if(DEFINED taken_${batch}_${name})
          set(fits OFF)
          break()
        endif()
      endforeach()
    endwhile()
    set(size_${batch} ${size})
    foreach(name ${names})
      set(taken_${batch}_${name} ON)
    endforeach()
    if(NOT ${target}:${batch} IN_LIST ZARVINE_APART)
      set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${batch})
    endif()
  endforeach()
endfunction()

# names_in(TEXT VARIABLE): what a source file defines at the start of a line: types, functions and
# variables by their first name, constants by all.
function(names_in text variable)
  string(REGEX REPLACE "\n(namespace|using [^=\n]*;)[^\n]*" "" text "${text}")
  string(REGEX MATCHALL "\n((struct|enum class|class|enum) [A-Za-z0-9]+ |using [A-Za-z0-9]+ =)"
         types "${text}")
  string(REGEX MATCHALL "\n[A-Za-z][A-Za-z0-9_:<>,*& ]* [*&]?[A-Za-z0-9]+(\\(|{| =)" others "${text}")
  string(REGEX MATCHALL "\n(const|enum|  k)[^\n]*" constants "${text}")
  string(REGEX MATCHALL "k[A-Z][A-Za-z0-9]*( =|{|\\[|,| })" constants "${constants}")
  string(REGEX REPLACE "[^;]*[ *&]([A-Za-z0-9]+)[ ({=]*" "\\1" names "${types};${others}")
  string(REGEX REPLACE "( =|{|\\[|,| })" "" constants "${constants}")
  set(names ${names} ${constants})
  list(REMOVE_DUPLICATES names)
  set(${variable} "${names}" PARENT_SCOPE)
endfunction()
