// The rim of light around the lower part of the island. Its colours run around it and turn.
#version 440

layout(location = 0) in vec2 qt_TexCoord0;
layout(location = 0) out vec4 fragColor;
layout(std140, binding = 0) uniform buf {
    mat4 qt_Matrix;
    float qt_Opacity;
    float turn;        // of a full turn
    float margin;      // around the island
    float corner;
    float from;        // where it fades in, of the height with its margin
    float to;
    float count;       // of the colours
    float pixel;       // in points
    vec2 area;
    vec4 first;
    vec4 second;
    vec4 third;
    vec4 fourth;
};

vec4 colorAt(float around) {
    float place = around * (count - 1.0);
    vec4 color = mix(first, second, clamp(place, 0.0, 1.0));
    color = mix(color, third, clamp(place - 1.0, 0.0, 1.0));
    return mix(color, fourth, clamp(place - 2.0, 0.0, 1.0));
}

void main() {
    vec2 size = area - 2.0 * margin;
    vec2 at = qt_TexCoord0 * area - area * 0.5;
    vec2 beyond = abs(at) - size * 0.5 + corner;
    float off = abs(length(max(beyond, 0.0)) + min(max(beyond.x, beyond.y), 0.0) - corner);

    float line = 0.75 * clamp((0.4 - off) / pixel + 0.5, 0.0, 1.0);
    float halo = 0.7 * 0.28 * exp(-off * off / 40.0);
    float around = fract(atan(at.y, at.x) / 6.2831853 - turn);
    fragColor = colorAt(around) * min(line + halo, 1.0) * smoothstep(from, to, qt_TexCoord0.y) * qt_Opacity;
}
