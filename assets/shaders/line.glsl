// A ribbon that faces the camera. Its edges are soft over one pixel, and it has no gaps even if it is thinner than a
// pixel.
uniform mat4 Model;
uniform mat4 ViewProjection;
uniform vec2 TargetSize;
uniform float _Width;
uniform float _Widening;
uniform vec4 _StartColour;
uniform vec4 _EndColour;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec3 previous;
layout(location = 2) in vec3 following;
layout(location = 3) in vec2 sideAndPart; // -1 or 1, and 0 at the start to 1 at the end

out float edge;           // metres from the middle
out float pixelsPerMetre; // at a distance of one metre
out vec4 tint;

vec3 Direction(vec3 from, vec3 to, vec3 otherwise) {
    vec3 way = to - from;
    return dot(way, way) > 1e-12 ? normalize(way) : otherwise;
}

void main() {
    vec3 here = (Model * vec4(position, 1.0)).xyz;
    vec3 before = (Model * vec4(previous, 1.0)).xyz;
    vec3 after = (Model * vec4(following, 1.0)).xyz;
    vec3 leaving = Direction(here, after, vec3(0.0));
    vec3 coming = Direction(before, here, leaving);
    if (leaving == vec3(0.0)) leaving = coming;
    vec3 along = Direction(vec3(0.0), coming + leaving, coming);
    vec3 across = Direction(vec3(0.0), cross(along, -here), vec3(0.0));

    float distance = abs((ViewProjection * vec4(here, 1.0)).w);
    pixelsPerMetre = 0.5 * TargetSize.y * length(vec3(ViewProjection[0].y, ViewProjection[1].y, ViewProjection[2].y));
    edge = sideAndPart.x * (0.5 * (_Width + _Widening * distance) + distance / pixelsPerMetre);
    // At a corner the ribbon reaches further out, so that it keeps its width. At sharp corners it is cut off.
    float reach = 1.0 / max(0.5, dot(along, coming));
    gl_Position = ViewProjection * vec4(here + across * edge * reach, 1.0);
    tint = mix(_StartColour, _EndColour, sideAndPart.y);
}

#else

in float edge;
in float pixelsPerMetre;
in vec4 tint;
out vec4 colour;

void main() {
    float scale = pixelsPerMetre * gl_FragCoord.w;
    float halfWidth = 0.5 * (_Width * scale + _Widening * pixelsPerMetre), place = edge * scale;
    float covered = clamp(min(place + 0.5, halfWidth) - max(place - 0.5, -halfWidth), 0.0, 1.0);
    colour = vec4(tint.rgb, 1.0) * (tint.a * covered);
}

#endif
