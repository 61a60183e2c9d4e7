// A star of four points in a colour that runs from one corner to the other.
#version 440

layout(location = 0) in vec2 qt_TexCoord0;
layout(location = 0) out vec4 fragColor;
layout(std140, binding = 0) uniform buf {
    mat4 qt_Matrix;
    float qt_Opacity;
    float size;
    vec4 from;
    vec4 to;
};

void main() {
    // Inside where sqrt(x) + sqrt(y) is below a limit, softened a little so that the points end round.
    vec2 at = abs(qt_TexCoord0 * 2.0 - 1.0) + 0.012;
    vec2 root = pow(at, vec2(0.56));
    float value = 0.965 - root.x - root.y;
    float slope = length(0.56 * root / at) * 2.0 / size;
    vec4 color = mix(from, to, (qt_TexCoord0.x + qt_TexCoord0.y) * 0.5);
    fragColor = color * clamp(value / slope + 0.5, 0.0, 1.0) * qt_Opacity;
}
