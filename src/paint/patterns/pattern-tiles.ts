import { sameItems } from '../../base/equal';
import { boundsVersion } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { Matrix, Rect } from '../../core/geometry/types';
import { areUnchanged, type Dependence, dependencesOf, recordsBelow } from '../../core/live/generate-live';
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

/** A bitmap of the pattern's repeating cell. It is rendered again after any change of the artwork. */
export interface PatternRasterTile {
  canvas: HTMLCanvasElement;
  /** The area that the bitmap shows, in tile coordinates. */
  cell: Rect;
  /** The canvas styles made from the bitmap, by the transforms of the paints. */
  styles: WeakMap<Readonly<Matrix>, CanvasPattern | null>;
}

interface KeptTile extends PatternRasterTile {
  scale: number;
  /** The maximum size of its longer side in pixels. */
  longest: number;
  view: PatternArtDocument;
  state: readonly unknown[];
  dependences: readonly Dependence[];
  /** Images that were not decoded yet when the bitmap was drawn. */
  missing: MissedImages | null;
}

/**
 * The maximum size of a bitmap's longer side, in pixels. Files need more, for example for a wallpaper that
 * repeats every half meter.
 */
const LONGEST_ON_SCREEN = 2048;
const LONGEST_IN_FILES = 8192;
/** The number of sizes cached per pattern. */
const MOST_SCALES = 6;
/**
 * The most nodes drawn for one tile. Above that, for example if the tile is resized to almost nothing, the
 * representative color is used.
 */
const MOST_DRAWN = 50_000;
/** This many copies are always drawn, however complex the artwork is. */
const FEW_COPIES = 32;
const MOST_BYTES = 256 * 2 ** 20;

const tileRasterCache = new WeakMap<PatternSwatch, readonly KeptTile[]>();
const bitmaps = new KeptBitmaps(MOST_BYTES);

/**
 * Returns the tile's bitmap at `scale` pixels per point or slightly more: sizes are rounded up, so that
 * zooming needs few bitmaps. Returns null for a pattern that is empty or nested too deeply.
 */
export function rasterizePatternTile(
  host: DocumentView | null,
  pattern: PatternSwatch,
  scale: number,
): PatternRasterTile | null {
  const view = patternArtDocument(host, pattern);
  const inFile = isInFileDetail();
  const longest = inFile ? LONGEST_IN_FILES : LONGEST_ON_SCREEN;
  const roomy = quantizeRasterScale(scale);
  const { cell } = tileLattice(pattern);
  // Files aren't zoomed, so large tiles use the exact scale to save memory.
  const size = inFile && roomy * Math.max(cell.w, cell.h) > LONGEST_ON_SCREEN ? scale : roomy;
  const state = stateOf(view);
  const before = tileRasterCache.get(pattern) ?? [];
  const isSameSize = (tile: KeptTile) =>
    tile.scale === size && tile.longest === longest && tile.view === view;
  const tile = before.find(each => isSameSize(each) && bitmaps.has(each.canvas));
  if (tile && sameItems(tile.state, state) && areUnchanged(view, tile.dependences)) {
    if (tile.missing) missImages(tile.missing);
    bitmaps.keep(tile.canvas);
    return tile;
  }
  const art = patternArtBounds(pattern, host);
  const drawn = art && enterPattern(() => drawTile(pattern, view, art, { scale: size, longest }));
  if (!drawn) return null;

  const dependences = dependencesOf(view, view.root);
  const made: KeptTile = { ...drawn, scale: size, longest, view, state, dependences };
  // Read the cache again: drawing a pattern that contains itself adds smaller bitmaps.
  const sofar = tileRasterCache.get(pattern) ?? [];
  const others = sofar.filter(each => !isSameSize(each)).slice(0, MOST_SCALES - 1);
  for (const old of sofar) if (!others.includes(old)) bitmaps.forget(old.canvas);
  tileRasterCache.set(pattern, [made, ...others]);
  bitmaps.keep(made.canvas);
  // The canvas redraws itself once the image is loaded.
  for (const image of made.missing?.loading ?? []) void image.then(() => bitmaps.forget(made.canvas));
  return made;
}

/** Rounds a scale up to the next power of √2. */
function quantizeRasterScale(scale: number): number {
  if (!(scale > 0) || !Number.isFinite(scale)) return 1;
  return 2 ** (Math.ceil(2 * Math.log2(scale) - 1e-9) / 2);
}

/** Returns the state that affects the artwork in addition to its records and dependencies. */
function stateOf(view: PatternArtDocument): readonly unknown[] {
  return [view.root.patterns, isLate(view) ? boundsVersion() : 0];
}

const late = new WeakMap<PatternArtDocument, boolean>();

/**
 * Returns whether the artwork may first be drawn incomplete, for example without a font or a result of the
 * geometry engine.
 */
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
): PatternRasterTile & { missing: MissedImages | null } {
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
  // Antialiased seams between adjacent shapes or tiles would let the background show through.
  for (const part of partsWithJoints(canvas)) closeJoints(canvas, part, draw);
  return {
    canvas,
    cell,
    styles: new WeakMap(),
    missing: missing.loading.length || missing.broken ? missing : null,
  };
}

/**
 * Returns the bitmap's size. Shifted rows and columns start at whole pixels: two antialiased edges would show
 * the background as a thin line.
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
