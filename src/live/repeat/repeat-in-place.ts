import { sameItems } from '../../base/equal';
import type { BoundsKind } from '../../core/bounds/bounds-kind';
import { boundsVersion, sharedBounds } from '../../core/bounds/node-bounds';
import { inflateRect, rectsIntersect, transformRectBounds, unionRect } from '../../core/bounds/rects';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { applyMatrix, IDENTITY_MATRIX, invertMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point, Rect } from '../../core/geometry/types';
import { recordsBelow } from '../../core/live/generate-live';
import { generationLimit } from '../../core/live/generation-count';
import { VirtualDocument } from '../../core/live/virtual-document';
import { drawNode } from '../../core/render/draw-node';
import type { DrawOptions } from '../../core/render/draw-options';
import { repeatTransforms } from './repeat-geometry';
import { isRepeat } from './repeat-options';
import { collectTurnable, isUpright, turnedOutlineBounds } from './turnable-artwork';

/**
 * A repeat that can be drawn and measured by transforming the canvas instead of copying its sources. This
 * keeps drags of the sources fast.
 */
interface InPlace {
  sources: Node[];
  /** All descendants with an outline. */
  leaves: Node[];
  matrices: readonly Readonly<Matrix>[];
  /** The bounds computed so far. */
  bounds: Partial<Record<BoundsKind, Rect | null | undefined>>;
}

interface Known {
  doc: DocumentView;
  /** The document version for which `below` was last checked. */
  version: number | undefined;
  below: readonly Node[];
  /** Changes when fonts load, because texts then have other bounds. */
  epoch: number;
  found: InPlace | null;
}

const known = new WeakMap<Node, Known>();

/** Draws the sources once for each instance. Returns false if they have to be copied instead. */
export function drawRepeat(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  group: Node,
  options: DrawOptions,
): boolean {
  const repeat = group.knockout || group.appearance ? null : inPlace(doc, group);
  if (!repeat) return false;
  const { viewRect } = options;
  const area = sourceBounds(doc, repeat, 'painted');
  for (const matrix of repeat.matrices) {
    const isSource = matrix === IDENTITY_MATRIX;
    if (viewRect && !(area && rectsIntersect(transformRectBounds(area, matrix), viewRect))) continue;
    context.save();
    context.transform(...(matrix as Matrix));
    const own = {
      ...options,
      // These options apply to the sources only, not to their copies.
      ...(!isSource && { skip: undefined, repaint: null }),
      ...(viewRect && { viewRect: transformRectBounds(viewRect, invertMatrix(matrix)) }),
    };
    for (const source of repeat.sources) drawNode(context, doc, source, own);
    context.restore();
  }
  return true;
}

/** Returns the bounds of all instances, or undefined if only copies can be measured correctly. */
export function repeatBounds(doc: DocumentView, group: Node, kind: BoundsKind): Rect | null | undefined {
  const repeat = inPlace(doc, group);
  if (!repeat) return undefined;
  const { bounds } = repeat;
  if (!(kind in bounds)) bounds[kind] = measured(doc, repeat, kind);
  return bounds[kind];
}

function measured(doc: DocumentView, repeat: InPlace, kind: BoundsKind): Rect | null | undefined {
  const { matrices, leaves } = repeat;
  if (kind !== 'geometric' && kind !== 'reshaped') {
    if ((kind === 'visual' || kind === 'whole') && !matrices.every(isUpright)) return undefined;
    const area = sourceBounds(doc, repeat, kind);
    return (
      area && matrices.reduce<Rect | null>((all, m) => unionRect(all, transformRectBounds(area, m)), null)
    );
  }
  return turnedOutlineBounds(doc, leaves, matrices);
}

/** Maps a point on the instances to the corresponding points on the sources, topmost instance first. */
export function repeatPlacesAt(
  doc: DocumentView,
  group: Node,
  { x, y }: Point,
  tolerance: number,
): Point[] | undefined {
  const repeat = inPlace(doc, group);
  if (!repeat) return undefined;
  const area = sourceBounds(doc, repeat, 'painted');
  if (!area) return [];
  const { x: left, y: top, w, h } = inflateRect(area, tolerance);
  const places: Point[] = [];
  for (let i = repeat.matrices.length - 1; i >= 0; i--) {
    const place = applyMatrix(invertMatrix(repeat.matrices[i]), x, y);
    if (place.x >= left && place.x <= left + w && place.y >= top && place.y <= top + h) places.push(place);
  }
  return places;
}

function inPlace(doc: DocumentView, group: Node): InPlace | null {
  // Inside other live objects, copies are needed because they count toward the generation limit.
  if (doc instanceof VirtualDocument) return null;
  const version = doc.nodesVersion;
  const epoch = boundsVersion();
  const before = known.get(group);
  const isSame = before?.doc === doc && before.epoch === epoch;
  if (isSame && version !== undefined && before.version === version) return before.found;
  const below = recordsBelow(doc, group);
  if (isSame && sameItems(before.below, below)) {
    before.version = version;
    return before.found;
  }
  const found = look(doc, group);
  known.set(group, { doc, version, below, epoch, found });
  return found;
}

function look(doc: DocumentView, group: Node): InPlace | null {
  if (!isRepeat(group)) return null;
  const sources = childRecords(doc, group).filter(node => !node.hidden);
  const leaves: Node[] = [];
  if (!sources.every(source => collectTurnable(doc, source, leaves))) return null;
  const matrices = repeatTransforms(doc, group).map(matrix => matrix ?? IDENTITY_MATRIX);
  return matrices.length * leaves.length > generationLimit.nodes
    ? null
    : { sources, leaves, matrices, bounds: {} };
}

function sourceBounds(doc: DocumentView, { sources }: InPlace, kind: BoundsKind): Rect | null {
  return sources.reduce<Rect | null>((all, source) => unionRect(all, sharedBounds(doc, source, kind)), null);
}
