// A rounded rectangle that shows a blurred picture of what is behind it. The renderer prepares that picture for
// materials with `_BlurBehind`.
uniform mat4 ModelViewProjection;
uniform sampler2D _Behind;
uniform vec4 _Colour;
// The middle and half the size of the rectangle; the radii of its corners, clockwise from the lower left.
uniform vec4 _Box;
uniform vec4 _Radii;

#ifdef VERTEX

layout(location = 0) in vec2 position;
out vec2 point;
out vec4 inView;

void main() {
    gl_Position = inView = ModelViewProjection * vec4(position, 0.0, 1.0);
    point = position - _Box.xy;
}

#else

in vec2 point;
in vec4 inView;
out vec4 colour;

void main() {
    vec2 side = point.x < 0.0 ? _Radii.xy : _Radii.wz;
    float radius = min(point.y < 0.0 ? side.x : side.y, min(_Box.z, _Box.w));
    vec2 beyond = abs(point) - _Box.zw + radius;
    float distance = length(max(beyond, 0.0)) + min(max(beyond.x, beyond.y), 0.0) - radius;
    float covered = clamp(0.5 - distance / length(dFdx(point)), 0.0, 1.0);
    colour = vec4(texture(_Behind, 0.5 + 0.5 * inView.xy / inView.w).rgb, 1.0) * _Colour.a * covered;
}

#endif
