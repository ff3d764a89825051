/*
 * Turns the pixels of an image into filled shapes and strokes. Pixels are first grouped into
 * regions of one colour, held as a map from pixel to region number and a list of regions that the
 * steps share and update. Centrelines are traced before outlines, because they reveal the spots
 * that must be filled even when fills are off. Sizes in the options are converted to working
 * pixels on the way.
 */
import type { OnProgress } from '../../base/long-work';
import type { RasterImage } from '../../base/raster-image';
import { rgbToHex } from '../paint/color';
import { type Centrelines, traceCentrelines } from './centreline-strokes';
import { dissolveBlendRegions } from './dissolve-blend-regions';
import { type FillOutlines, outlineFills } from './fill-outlines';
import { labelComponents, mergeRegions } from './merge-regions';
import { colorDistance, luma709, oklabOf, type Rgb8 } from './oklab';
import { quantizeColors } from './quantize-colors';
import { measureRegions, type Region } from './region-map';
import { borderScale, normalizeTraceOptions, type TraceOptions } from './trace-options';
import type { TraceResult } from './trace-result';

/** More regions would be too many to edit. */
const TRACE_REGION_CAP = 9_000;

export interface TraceExtras {
  /** Working pixels per pixel of the image. Sizes in the options are in pixels of the image. */
  scale?: number;
  /** The colors for the palette `swatches`, as `#rrggbb`. */
  swatches?: readonly string[] | null;
  /** If white is ignored in color images, only leaves out white areas that reach the edge of the image. */
  keepsInnerWhite?: boolean;
}

/** Traces an image. */
export function tracePixels(
  picture: RasterImage,
  given: Partial<TraceOptions>,
  { scale = 1, swatches = null, keepsInnerWhite = false }: TraceExtras = {},
  onProgress: OnProgress = () => {},
): TraceResult {
  const options = normalizeTraceOptions(given);
  const image = options.mode === 'gray' ? inGray(picture) : picture;
  const { width, height } = image;
  onProgress(0.02);
  const { region, regions } = findRegions(image, options, { scale, swatches, keepsInnerWhite }, onProgress);
  const tolerance = Math.max(0.25, traceTolerance(options.paths) * borderScale(scale));
  const fit = {
    tolerance,
    cornerAngle: 150 - 1.1 * options.corners,
    lineTolerance: options.snapLines ? Math.max(tolerance, 0.6) : 0.12,
  };
  // Stays empty without strokes, so that the steps below need no special case.
  let lines: Centrelines = { strokes: [], anchors: 0, spots: new Set() };
  if (options.strokes)
    lines = traceCentrelines(region, regions, width, {
      maxWidth: Math.max(1, options.strokeWidth * scale),
      fit,
      // In black and white, label 0 is black and 1 is white, so only black becomes lines.
      canBeLine: ({ label }) => options.mode !== 'bw' || label === 0,
      isGroundDrawn: options.mode === 'bw',
    });
  onProgress(0.55);
  // Without fills, only the spots that are no lines get an outline.
  const isFilled = (n: number) =>
    !regions[n].isVoid && regions[n].area > 0 && (options.fills || lines.spots.has(n));
  let outlines: FillOutlines = { fills: [], seams: [], hasGround: false, anchors: 0 };
  if (options.fills || lines.spots.size)
    outlines = outlineFills(region, regions, { width, height }, isFilled, {
      scale,
      fit,
      method: options.method,
      // Maps the share to the range from 0.65 to 0.9.
      onProgress: share => onProgress(0.65 + 0.25 * share),
    });
  const shapes = [...outlines.fills, ...lines.strokes];
  onProgress(1);
  // Spreading a length of 0 or `false` adds nothing, so `seams` and `hasGround` are absent rather
  // than empty.
  return {
    w: width,
    h: height,
    shapes,
    ...(outlines.seams.length && { seams: outlines.seams }),
    ...(outlines.seams.length && outlines.hasGround && { hasGround: true }),
    stats: {
      paths: shapes.length,
      anchors: outlines.anchors + lines.anchors,
      colors: new Set(shapes.map(shape => ('f' in shape ? shape.f : shape.s))).size,
    },
  };
}

function inGray({ data, width, height }: RasterImage): RasterImage {
  const gray = data.slice();
  // Stops before the fourth channel, which keeps its value. Writes to a copy, so the caller's
  // image doesn't change.
  for (let i = 0; i < gray.length; i += 4) gray.fill(luma709(data[i], data[i + 1], data[i + 2]), i, i + 3);
  return { width, height, data: gray };
}

/** Returns the maximum distance of curves from the pixels of the image. */
function traceTolerance(paths: number): number {
  // Falls from 3 for 0 paths to about 0.74 for 70 and 0.3 for 100, before scaling.
  return 0.3 + 2.7 * (1 - paths / 100) ** 1.5;
}

function findRegions(
  image: RasterImage,
  options: TraceOptions,
  { scale, swatches, keepsInnerWhite }: Required<TraceExtras>,
  onProgress: OnProgress,
): { region: Int32Array; regions: Region[] } {
  const { width, height } = image;
  const { mode } = options;
  const { labels, palette } = quantizeColors(image, options, swatches);
  onProgress(0.2);
  const colors = palette.map(oklabOf);
  const distances = colors.map(a => colors.map(b => colorDistance(a, b)));
  // Areas grow with the square of the scale: a noise of 16 becomes 64 working pixels at a scale of
  // 2.
  const merged = mergeRegions(labelComponents(labels, width, height), width, height, {
    minArea: Math.max(1, Math.round(options.noise * scale * scale)),
    maxRegions: TRACE_REGION_CAP,
    // Negative labels have no entry in the table.
    distance: (a, b) => (a < 0 || b < 0 ? 10 : distances[a][b]),
  });
  const { region } = merged;
  const regions = merged.regions as Region[];
  measureRegions(region, regions, image);
  // Dissolving changes regions, so their measurements have to be taken again.
  if (mode !== 'bw' && dissolveBlendRegions(region, regions, image, scale))
    measureRegions(region, regions, image);
  const hasOwnColors = mode === 'color' && options.palette === 'fullTone';
  for (const each of regions) {
    const color = hasOwnColors || each.label < 0 ? each : palette[each.label];
    each.hex = rgbToHex(color);
    const isWhite = mode === 'bw' ? each.label === 1 : isNearWhite(color);
    // Inner white, such as the inside of a ring, is kept on request.
    const isKept = keepsInnerWhite && mode !== 'bw' && !reachesEdge(each, image);
    each.isVoid = each.label < 0 || (options.ignoreWhite && isWhite && !isKept);
  }
  onProgress(0.4);
  return { region, regions };
}

/**
 * The right and bottom bounds are exclusive, hence the comparison with the full size.
 */
const reachesEdge = ({ x0, y0, x1, y1 }: Region, { width, height }: RasterImage): boolean =>
  x0 === 0 || y0 === 0 || x1 === width || y1 === height;

function isNearWhite(color: Rgb8): boolean {
  const [lightness, a, b] = oklabOf(color);
  // Light and nearly without hue: `#f4f4f4` has a lightness of about 0.967 and counts as white,
  // `#eeeeee` with about 0.949 doesn't.
  return lightness > 0.955 && Math.hypot(a, b) < 0.03;
}
