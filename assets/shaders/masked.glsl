// A picture on a canvas that is visible only where its mask is opaque.
uniform mat4 ModelViewProjection;
uniform sampler2D _Texture;
uniform sampler2D _AlphaTex;

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
layout(location = 2) in vec4 cornerTint;
out vec2 texturePlace;
out vec4 tint;

void main() {
    gl_Position = ModelViewProjection * vec4(position, 1.0);
    texturePlace = place;
    tint = cornerTint;
}

#else

in vec2 texturePlace;
in vec4 tint;
out vec4 colour;

void main() { colour = texture(_Texture, texturePlace) * tint * texture(_AlphaTex, texturePlace).a; }

#endif
