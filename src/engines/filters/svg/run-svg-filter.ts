import { hexToRgb01 } from '../../paint/color';
import { resolveSvgColor } from '../../svg/svg-color';
import type { FilterContext } from '../filter-context';
import { gaussianBlur } from '../gaussian-blur';
import { clamp01, mapPlane, multiplyPlanes } from '../mix-colors';
import type { PixelPlanes } from '../pixel-planes';
import { newPlane } from '../plane-memory';
import { sampleClamped, sampleZero } from '../sampling';
import { blend, colorMatrix, composite, over, transfer } from './combine';
import { lastUsesIn, namesDoneWith } from './filter-cost';
import {
  clipToSubregion,
  emptyImage,
  type FilterPlanes,
  mapImage,
  srgbToLinear,
  toFilterSpace,
} from './filter-planes';
import { FilterSpace, type PlacedFilter } from './filter-space';
import { lit } from './lighting';
import { convolve, morphology } from './neighbors';
import { type Attributes, type FilterPrimitive, filterNumber, MAKES_ITS_OWN } from './svg-filter';
import { turbulence } from './turbulence';

/** Applies an SVG filter. The result is the same as in browsers, but identical on all platforms. */
export function runSvgFilter(planes: PixelPlanes, placed: PlacedFilter, context: FilterContext): PixelPlanes {
  const { w, h, r, g, b, a } = planes;
  const space = new FilterSpace(placed, context);
  const times = (plane: Float32Array) => multiplyPlanes(plane, a);
  const whole: FilterPlanes = {
    w,
    h,
    area: null,
    isLinear: false,
    planes: [times(r), times(g), times(b), a],
  };
  // Pixels outside the region must not affect the result, for example through a blur.
  const source: FilterPlanes = { ...clipToSubregion(whole, space.region), area: null };
  const { steps, attrs } = placed.filter;
  const named = new Map<string, FilterPlanes>();
  const lastUses = lastUsesIn(steps);
  const areas = space.areas();
  let last = source;
  steps.forEach((step, at) => {
    const isLinear = (step.attrs[SPACE] ?? attrs[SPACE]) !== 'sRGB';
    const find = (name: string | undefined) => imageNamed(name, { source, last, named });
    last = clipToSubregion(
      resultOf(step, name => toFilterSpace(find(name), isLinear), space, isLinear),
      areas[at],
    );
    if (step.attrs.result) named.set(step.attrs.result, last);
    // Frees images that are no longer needed, as long filters would otherwise keep one for each step.
    for (const name of namesDoneWith(step, at, lastUses)) named.delete(name);
    context.onProgress?.((at + 1) / steps.length);
  });
  const shown = clipToSubregion(toFilterSpace(last, false), space.region).planes;
  const alpha = mapPlane(shown[3], clamp01);
  // Transparent pixels keep their previous color, for filters that mix adjacent pixels.
  const straight = (channel: number, before: Float32Array) =>
    mapPlane(shown[channel], (value, i) => (alpha[i] > 0 ? clamp01(value / alpha[i]) : before[i]));
  return { w, h, r: straight(0, r), g: straight(1, g), b: straight(2, b), a: alpha };
}

const SPACE = 'color-interpolation-filters';

function imageNamed(
  name: string | undefined,
  {
    source,
    last,
    named,
  }: { source: FilterPlanes; last: FilterPlanes; named: ReadonlyMap<string, FilterPlanes> },
): FilterPlanes {
  const { w, h } = source;
  switch (name) {
    case 'SourceGraphic':
      return source;
    case 'SourceAlpha': {
      const black = newPlane(w * h);
      return { ...source, planes: [black, black, black, source.planes[3]], isLinear: null };
    }
    case 'BackgroundImage':
    case 'BackgroundAlpha':
    case 'FillPaint':
    case 'StrokePaint':
      return named.get(name) ?? emptyImage(w, h);
    default:
      return named.get(name ?? '') ?? last;
  }
}

function resultOf(
  step: FilterPrimitive,
  input: (name: string | undefined) => FilterPlanes,
  space: FilterSpace,
  isLinear: boolean,
): FilterPlanes {
  const { attrs, type, children } = step;
  // Without an input, the image is only used for its size.
  const image = MAKES_ITS_OWN.has(type) ? input('SourceAlpha') : input(attrs.in);
  const { w, h } = image;
  const offset = (missing: number): [number, number] => [
    space.length(filterNumber(attrs.dx, missing), 'x'),
    space.length(filterNumber(attrs.dy, missing), 'y'),
  ];
  switch (type) {
    case 'feGaussianBlur':
      return blurred(image, space.lengths(attrs.stdDeviation));
    case 'feOffset':
      return moved(image, offset(0));
    case 'feDropShadow': {
      const shape = moved(blurred(image, space.lengths(attrs.stdDeviation, 2)), offset(2)).planes[3];
      return over(image, flooded(image, floodOf(attrs, isLinear), isLinear, shape));
    }
    case 'feFlood':
      return flooded(image, floodOf(attrs, isLinear), isLinear);
    case 'feComposite':
      return composite(step, image, input(attrs.in2));
    case 'feBlend':
      return blend(attrs.mode, image, input(attrs.in2));
    case 'feMerge':
      return children
        .filter(child => child.type === 'feMergeNode')
        .reduce((below, child) => over(input(child.attrs.in), below), emptyImage(w, h));
    case 'feColorMatrix':
      return colorMatrix(step, image);
    case 'feComponentTransfer':
      return transfer(step, image);
    case 'feDisplacementMap':
      return displaced(step, image, input(attrs.in2), space);
    case 'feTile':
      return tiled(image);
    case 'feMorphology':
      return morphology(step, image, space);
    case 'feConvolveMatrix':
      return convolve(step, image, space);
    case 'feDiffuseLighting':
    case 'feSpecularLighting': {
      const [r, g, b] = parseFilterColor(attrs['lighting-color'], '#ffffff', isLinear);
      return { ...lit(step, image, space, [r, g, b]), isLinear };
    }
    case 'feTurbulence':
      return turbulence(step, image, space, isLinear);
    default:
      return emptyImage(w, h);
  }
}

function blurred(image: FilterPlanes, [x, y]: [number, number]): FilterPlanes {
  if (x < 0 || y < 0 || !(x || y)) return image;
  return mapImage(image, plane => gaussianBlur(plane, image.w, image.h, x, y));
}

function moved(image: FilterPlanes, [dx, dy]: [number, number]): FilterPlanes {
  return resampled(image, (x, y, at) => {
    at.x = x - dx;
    at.y = y - dy;
  });
}

/** Creates an image by reading each pixel from another position. `sourceOf` writes the position into `at`. */
function resampled(
  image: FilterPlanes,
  sourceOf: (x: number, y: number, at: { x: number; y: number }) => void,
  sample = sampleZero,
): FilterPlanes {
  const { w, h, planes } = image;
  const result = emptyImage(w, h, image.isLinear);
  const at = { x: 0, y: 0 };
  for (let y = 0, i = 0; y < h; y++)
    for (let x = 0; x < w; x++, i++) {
      sourceOf(x, y, at);
      for (let channel = 0; channel < 4; channel++)
        result.planes[channel][i] = sample(planes[channel], w, h, at.x, at.y);
    }
  return result;
}

const CHANNELS = ['R', 'G', 'B', 'A'];

function displaced(
  { attrs }: FilterPrimitive,
  image: FilterPlanes,
  map: FilterPlanes,
  space: FilterSpace,
): FilterPlanes {
  const alpha = map.planes[3];
  const channel = (name: string | undefined) => {
    const found = CHANNELS.indexOf(name ?? 'A');
    const plane = map.planes[found < 0 ? 3 : found];
    if (plane === alpha) return alpha;
    return mapPlane(plane, (value, i) => (alpha[i] ? value / alpha[i] : 0));
  };
  const [mapX, mapY] = [channel(attrs.xChannelSelector), channel(attrs.yChannelSelector)];
  const scale = filterNumber(attrs.scale);
  const [sx, sy] = [space.length(scale, 'x'), space.length(scale, 'y')];
  return resampled(image, (x, y, at) => {
    const i = y * image.w + x;
    at.x = x + sx * (mapX[i] - 0.5);
    at.y = y + sy * (mapY[i] - 0.5);
  });
}

/** Repeats the area of the previous step as a tile. */
function tiled(image: FilterPlanes): FilterPlanes {
  const { x: tx, y: ty, w: tw, h: th } = image.area ?? { x: 0, y: 0, w: image.w, h: image.h };
  if (tw < 1 || th < 1) return emptyImage(image.w, image.h);
  const wrapped = (value: number, size: number) => ((value % size) + size) % size;
  return resampled(
    image,
    (x, y, at) => {
      at.x = tx + wrapped(x - tx, tw);
      at.y = ty + wrapped(y - ty, th);
    },
    sampleClamped,
  );
}

type Rgba = readonly [number, number, number, number];

/** Fills an image with a color, optionally masked by `shape`. */
function flooded({ w, h }: FilterPlanes, color: Rgba, isLinear: boolean, shape?: Float32Array): FilterPlanes {
  const result = emptyImage(w, h, isLinear);
  result.planes.forEach((plane, channel) => {
    const value = color[channel] * (channel < 3 ? color[3] : 1);
    if (!shape) plane.fill(value);
    else for (let i = 0; i < plane.length; i++) plane[i] = value * shape[i];
  });
  return result;
}

function floodOf(attrs: Attributes, isLinear: boolean): Rgba {
  const [r, g, b, a] = parseFilterColor(attrs['flood-color'], '#000000', isLinear);
  const text = attrs['flood-opacity'];
  return [r, g, b, a * clamp01(filterNumber(text, 1) / (text?.trim().endsWith('%') ? 100 : 1))];
}

function parseFilterColor(text: string | undefined, missing: string, isLinear: boolean): Rgba {
  const { hex, alpha } = (text && resolveSvgColor(text)) || { hex: missing, alpha: 1 };
  const [r, g, b] = hexToRgb01(hex).map(value => (isLinear ? srgbToLinear(value) : value));
  return [r, g, b, alpha];
}
