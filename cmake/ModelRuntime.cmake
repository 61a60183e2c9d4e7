# llama.cpp, which runs the language models, as the target `model-runtime`. Uses a complete copy on the system or in
# CMAKE_PREFIX_PATH. Otherwise setup/model-runtime builds one, once per machine.

# CMake may run again with another HOME. Reuse the runtime in the first cache instead of building it again.
if(llama_DIR MATCHES "^(.+)/orvane/llama\\.cpp-")
    set(ENV{XDG_CACHE_HOME} "${CMAKE_MATCH_1}")
endif()

file(GLOB recipe setup/model-runtime*)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${recipe})
find_path(system_model_runtime llama-common/jinja/runtime.h NO_CACHE)
if(NOT system_model_runtime)
    execute_process(COMMAND "${CMAKE_SOURCE_DIR}/setup/model-runtime"
        OUTPUT_VARIABLE built_model_runtime OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
    # Replace an earlier version in CMake's cache.
    set(llama_DIR "${built_model_runtime}/lib/cmake/llama" CACHE PATH "" FORCE)
    set(ggml_DIR "${built_model_runtime}/lib/cmake/ggml" CACHE PATH "" FORCE)
    unset(llama_LIBRARY CACHE)
endif()
find_package(llama 0.4 CONFIG REQUIRED)
find_library(llama_common_library llama-common HINTS "${LLAMA_LIB_DIR}" REQUIRED NO_CACHE)
find_library(mtmd_library mtmd HINTS "${LLAMA_LIB_DIR}" REQUIRED NO_CACHE)

set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS setup/graphics-module)
execute_process(COMMAND "${CMAKE_SOURCE_DIR}/setup/graphics-module" "${LLAMA_LIB_DIR}"
    OUTPUT_VARIABLE graphics_module OUTPUT_STRIP_TRAILING_WHITESPACE)
file(GLOB kernels "${LLAMA_BIN_DIR}/*.so")
set(backends "${LLAMA_BIN_DIR}")
orvane_brings(backends ${kernels})
if(graphics_module AND ORVANE_PACKAGE)
    # The graphics module loads the runtime under this name.
    file(CREATE_LINK ../libggml-base.so.0 "${CMAKE_BINARY_DIR}/libggml-base.so" SYMBOLIC)
    # Remove the symbols that only its developers need.
    file(COPY "${graphics_module}" DESTINATION "${CMAKE_BINARY_DIR}/brought")
    set(graphics_module "${CMAKE_BINARY_DIR}/brought/libggml-vulkan.so")
    execute_process(COMMAND "${CMAKE_STRIP}" --strip-unneeded "${graphics_module}" COMMAND_ERROR_IS_FATAL ANY)
    orvane_brings(graphics "${graphics_module}" "${CMAKE_BINARY_DIR}/libggml-base.so")
    set(graphics_module "${graphics}/libggml-vulkan.so")
endif()

add_library(model-runtime INTERFACE)
target_link_libraries(model-runtime INTERFACE llama "${llama_common_library}" "${mtmd_library}")
target_include_directories(model-runtime SYSTEM INTERFACE "${LLAMA_INCLUDE_DIR}" "${LLAMA_INCLUDE_DIR}/llama-common")
# The runtime's version, the folder with the kernels for each processor, the module for graphics processors (may be empty),
# and vocabularies for tests.
target_compile_definitions(model-runtime INTERFACE
    MODEL_RUNTIME_BUILD="${LLAMA_VERSION}-${LLAMA_BUILD_COMMIT}"
    MODEL_RUNTIME_BACKENDS="${backends}"
    MODEL_RUNTIME_GRAPHICS="${graphics_module}"
    MODEL_RUNTIME_VOCABULARIES="${LLAMA_INCLUDE_DIR}/../share/vocabularies")
