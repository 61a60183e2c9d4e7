// A soft shadow of a rounded rectangle.
#version 440

layout(location = 0) in vec2 qt_TexCoord0;
layout(location = 0) out vec4 fragColor;
layout(std140, binding = 0) uniform buf {
    mat4 qt_Matrix;
    float qt_Opacity;
    float radius;
    float blur;
    vec2 area;
    vec4 color;
};

void main() {
    vec2 half_ = area * 0.5 - blur;
    vec2 beyond = abs(qt_TexCoord0 * area - area * 0.5) - half_ + radius;
    float outside = length(max(beyond, 0.0)) + min(max(beyond.x, beyond.y), 0.0) - radius;
    float strength = 1.0 - smoothstep(-0.75 * blur, 0.75 * blur, outside);
    fragColor = color * strength * qt_Opacity;
}
