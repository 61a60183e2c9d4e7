// A thin line whose colours run to the left, faded at both ends, with a little light around it.
#version 440

layout(location = 0) in vec2 qt_TexCoord0;
layout(location = 0) out vec4 fragColor;
layout(std140, binding = 0) uniform buf {
    mat4 qt_Matrix;
    float qt_Opacity;
    float turn;
    float count;
    vec2 area;
    vec4 first;
    vec4 second;
    vec4 third;
    vec4 fourth;
};

void main() {
    float place = fract(qt_TexCoord0.x + turn) * (count - 1.0);
    vec4 color = mix(first, second, clamp(place, 0.0, 1.0));
    color = mix(color, third, clamp(place - 1.0, 0.0, 1.0));
    color = mix(color, fourth, clamp(place - 2.0, 0.0, 1.0));
    float off = abs(qt_TexCoord0.y - 0.5) * area.y;
    float light = clamp(1.25 - off, 0.0, 1.0) + 0.35 * exp(-off * off / 5.0);
    float ends = smoothstep(0.0, 0.33, qt_TexCoord0.x) * smoothstep(1.0, 0.67, qt_TexCoord0.x);
    fragColor = color * min(light, 1.0) * ends * qt_Opacity;
}
