// One colour, lit from above and from the viewer. The rim is darker, so that the shape is visible in front of a bright
// sky too.
uniform mat4 Model;
uniform mat4 ViewProjection;
uniform vec4 _Colour;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec3 normal;
out vec3 fromEye;
out vec3 facing;

void main() {
    fromEye = (Model * vec4(position, 1.0)).xyz;
    facing = mat3(Model) * normal;
    gl_Position = ViewProjection * vec4(fromEye, 1.0);
}

#else

in vec3 fromEye;
in vec3 facing;
out vec4 colour;

void main() {
    vec3 normal = normalize(facing), toEye = -normalize(fromEye);
    float light = 0.5 + 0.15 * normal.y + 0.4 * sqrt(max(dot(normal, toEye), 0.0));
    float shine = pow(max(dot(normal, normalize(toEye + vec3(0.0, 0.9, 0.0))), 0.0), 24.0);
    colour = vec4(_Colour.rgb * light + 0.07 * shine, 1.0) * _Colour.a;
}

#endif
