// Blurs what comes and goes, a little.
#version 440

layout(location = 0) in vec2 qt_TexCoord0;
layout(location = 0) out vec4 fragColor;
layout(std140, binding = 0) uniform buf {
    mat4 qt_Matrix;
    float qt_Opacity;
    float blur;
    vec2 area;
};
layout(binding = 1) uniform sampler2D source;

void main() {
    vec2 reach = vec2(blur) / area;
    vec4 sum = texture(source, qt_TexCoord0) * 2.0;
    for (int i = 0; i < 12; ++i) {
        // Points of a sunflower: even in every direction.
        float turn = float(i) * 2.3999632;
        sum += texture(source, qt_TexCoord0 + reach * sqrt((float(i) + 0.5) / 12.0) * vec2(cos(turn), sin(turn)));
    }
    fragColor = sum / 14.0 * qt_Opacity;
}
