# whisper.cpp, which recognises speech, as the target `speech-runtime`. It uses the model runtime's ggml, so that both run
# in one process. setup/speech-runtime builds it once per machine.

set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS setup/speech-runtime setup/speech-runtime.patch)
execute_process(COMMAND "${CMAKE_SOURCE_DIR}/setup/speech-runtime" "${ggml_DIR}"
    OUTPUT_VARIABLE speech_runtime OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)

add_library(speech-runtime INTERFACE)
target_link_libraries(speech-runtime INTERFACE "${speech_runtime}/lib/libwhisper.a" model-runtime)
target_include_directories(speech-runtime SYSTEM INTERFACE "${speech_runtime}/include")
