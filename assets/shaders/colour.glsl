// One colour.
uniform mat4 ModelViewProjection;
uniform vec4 _Colour;

#ifdef VERTEX

layout(location = 0) in vec3 position;

void main() { gl_Position = ModelViewProjection * vec4(position, 1.0); }

#else

out vec4 colour;

void main() { colour = vec4(_Colour.rgb * _Colour.a, _Colour.a); }

#endif
