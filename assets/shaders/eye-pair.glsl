// A picture on a canvas that contains one part for each eye.
uniform mat4 ModelViewProjection;
uniform sampler2D _Texture;
uniform float _RightEye;
uniform vec4 _Apart; // the offset from the left eye's part to the right one's

#ifdef VERTEX

layout(location = 0) in vec3 position;
layout(location = 1) in vec2 place;
layout(location = 2) in vec4 cornerTint;
out vec2 texturePlace;
out vec4 tint;

void main() {
    gl_Position = ModelViewProjection * vec4(position, 1.0);
    texturePlace = place + _RightEye * _Apart.xy;
    tint = cornerTint;
}

#else

in vec2 texturePlace;
in vec4 tint;
out vec4 colour;

void main() { colour = texture(_Texture, texturePlace) * tint; }

#endif
