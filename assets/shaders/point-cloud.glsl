// Points in front of the viewer. Each has its colour from the picture's left half and its distance from the right half.
uniform mat4 ViewProjection, Model;
uniform sampler2D _Texture;
uniform vec4 _Colour;
uniform float _NearClipPlane, _FarClipPlane, _VerticalFOV, _Aspect, _OrthographicProjection, _OrthographicSize;
// The size of a point in metres. With _ApplyDistance, it grows with the point's distance.
uniform float _PointSize, _ApplyDistance;

#ifdef VERTEX

// The point's position in the picture, and which of its four corners this is.
layout(location = 0) in vec3 position;
layout(location = 1) in vec2 corner;
out vec4 tint;

void main() {
    float away = _NearClipPlane * pow(_FarClipPlane / _NearClipPlane,
                                      textureLod(_Texture, vec2(0.5 + position.x * 0.5, position.y), 0.0).r);
    tint = vec4(textureLod(_Texture, vec2(position.x * 0.5, position.y), 0.0).rgb, 1.0) * _Colour;
    float halfHeight = _OrthographicProjection > 0.5 ? _OrthographicSize : away * tan(radians(_VerticalFOV) * 0.5);
    vec3 place = vec3((position.xy * 2.0 - 1.0) * halfHeight * vec2(_Aspect, 1.0), away);
    gl_Position = ViewProjection * (Model * vec4(place, 1.0));
    float size = _PointSize * (_ApplyDistance > 0.5 ? away / 5.0 : 1.0);
    mat4 rows = transpose(ViewProjection);
    gl_Position.xy += corner * size * vec2(length(rows[0].xyz), length(rows[1].xyz));
}

#else

in vec4 tint;
out vec4 colour;

void main() { colour = vec4(tint.rgb * tint.a, tint.a); }

#endif
