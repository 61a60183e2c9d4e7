// The body of the island: it grows out of the screen's edge with a shoulder on each side, or floats as a card.
// Its corners are parabolas, which leave the straight edges without a kink. A thin line of light runs inside.
#version 440

layout(location = 0) in vec2 qt_TexCoord0;
layout(location = 0) out vec4 fragColor;
layout(std140, binding = 0) uniform buf {
    mat4 qt_Matrix;
    float qt_Opacity;
    float shoulder;    // also the margin left and right of the body
    float corner;
    float rim;         // the width of the line
    float rimFrom;     // its strength at the top; 1 at the bottom
    float pixel;       // in points
    vec2 area;
    vec4 upper;
    vec4 lower;
    vec4 line;
};

// How far a point lies inside the parabola that cuts the corner of the unit square at (1, 1); near enough to a
// distance where it matters, at the edge.
float insideCorner(vec2 from, float size) {
    // At the edges themselves the measure would shrink to nothing, and draw them as lines beside the corner.
    vec2 rest = sqrt(max(1.0 - from / size, vec2(0.25 / size)));
    float value = rest.x + rest.y - 1.0;
    vec2 slope = 0.5 / (rest * size);
    return value / length(slope);
}

void main() {
    vec2 size = vec2(area.x - 2.0 * shoulder, area.y);
    vec2 at = vec2(qt_TexCoord0.x * area.x - shoulder, qt_TexCoord0.y * area.y);
    vec2 fromRight = vec2(abs(at.x - size.x * 0.5) - size.x * 0.5, at.y);    // 0 at either side, negative inside

    float inside = min(-fromRight.x, size.y - at.y);
    vec2 bottomCorner = vec2(fromRight.x + corner, at.y - size.y + corner);
    if (min(bottomCorner.x, bottomCorner.y) > 0.0) inside = min(inside, insideCorner(bottomCorner, corner));
    if (shoulder > 0.0) {
        vec2 flare = vec2(max(fromRight.x, 0.0), at.y);
        if (fromRight.x > -1.0 && at.y < shoulder) {
            vec2 root = sqrt(max(flare / shoulder, vec2(0.00001)));
            inside = max(inside, (1.0 - root.x - root.y) / length(0.5 / (root * shoulder)));
        }
    } else {
        inside = min(inside, at.y);
        vec2 topCorner = vec2(fromRight.x + corner, corner - at.y);
        if (min(topCorner.x, topCorner.y) > 0.0) inside = min(inside, insideCorner(topCorner, corner));
    }

    float down = clamp(at.y / size.y, 0.0, 1.0);
    vec4 body = mix(upper, lower, clamp(down * 2.0 - 1.0, 0.0, 1.0));
    float light = (1.0 - smoothstep(rim - 0.5 * pixel, rim + 0.5 * pixel, inside)) * mix(rimFrom, 1.0, down);
    body = mix(body, vec4(line.rgb + body.rgb * (1.0 - line.a), max(body.a, line.a)), light);
    fragColor = body * clamp(inside / pixel + 0.5, 0.0, 1.0) * qt_Opacity;
}
