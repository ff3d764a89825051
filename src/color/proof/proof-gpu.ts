import { COMBINATIONS } from '../../engines/color/icc/overprints';
import { PROCESS_INKS } from '../../engines/color/icc/press-models';
import { BLACK_LEVELS, INK_POINTS, type InkColors } from './ink-colors';
import type { LutTexture } from './lut-texture';
import { completeLook, MOST_SPOTS, type ProofLook } from './plate-look';

/** WebGL state for drawing proofs and separations. */
interface ProofGpu {
  canvas: HTMLCanvasElement;
  gl: WebGL2RenderingContext;
  uniform(name: string): WebGLUniformLocation | null;
  /** The lookup table that is currently uploaded. */
  lut: LutTexture | null;
  /** The ink colors that are currently uploaded. */
  profile: InkColors | null;
}

/** Null without a GPU. Undefined before the first use and after the context was lost. */
let state: ProofGpu | null | undefined;

/** Allows software rendering of WebGL for tests and benchmarks. It is slower than the CPU code. */
export function acceptImitatedGpu(accept: boolean): void {
  if (accept !== acceptsImitated) state = undefined;
  acceptsImitated = accept;
}

let acceptsImitated = false;

function isImitated(gl: WebGL2RenderingContext): boolean {
  const info = gl.getExtension('WEBGL_debug_renderer_info');
  const name = gl.getParameter(info ? info.UNMASKED_RENDERER_WEBGL : gl.RENDERER);
  return /swiftshader|llvmpipe|softpipe|software|basic render/i.test(String(name));
}

/** Whether a GPU is available for proofs. */
export function separationsGlAvailable(): boolean {
  return !!separationsGl();
}

function separationsGl(): ProofGpu | null {
  if (state?.gl.isContextLost()) state = undefined;
  if (state === undefined) {
    try {
      state = makeGpu();
    } catch (error) {
      console.warn(error);
      state = null;
    }
  }
  return state;
}

/**
 * Renders a proof on the GPU. Returns the same canvas each time, so it must be drawn before the next call.
 * Returns null without a GPU.
 */
export function renderProofOrSeparations(
  source: HTMLCanvasElement,
  look: ProofLook<HTMLCanvasElement>,
): HTMLCanvasElement | null {
  const gpu = separationsGl();
  if (!gpu) return null;
  const { canvas, gl, uniform } = gpu;
  const { mode, lut, show, overprints, profile, gain, blackRel, single, plates, spots } = completeLook(look);
  const { width, height } = source;
  if (canvas.width !== width || canvas.height !== height) {
    canvas.width = width;
    canvas.height = height;
  }
  gl.viewport(0, 0, width, height);
  if (!plates) upload(gl, 0, source);
  if (gpu.lut !== lut) {
    gl.activeTexture(gl.TEXTURE1);
    gl.texImage3D(gl.TEXTURE_3D, 0, gl.RGBA8, lut.n, lut.n, lut.n, 0, gl.RGBA, gl.UNSIGNED_BYTE, lut.data);
    gpu.lut = lut;
  }
  if (profile && gpu.profile !== profile) {
    gl.activeTexture(gl.TEXTURE0 + INK_COLORS);
    const depth = INK_POINTS * BLACK_LEVELS;
    gl.texImage3D(
      gl.TEXTURE_3D,
      0,
      gl.RGBA8,
      INK_POINTS,
      INK_POINTS,
      depth,
      0,
      gl.RGBA,
      gl.UNSIGNED_BYTE,
      profile.data,
    );
    gpu.profile = profile;
  }
  gl.uniform1i(uniform('isByProfile'), profile ? 1 : 0);
  for (const [i, { coverage }] of spots.entries()) upload(gl, FIRST_SPOT + i, coverage);
  for (const [i, plate] of (plates ?? []).entries()) if (plate) upload(gl, FIRST_PLATE + i, plate);
  gl.uniform1i(uniform('hasPlates'), plates ? 1 : 0);
  gl.uniform1i(uniform('isProof'), mode === 'proof' ? 1 : 0);
  gl.uniform1f(uniform('points'), lut.n);
  gl.uniform4fv(
    uniform('shown'),
    show.map((isShown, i) => Number(isShown && (!plates || !!plates[i]))),
  );
  gl.uniform3fv(uniform('overprints'), Float32Array.from(overprints));
  gl.uniform1f(uniform('gain'), gain);
  gl.uniform3fv(uniform('blackRel'), [...blackRel]);
  gl.uniform1i(uniform('single'), single);
  gl.uniform1i(uniform('spotCount'), spots.length);
  if (spots.length) {
    gl.uniform3fv(
      uniform('spotAbsorb'),
      spots.flatMap(spot => spot.absorb),
    );
    gl.uniform1fv(
      uniform('spotShown'),
      spots.map(spot => Number(spot.show)),
    );
  }
  gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
  return canvas;
}

/**
 * Texture units: 0 is the image and 1 the lookup table, followed by spot plates, process plates and ink
 * colors.
 */
const FIRST_SPOT = 2;
const FIRST_PLATE = FIRST_SPOT + MOST_SPOTS;
const INK_COLORS = FIRST_PLATE + PROCESS_INKS.length;

function upload(gl: WebGL2RenderingContext, unit: number, picture: HTMLCanvasElement): void {
  gl.activeTexture(gl.TEXTURE0 + unit);
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, picture);
}

function makeGpu(): ProofGpu | null {
  const canvas = document.createElement('canvas');
  const gl = canvas.getContext('webgl2', {
    antialias: false,
    depth: false,
    stencil: false,
  });
  if (!gl || (isImitated(gl) && !acceptsImitated)) return null;
  const program = gl.createProgram();
  for (const [type, text] of [
    [gl.VERTEX_SHADER, VERTEX],
    [gl.FRAGMENT_SHADER, FRAGMENT],
  ] as const) {
    const shader = gl.createShader(type)!;
    gl.shaderSource(shader, text);
    gl.compileShader(shader);
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS))
      throw new Error(gl.getShaderInfoLog(shader) || 'shader');
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS))
    throw new Error(gl.getProgramInfoLog(program) || 'link');
  gl.useProgram(program);

  const locations = new Map<string, WebGLUniformLocation | null>();
  const uniform = (name: string) => {
    if (!locations.has(name)) locations.set(name, gl.getUniformLocation(program, name));
    return locations.get(name)!;
  };
  prepareTexture(gl, 0, gl.TEXTURE_2D, gl.LINEAR);
  prepareTexture(gl, 1, gl.TEXTURE_3D, gl.LINEAR);
  gl.uniform1i(uniform('picture'), 0);
  gl.uniform1i(uniform('lut'), 1);
  prepareTexture(gl, INK_COLORS, gl.TEXTURE_3D, gl.LINEAR);
  gl.uniform1i(uniform('inkColors'), INK_COLORS);
  const spots = Array.from({ length: MOST_SPOTS }, (_, i) => `spot${i}`);
  for (const [i, plate] of [...spots, ...PROCESS_INKS.map(ink => `${ink}Plate`)].entries()) {
    const unit = FIRST_SPOT + i;
    prepareTexture(gl, unit, gl.TEXTURE_2D, gl.NEAREST);
    const white = new Uint8Array([255, 255, 255, 255]);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, 1, 1, 0, gl.RGBA, gl.UNSIGNED_BYTE, white);
    gl.uniform1i(uniform(plate), unit);
  }
  return { canvas, gl, uniform, lut: null, profile: null };
}

function prepareTexture(gl: WebGL2RenderingContext, unit: number, target: number, filter: number): void {
  gl.activeTexture(gl.TEXTURE0 + unit);
  gl.bindTexture(target, gl.createTexture());
  gl.texParameteri(target, gl.TEXTURE_MIN_FILTER, filter);
  gl.texParameteri(target, gl.TEXTURE_MAG_FILTER, filter);
  for (const axis of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T, gl.TEXTURE_WRAP_R])
    gl.texParameteri(target, axis, gl.CLAMP_TO_EDGE);
}

/** Flips the image, since WebGL draws from bottom to top. */
const VERTEX = `#version 300 es
out vec2 at;
void main() {
  vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
  at = vec2(corner.x, 1.0 - corner.y);
  gl_Position = vec4(corner * 2.0 - 1.0, 0.0, 1.0);
}`;

const eachSpot = (line: (i: number) => string) =>
  Array.from({ length: MOST_SPOTS }, (_, i) => line(i)).join('\n');

/** Must do the same calculations as `separations-cpu.ts`. */
const FRAGMENT = `#version 300 es
precision highp float;
precision highp sampler3D;
in vec2 at;
out vec4 color;
uniform sampler2D picture;
uniform sampler3D lut;
uniform sampler3D inkColors;
uniform bool isByProfile;
${eachSpot(i => `uniform sampler2D spot${i};`)}
${PROCESS_INKS.map(ink => `uniform sampler2D ${ink}Plate;`).join('\n')}
uniform bool hasPlates;
uniform bool isProof;
uniform float points;
uniform vec4 shown;
uniform vec3 overprints[${COMBINATIONS}];
uniform float gain;
uniform vec3 blackRel;
uniform int single;
uniform int spotCount;
uniform vec3 spotAbsorb[${MOST_SPOTS}];
uniform float spotShown[${MOST_SPOTS}];

float area(float dot) {
  return clamp(dot + gain * 4.0 * dot * (1.0 - dot), 0.0, 1.0);
}

vec3 encoded(vec3 light) {
  return mix(12.92 * light, 1.055 * pow(max(light, 1e-6), vec3(1.0 / 2.4)) - 0.055, step(0.0031308, light));
}

vec3 decoded(vec3 rgb) {
  return mix(rgb / 12.92, pow((rgb + 0.055) / 1.055, vec3(2.4)), step(0.04045, rgb));
}

vec3 printed(vec4 areas) {
  vec3 rgb = vec3(0.0);
  for (int i = 0; i < ${COMBINATIONS}; i++) {
    vec4 dots = mix(1.0 - areas, areas, vec4(i & 1, (i >> 1) & 1, (i >> 2) & 1, i >> 3));
    rgb += dots.x * dots.y * dots.z * dots.w * overprints[i];
  }
  return rgb;
}

/** Returns the sRGB color of ink amounts. */
vec3 look(vec4 areas) {
  if (!isByProfile) return printed(areas);
  const float n = ${INK_POINTS}.0;
  const float levels = ${BLACK_LEVELS}.0;
  float level = areas.w * (levels - 1.0);
  float lower = min(floor(level), levels - 2.0);
  vec3 there = (areas.xyz * (n - 1.0) + 0.5) / n;
  vec3 upper = vec3(there.xy, (there.z + lower + 1.0) / levels);
  there.z = (there.z + lower) / levels;
  return mix(texture(inkColors, there).rgb, texture(inkColors, upper).rgb, level - lower);
}

void main() {
  vec4 source = texture(picture, at);
  vec4 found = texture(lut, (source.rgb * (points - 1.0) + 0.5) / points);
  if (isProof) {
    color = vec4(found.rgb * source.a, source.a);
    return;
  }
  vec4 papers = vec4(texture(cPlate, at).r, texture(mPlate, at).r, texture(yPlate, at).r, texture(kPlate, at).r);
  vec4 inks = hasPlates ? 1.0 - papers : found;
  float plate = 0.0;
  vec4 areas;
  for (int i = 0; i < 4; i++) {
    float ink = area(inks[i]);
    if (i == single) plate = ink;
    areas[i] = shown[i] * ink;
  }
  vec3 light = look(areas);
  float coverage;
${eachSpot(
  i => `  if (spotCount > ${i}) {
    coverage = 1.0 - texture(spot${i}, at).r;
    if (single == ${i + 4}) plate = coverage;
    light *= 1.0 - spotShown[${i}] * coverage * spotAbsorb[${i}];
  }`,
)}
  vec3 least = decoded(blackRel);
  light = clamp(encoded((decoded(light) - least) / max(vec3(0.0001), 1.0 - least)), 0.0, 1.0);
  color = vec4(single >= 0 ? vec3(1.0 - plate) : light, 1.0);
}`;
