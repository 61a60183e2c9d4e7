# HAND_MODELS: the folder with the models that find a hand in a picture. setup/hand-models fetches them once per machine.

set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS setup/hand-models)
execute_process(COMMAND "${CMAKE_SOURCE_DIR}/setup/hand-models"
    OUTPUT_VARIABLE HAND_MODELS OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
file(GLOB hand_models "${HAND_MODELS}/*.tflite")
orvane_brings(HAND_MODELS ${hand_models})
