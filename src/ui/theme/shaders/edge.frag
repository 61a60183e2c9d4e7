// The rim of a panel that waits: two lights of its colours that run around inside it.
#version 440

layout(location = 0) in vec2 qt_TexCoord0;
layout(location = 0) out vec4 fragColor;
layout(std140, binding = 0) uniform buf {
    mat4 qt_Matrix;
    float qt_Opacity;
    float turn;        // of a full turn
    float corner;
    float pixel;       // in points
    vec2 area;
    vec4 outer;
    vec4 inner;
};

// Eight places around: outer, inner, outer, dark, dark, outer, inner, outer.
float near(float place, float stop) { return clamp(1.0 - abs(place - stop), 0.0, 1.0); }

void main() {
    vec2 at = qt_TexCoord0 * area - area * 0.5;
    vec2 beyond = abs(at) - area * 0.5 + corner;
    // From the edge inwards.
    float deep = corner - length(max(beyond, 0.0)) - min(max(beyond.x, beyond.y), 0.0);

    float place = fract(atan(at.y, at.x) / 6.2831853 - turn) * 7.0;
    vec4 color = outer * (near(place, 0.0) + near(place, 2.0) + near(place, 5.0) + near(place, 7.0))
        + inner * (near(place, 1.0) + near(place, 6.0));
    float line = 0.85 * clamp((1.2 - deep) / pixel + 0.5, 0.0, 1.0);
    float halo = 0.4 * exp(-deep * deep / 60.0);
    float within = clamp(deep / pixel + 0.5, 0.0, 1.0);
    fragColor = color * min(line + halo, 1.0) * within * qt_Opacity;
}
