import { getOrMake } from '../../base/get-or-make';
import { createPath } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import type { PathNode } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import type { Anchor } from '../../core/geometry/types';
import { drawNode } from '../../core/render/draw-node';
import type { Brush } from '../../engines/brushes/brush';
import { orientedBrushArt } from '../../engines/brushes/brush-art';
import { asBrushArt } from '../../engines/brushes/brush-types';
import { evalRange, evalVariation } from '../../engines/brushes/brush-values';
import { parseCssColor } from '../../engines/paint/color';

export interface BrushPreviewOptions {
  w: number;
  h: number;
  /** The color of the stroke, as `#rrggbb`. */
  color: string;
}

/** A fixed seed, so that random variations look the same in all previews. */
const SEED = 7;

/** Draws a sample stroke into a canvas. Scales it down if it is too thick. */
export function drawBrushPreview(
  canvas: HTMLCanvasElement,
  brush: Brush,
  { w, h, color }: BrushPreviewOptions,
): void {
  const ratio = window.devicePixelRatio || 1;
  canvas.width = Math.round(w * ratio);
  canvas.height = Math.round(h * ratio);
  Object.assign(canvas.style, { width: `${w}px`, height: `${h}px` });
  const context = canvas.getContext('2d');
  if (!context) return;
  const fit = previewFitScale(brush, h);
  const scale = ratio * fit;
  context.setTransform(scale, 0, 0, scale, 0, 0);
  try {
    const { doc, stroke } = sampleOf(brush, w / fit, h / fit, color);
    drawNode(context, doc, stroke, { scale, hairline: 1 / scale });
  } catch (error) {
    console.warn('Brush preview failed', error);
    context.clearRect(0, 0, w / fit, h / fit);
  }
}

/** Returns the text color of an element. Previews use it to match the theme. */
export function elementTextColor(element: Element): string {
  return parseCssColor(getComputedStyle(element).color)?.hex ?? '#000000';
}

/** Caches sample strokes by brush, since generated artwork is cached by node. */
const samples = new WeakMap<Brush, { doc: DocumentView; strokes: Map<string, PathNode> }>();

function sampleOf(
  brush: Brush,
  w: number,
  h: number,
  color: string,
): { doc: DocumentView; stroke: PathNode } {
  const known = getOrMake(samples, brush, () => ({ doc: previewDocument(brush), strokes: new Map() }));
  const key = `${w} ${h} ${color}`;
  let stroke = known.strokes.get(key);
  if (!stroke) {
    stroke = createPath(
      // The steps show the corner tiles of pattern brushes.
      brush.type === 'pattern' ? cornerSpine(w, h) : thumbnailSpine(w, h),
      false,
      { fill: null, stroke: { type: 'solid', color }, strokeWidth: 1 },
      { id: `thumb-${brush.id}`, brush: { id: brush.id, seed: SEED } },
    );
    known.strokes.set(key, stroke);
  }
  return { doc: known.doc, stroke };
}

/** Returns a document that only contains a brush. */
function previewDocument(brush: Brush): DocumentView {
  return {
    root: { id: 'root', type: 'root', children: [], brushes: [brush] } as unknown as DocumentView['root'],
    name: '',
    artboards: [],
    assets: new Map(),
    get: () => undefined,
    has: () => false,
    walk: () => {},
  };
}

/** The maximum share of the height that a sample stroke fills. Thicker strokes are scaled down. */
const FILLED = 0.7;

function previewFitScale(brush: Brush, height: number): number {
  const natural = naturalHeight(brush);
  return natural > FILLED * height ? (FILLED * height) / natural : 1;
}

const MIDDLE = { random: 0.5, pressure: 0.5 };
const MOST = { random: 1, pressure: 1, velocity: 1 };

/** Returns the thickness of a stroke with weight 1, in points. */
function naturalHeight(brush: Brush): number {
  switch (brush.type) {
    case 'calligraphic':
      return evalVariation(brush.size, MIDDLE);
    case 'bristle':
      return brush.size * 1.4;
    case 'art': {
      const { h } = brush.art ? orientedBrushArt(brush.art, brush.direction).bounds : NO_ART;
      return (h * evalVariation(brush.width, MIDDLE)) / 100;
    }
    case 'scatter': {
      const { w, h } = brush.art?.bounds ?? NO_ART;
      const spread = 1 + Math.abs(evalRange(brush.scatter, MOST)) / 50;
      return (Math.max(w, h) * spread * evalRange(brush.size, MOST)) / 100;
    }
    case 'pattern': {
      const { h } = asBrushArt(brush.tiles.side)?.bounds ?? NO_ART;
      return (h * evalVariation(brush.scale, MIDDLE)) / 100;
    }
  }
}

const NO_ART = { w: 6, h: 6 };

function thumbnailSpine(w: number, h: number): Anchor[] {
  const [left, right, middle] = [8, w - 8, h / 2];
  const swing = Math.min(0.22 * h, 8);
  const center = (left + right) / 2;
  const reach = (right - left) / 6;
  const start = middle + 0.6 * swing;
  const end = middle - 0.6 * swing;
  return [
    makeAnchor(left, start, left, start, left + reach, middle - swing),
    makeAnchor(center, middle, center - reach, middle + 1.1 * swing, center + reach, middle - 1.1 * swing),
    makeAnchor(right, end, right - reach, middle + swing, right, end),
  ];
}

function cornerSpine(w: number, h: number): Anchor[] {
  const [left, right] = [14, w - 14];
  const [low, high] = [0.72 * h, 0.28 * h];
  const [up, down] = [0.3, 0.7].map(share => left + share * (right - left));
  const corners = [
    [left, low],
    [up, low],
    [up, high],
    [down, high],
    [down, low],
    [right, low],
  ];
  return corners.map(([x, y]) => makeAnchor(x, y));
}
