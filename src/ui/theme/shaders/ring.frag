// An open ring whose colour runs around it.
#version 440

layout(location = 0) in vec2 qt_TexCoord0;
layout(location = 0) out vec4 fragColor;
layout(std140, binding = 0) uniform buf {
    mat4 qt_Matrix;
    float qt_Opacity;
    float turn;     // of a full turn
    float stroke;
    float size;
    vec4 from;
    vec4 to;
};

const float tau = 6.2831853;
const float gap = 0.08;

void main() {
    vec2 at = (qt_TexCoord0 - 0.5) * size;
    float radius = (size - stroke) * 0.5;
    float around = fract(atan(at.y, at.x) / tau - turn);
    // Beyond its ends the ring is the round cap of the nearer one.
    float end = (clamp(around, gap, 1.0 - gap) + turn) * tau;
    bool open = around < gap || around > 1.0 - gap;
    float off = open ? length(at - radius * vec2(cos(end), sin(end))) : abs(length(at) - radius);
    float cover = clamp(stroke * 0.5 - off + 0.5, 0.0, 1.0);
    fragColor = mix(from, to, 1.0 - abs(around * 2.0 - 1.0)) * cover * qt_Opacity;
}
