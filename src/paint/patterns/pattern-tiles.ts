import { boundsVersion } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { Matrix, Rect } from '../../core/geometry/types';
import {
  areUnchanged,
  type Dependence,
  dependencesOf,
  recordsBelow,
  sameValues,
} from '../../core/live/generate-live';
import { isLiveNode } from '../../core/live/live-kinds';
import { imagesMissedBy, type MissedImages, missImages } from '../../core/render/decoded-images';
import { drawNode } from '../../core/render/draw-node';
import { isInFileDetail } from '../../core/render/file-detail';
import { KeptBitmaps } from '../../core/render/kept-bitmaps';
import { newLayer } from '../../core/render/offscreen-layers';
import type { PatternSwatch } from '../../engines/paint/pattern-definitions';
import {
  isTilingRefused,
  parseBrickOffset,
  tileLattice,
  tileOffsetsCovering,
} from '../../engines/paint/tiling';
import { closeJoints, partsWithJoints } from '../../raster/close-joints';
import {
  type PatternArtDocument,
  patternArtBounds,
  patternArtDocument,
  patternRepresentativeColor,
} from './pattern-art';
import { enterPattern } from './pattern-nesting';

/** A picture of the rectangle that repeats a pattern. It is drawn anew when anything in it has changed. */
export interface PatternTile {
  canvas: HTMLCanvasElement;
  /** What the picture shows, in tile coordinates. */
  cell: Rect;
  /** The styles that paint with it, by the matrices of the paints. */
  styles: WeakMap<Readonly<Matrix>, CanvasPattern | null>;
}

interface KeptTile extends PatternTile {
  scale: number;
  /** How many pixels its longer side could have. */
  longest: number;
  view: PatternArtDocument;
  state: readonly unknown[];
  dependences: readonly Dependence[];
  /** What the picture lacks until it has been decoded. */
  missing: MissedImages | null;
}

/** The longer side of a tile's picture at most, on screen and in files: a wallpaper repeats itself every half metre. */
const LONGEST_ON_SCREEN = 2048;
const LONGEST_IN_FILES = 8192;
/** How many sizes of a pattern are kept. */
const MOST_SCALES = 6;
/**
 * How many nodes a tile may take to draw. Where artwork lies in many more layers than that above itself, as with a tile
 * that is being dragged to nothing, one colour has to do.
 */
const MOST_DRAWN = 50_000;
/** So many copies are always drawn, however rich the artwork is. */
const FEW_COPIES = 32;
const MOST_BYTES = 256 * 2 ** 20;

const kept = new WeakMap<PatternSwatch, readonly KeptTile[]>();
const bitmaps = new KeptBitmaps(MOST_BYTES);

/**
 * The tile of a pattern for `scale` pixels a point or somewhat more, so that zooming makes few pictures. Null for a
 * pattern without artwork, and for one that is nested too deep in others.
 */
export function rasterizePatternTile(
  host: DocumentView | null,
  pattern: PatternSwatch,
  scale: number,
): PatternTile | null {
  const view = patternArtDocument(host, pattern);
  const inFile = isInFileDetail();
  const longest = inFile ? LONGEST_IN_FILES : LONGEST_ON_SCREEN;
  const roomy = quantizeRasterScale(scale);
  const { cell } = tileLattice(pattern);
  // Nobody zooms in a file, where a large picture takes more memory than it is worth to have few sizes.
  const size = inFile && roomy * Math.max(cell.w, cell.h) > LONGEST_ON_SCREEN ? scale : roomy;
  const state = stateOf(view);
  const before = kept.get(pattern) ?? [];
  const isSameSize = (tile: KeptTile) =>
    tile.scale === size && tile.longest === longest && tile.view === view;
  const tile = before.find(each => isSameSize(each) && bitmaps.has(each.canvas));
  if (tile && sameValues(tile.state, state) && areUnchanged(view, tile.dependences)) {
    if (tile.missing) missImages(tile.missing);
    bitmaps.keep(tile.canvas);
    return tile;
  }
  const art = patternArtBounds(pattern, host);
  const drawn = art && enterPattern(() => drawTile(pattern, view, art, { scale: size, longest }));
  if (!drawn) return null;

  const dependences = dependencesOf(view, view.root);
  const made: KeptTile = { ...drawn, scale: size, longest, view, state, dependences };
  // While it was drawn, a pattern that contains itself was drawn smaller, with less in it.
  const sofar = kept.get(pattern) ?? [];
  const others = sofar.filter(each => !isSameSize(each)).slice(0, MOST_SCALES - 1);
  for (const old of sofar) if (!others.includes(old)) bitmaps.forget(old.canvas);
  kept.set(pattern, [made, ...others]);
  bitmaps.keep(made.canvas);
  // The canvas is drawn again by itself when a picture has come.
  for (const image of made.missing?.loading ?? []) void image.then(() => bitmaps.forget(made.canvas));
  return made;
}

/** The smallest power of the square root of two that isn't below a scale. */
function quantizeRasterScale(scale: number): number {
  if (!(scale > 0) || !Number.isFinite(scale)) return 1;
  return 2 ** (Math.ceil(2 * Math.log2(scale) - 1e-9) / 2);
}

/** What decides how the artwork looks beside its own records and those that it depends on. */
function stateOf(view: PatternArtDocument): readonly unknown[] {
  return [view.root.patterns, isLate(view) ? boundsVersion() : 0];
}

const late = new WeakMap<PatternArtDocument, boolean>();

/** Whether the artwork may be drawn without something at first, such as a font or an answer of the geometry engine. */
function isLate(view: PatternArtDocument): boolean {
  let answer = late.get(view);
  if (answer === undefined) {
    answer = recordsBelow(view, view.root).some(
      node => node.type === 'text' || !!node.effects?.length || !!node.opacityMask || isLiveNode(node),
    );
    late.set(view, answer);
  }
  return answer;
}

function drawTile(
  pattern: PatternSwatch,
  view: PatternArtDocument,
  art: Rect,
  sharpness: Pick<KeptTile, 'scale' | 'longest'>,
): PatternTile & { missing: MissedImages | null } {
  const { cell } = tileLattice(pattern);
  const { width, height } = tilePixels(pattern, cell, sharpness);
  const { canvas, context } = newLayer(width, height);
  const [kx, ky] = [width / cell.w, height / cell.h];
  const most = Math.max(FEW_COPIES, Math.floor(MOST_DRAWN / recordsBelow(view, view.root).length));
  const offsets = tileOffsetsCovering(pattern, cell, art, most);
  if (offsets.length > most || isTilingRefused(pattern, cell, art, most)) {
    context.fillStyle = patternRepresentativeColor(pattern).color;
    context.fillRect(0, 0, width, height);
    return { canvas, cell, styles: new WeakMap(), missing: null };
  }
  const draw = (target: CanvasRenderingContext2D, part = { x: 0, y: 0 }, times = 1) => {
    const [sx, sy] = [kx * times, ky * times];
    const options = { scale: Math.max(sx, sy), hairline: 1 / Math.max(sx, sy) };
    for (const { dx, dy } of offsets) {
      target.setTransform(sx, 0, 0, sy, dx * sx - part.x * times, dy * sy - part.y * times);
      for (const id of view.roots) drawNode(target, view, view.get(id), options);
    }
  };
  const missing = imagesMissedBy(() => draw(context));
  context.resetTransform();
  // Stitches and tiles side by side would be paler than they are, and show what lies beneath.
  for (const part of partsWithJoints(canvas)) closeJoints(canvas, part, draw);
  return {
    canvas,
    cell,
    styles: new WeakMap(),
    missing: missing.loading.length || missing.broken ? missing : null,
  };
}

/**
 * The size of a tile's picture. Shifted rows and columns begin at whole pixels: two soft edges side by side would let
 * the ground show through as a thin line.
 */
function tilePixels(
  { tileType, brickOffset }: PatternSwatch,
  cell: Rect,
  { scale, longest }: Pick<KeptTile, 'scale' | 'longest'>,
) {
  const parts = tileType.startsWith('hex') ? 2 : tileType === 'grid' ? 1 : parseBrickOffset(brickOffset).q;
  const fitting = Math.min(1, longest / (Math.max(cell.w, cell.h) * scale));
  const pixels = (length: number) => {
    const wanted = (length * scale * fitting) / parts;
    return parts * Math.max(1, fitting < 1 ? Math.floor(wanted) : Math.round(wanted));
  };
  return { width: pixels(cell.w), height: pixels(cell.h) };
}
