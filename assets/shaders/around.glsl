// Joins six square views, to the front, right, back, left, up and down, into one panorama.
uniform mat4 ModelViewProjection;
uniform sampler2D _Face0, _Face1, _Face2, _Face3, _Face4, _Face5;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
out vec2 angles;

void main() {
    gl_Position = ModelViewProjection * vec4(position, 1.0);
    angles = (place - 0.5) * vec2(6.2831853, 3.1415927);
}

#else

in vec2 angles;
out vec4 colour;

void main() {
    vec3 ray = vec3(sin(angles.x) * cos(angles.y), sin(angles.y), cos(angles.x) * cos(angles.y)), size = abs(ray);
    vec2 side;
    if (size.y >= max(size.x, size.z)) {
        side = ray.y > 0.0 ? vec2(ray.x, -ray.z) / size.y : vec2(ray.x, ray.z) / size.y;
        colour = ray.y > 0.0 ? texture(_Face4, side * 0.5 + 0.5) : texture(_Face5, side * 0.5 + 0.5);
    } else if (size.z >= size.x) {
        side = vec2(ray.z > 0.0 ? ray.x : -ray.x, ray.y) / size.z;
        colour = ray.z > 0.0 ? texture(_Face0, side * 0.5 + 0.5) : texture(_Face2, side * 0.5 + 0.5);
    } else {
        side = vec2(ray.x > 0.0 ? -ray.z : ray.z, ray.y) / size.x;
        colour = ray.x > 0.0 ? texture(_Face1, side * 0.5 + 0.5) : texture(_Face3, side * 0.5 + 0.5);
    }
}

#endif
