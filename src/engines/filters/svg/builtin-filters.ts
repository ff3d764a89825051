/*
 * Builds a fixed list of SVG filters as markup strings, once, when the module loads. Each entry
 * joins the output of small helpers and literal primitives, and the order in the string is the
 * order of processing: a primitive without `in` reads the result of the one before it, or the
 * source graphic if it is the first. A step that is needed again later gets a `result` name. The
 * list calls its helpers while it is being built, which works because function declarations are
 * hoisted, but the constants must stay above it.
 */
import { FITTING_REGION } from './filter-space';
import type { SvgFilterEntry } from './parse-svg-filter';

/**
 * SVG filters calculate in linear RGB by default. With this attribute, the numbers of a filter
 * apply to the sRGB values themselves: inverting a gray of 0.5 gives 0.5, but about 0.9 in linear
 * RGB. The leading space separates it from the attribute before it.
 */
const SRGB = ' color-interpolation-filters="sRGB"';
/**
 * Reads only the opacity of the artwork, so its colors don't affect the shape. A second chain must
 * state it again, as in the lifted shadow, where the second blur would otherwise read `o1`.
 */
const ALPHA = 'in="SourceAlpha"';

/** The built-in filters. Lengths are in points. Each filter region is large enough for the whole result. */
export const BUILTIN_SVG_FILTERS: readonly SvgFilterEntry[] = [
  builtinSvgFilter(
    'soft-shadow',
    'Soft Shadow',
    `${blur(3, ALPHA)}<feOffset dx="3" dy="4" result="s"/>${flood('#000000', 0.4)}${inside('s')}${merge('', 'SourceGraphic')}`,
  ),
  builtinSvgFilter(
    'lifted-shadow',
    'Lifted Shadow',
    `${blur(1.5, ALPHA)}<feOffset dx="1" dy="2" result="o1"/>${blur(8, ALPHA)}<feOffset dx="0" dy="10" result="o2"/>` +
      `${merge('o2', 'o1')}<feComponentTransfer><feFuncA type="linear" slope="0.35"/></feComponentTransfer>` +
      merge('', 'SourceGraphic'),
  ),
  builtinSvgFilter(
    'inner-shadow',
    'Inner Shadow',
    `<feComponentTransfer ${ALPHA}><feFuncA type="table" tableValues="1 0"/></feComponentTransfer>${blur(2.5)}` +
      `<feOffset dx="2" dy="3" result="b"/>${flood('#000000', 0.55)}${inside('b')}${inside('SourceAlpha', 'sh')}` +
      merge('SourceGraphic', 'sh'),
  ),
  builtinSvgFilter(
    'warm-glow',
    'Warm Glow',
    `${dilate(1, ALPHA)}${blur(5, 'result="b"')}${flood('#ffb02e')}${inside('b', 'g')}${merge('g', 'g', 'SourceGraphic')}`,
  ),
  builtinSvgFilter(
    'neon-edge',
    'Neon Edge',
    `${dilate(1.5, ALPHA)}<feComposite in2="SourceAlpha" operator="out" result="ring"/>${flood('#36f2ff')}` +
      `${inside('ring', 'line')}${blur(4, 'result="halo"')}${merge('halo', 'SourceGraphic', 'line')}`,
  ),
  builtinSvgFilter(
    'soft-bevel',
    'Soft Bevel',
    `${blur(2.5, `${ALPHA} result="h"`)}<feSpecularLighting surfaceScale="4" specularConstant="0.9" ` +
      'specularExponent="28" lighting-color="#ffffff"><feDistantLight azimuth="225" elevation="32"/></feSpecularLighting>' +
      `${inside('SourceAlpha', 's')}<feDiffuseLighting in="h" surfaceScale="4" diffuseConstant="1" ` +
      'lighting-color="#ffffff"><feDistantLight azimuth="225" elevation="50"/></feDiffuseLighting>' +
      `<feBlend in2="SourceGraphic" mode="multiply"/>${inside('SourceAlpha', 'body')}` +
      '<feComposite in="s" in2="body" operator="arithmetic" k1="0" k2="0.7" k3="1" k4="0"/>',
  ),
  builtinSvgFilter(
    'pressed',
    'Pressed In',
    '<feConvolveMatrix order="3" kernelMatrix="-2 -1 0 -1 1 1 0 1 2" preserveAlpha="true"/>' +
      inside('SourceAlpha'),
  ),
  builtinSvgFilter('rough-edges', 'Rough Edges', `${noise('fractalNoise', '0.08', 3, 4)}${displace(7, 'G')}`),
  builtinSvgFilter('ripple', 'Ripple', `${noise('turbulence', '0.015 0.06', 2, 9)}${displace(14, 'B')}`),
  builtinSvgFilter(
    'paper-grain',
    'Paper Grain',
    `${noise('fractalNoise', '0.9', 2, 2)}<feColorMatrix type="saturate" values="0"/><feComponentTransfer>` +
      `${['R', 'G', 'B'].map(name => `<feFunc${name} type="linear" slope="0.5" intercept="0.6"/>`).join('')}` +
      '<feFuncA type="linear" slope="0" intercept="1"/></feComponentTransfer>' +
      `<feBlend in2="SourceGraphic" mode="multiply"/>${inside('SourceAlpha')}`,
  ),
  builtinSvgFilter(
    'clouds',
    'Clouds',
    `${noise('fractalNoise', '0.02', 5, 11)}<feColorMatrix values="0 0 0 0 1 0 0 0 0 1 0 0 0 0 1 1.6 0 0 0 -0.45"/>` +
      '<feComposite in2="SourceGraphic" operator="atop"/>',
  ),
  builtinSvgFilter('soft-blur', 'Soft Blur', blur(1.5)),
  builtinSvgFilter('heavy-blur', 'Heavy Blur', blur(7)),
  builtinSvgFilter('streak-blur', 'Streak Blur', blur('9 0')),
  builtinSvgFilter('focus-glow', 'Focus Glow', `${blur(4)}${merge('', 'SourceGraphic')}`),
  builtinSvgFilter('grayscale', 'Grayscale', '<feColorMatrix type="saturate" values="0"/>'),
  builtinSvgFilter(
    'sepia',
    'Sepia Tone',
    '<feColorMatrix values="0.39 0.77 0.19 0 0 0.35 0.69 0.17 0 0 0.27 0.53 0.13 0 0 0 0 0 1 0"/>',
    SRGB,
  ),
  builtinSvgFilter('invert', 'Invert Colors', transfer('type="table" tableValues="1 0"'), SRGB),
  builtinSvgFilter('hue-shift', 'Hue Shift', '<feColorMatrix type="hueRotate" values="120"/>'),
  builtinSvgFilter(
    'ink-duotone',
    'Ink Duotone',
    '<feColorMatrix type="saturate" values="0"/><feComponentTransfer>' +
      '<feFuncR type="table" tableValues="0.08 0.98"/><feFuncG type="table" tableValues="0.16 0.86"/>' +
      '<feFuncB type="table" tableValues="0.38 0.62"/></feComponentTransfer>',
    SRGB,
  ),
  builtinSvgFilter('punchy', 'High Contrast', transfer('type="linear" slope="1.6" intercept="-0.3"'), SRGB),
  builtinSvgFilter('posterize', 'Posterize', transfer('type="discrete" tableValues="0 0.33 0.67 1"'), SRGB),
  builtinSvgFilter('thicken', 'Thicken', dilate(1.5)),
  builtinSvgFilter('thin', 'Thin', '<feMorphology operator="erode" radius="1"/>'),
  builtinSvgFilter(
    'outline-ring',
    'Outline Ring',
    `${dilate(3, `${ALPHA} result="d"`)}${flood('#1b1b1f')}${inside('d')}${merge('', 'SourceGraphic')}`,
  ),
];

/**
 * `steps` is inserted unescaped, so it must be well-formed XML. Only the ID of the entry gets the
 * prefix: `ripple` becomes `builtin:ripple`, but stays `ripple` in the markup.
 */
function builtinSvgFilter(id: string, name: string, steps: string, more = ''): SvgFilterEntry {
  const start = `<filter xmlns="http://www.w3.org/2000/svg" id="${id}" ${FITTING_REGION}="fit"${more}>`;
  return { id: `builtin:${id}`, name, markup: `${start}${steps}</filter>` };
}

/**
 * A string can hold separate horizontal and vertical deviations: `9 0` blurs only sideways.
 */
function blur(deviation: number | string, more = ''): string {
  return `<feGaussianBlur stdDeviation="${deviation}" ${more}/>`;
}

function dilate(radius: number, more = ''): string {
  return `<feMorphology operator="dilate" radius="${radius}" ${more}/>`;
}

/**
 * Ignores its input and fills the whole filter region, so `inside` has to follow, with a shape
 * that was named earlier.
 */
function flood(color: string, opacity = 1): string {
  return `<feFlood flood-color="${color}" flood-opacity="${opacity}"/>`;
}

/** Crops the previous result to a shape. */
function inside(shape: string, result = ''): string {
  // Multiplies by the opacity of the shape and ignores its color: a flood of 0.4 is 0.2 where the
  // shape is half opaque.
  return `<feComposite in2="${shape}" operator="in"${result && ` result="${result}"`}/>`;
}

/** Merges layers from bottom to top. An empty name stands for the previous result. */
function merge(...layers: string[]): string {
  // The previous result is the step before the whole merge, not the layer before. Repeating a
  // layer strengthens it: two glows of 0.5 add up to 0.75.
  const nodes = layers.map(name => (name ? `<feMergeNode in="${name}"/>` : '<feMergeNode/>'));
  return `<feMerge>${nodes.join('')}</feMerge>`;
}

/**
 * The fixed seed gives the same pattern each time. With two frequencies, the lower one stretches
 * the pattern along its axis.
 */
function noise(type: string, frequency: string, octaves: number, seed: number): string {
  return `<feTurbulence type="${type}" baseFrequency="${frequency}" numOctaves="${octaves}" seed="${seed}" result="n"/>`;
}

/**
 * Must follow `noise`, which names its result `n`. A channel value of 0.5 moves nothing, so a
 * scale of 14 shifts by at most 7 either way.
 */
function displace(scale: number, down: string): string {
  return (
    `<feDisplacementMap in="SourceGraphic" in2="n" scale="${scale}" xChannelSelector="R" ` +
    `yChannelSelector="${down}"/>`
  );
}

/** Applies the same transfer function to red, green and blue. */
function transfer(how: string): string {
  // Without a function for alpha, opacity stays unchanged. For example, the four discrete steps of
  // the posterize filter turn 0.6 into 0.67, the third value.
  const channels = ['R', 'G', 'B'].map(name => `<feFunc${name} ${how}/>`);
  return `<feComponentTransfer>${channels.join('')}</feComponentTransfer>`;
}
