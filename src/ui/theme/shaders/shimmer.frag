// Dims what it is laid over, but for a band of light that runs from left to right.
#version 440

layout(location = 0) in vec2 qt_TexCoord0;
layout(location = 0) out vec4 fragColor;
layout(std140, binding = 0) uniform buf {
    mat4 qt_Matrix;
    float qt_Opacity;
    float phase;
    float rest;
};
layout(binding = 1) uniform sampler2D source;

void main() {
    float light = 1.0 - min(abs(qt_TexCoord0.x - phase) / 0.25, 1.0);
    fragColor = texture(source, qt_TexCoord0) * mix(rest, 1.0, light) * qt_Opacity;
}
