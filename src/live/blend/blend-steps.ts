import { clamp, lerp } from '../../base/numbers';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { rectCenter } from '../../core/bounds/rects';
import { transformNode } from '../../core/bounds/transform-nodes';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node, PathNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { type ArcLengthSampler, drawnPathSampler } from '../../core/geometry/arc-length';
import { multiplyMatrix, rotateMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { VirtualDocument } from '../../core/live/virtual-document';
import { hexToRgb } from '../../engines/paint/color';
import { swatchMatchKey } from '../../engines/paint/paint';
import {
  applyEasing,
  type BlendOptions,
  blendOptionsOf,
  MAX_BLEND_STEPS,
  MIN_BLEND_DISTANCE,
} from './blend-options';
import { nodeInterpolator } from './interpolate-node';

/** More steps wouldn't add visible colors between two colors. */
const MAX_SMOOTH_STEPS = 256;

/** Returns the spine of a blend. */
export function blendSpinePath(doc: DocumentView, blend: Node): PathNode | null {
  return (
    childRecords(doc, blend)
      .filter(isSpine)
      .find(({ anchors }) => anchors.length >= 2) ?? null
  );
}

export function isSpine(node: Node): node is PathNode {
  return node.type === 'path' && !!node.blendSpine;
}

/** Returns the objects that are blended, from bottom to top. */
export function blendKeyObjects(doc: DocumentView, blend: Node): Node[] {
  return childRecords(doc, blend).filter(node => !node.hidden && !isSpine(node));
}

/** Generates the children of a blend, each followed by the steps to the next one. */
export function generateBlend(doc: DocumentView, blend: Node): GeneratedArtwork {
  const { runs, extra } = blendSteps(doc, blend);
  return { items: blend.children!.flatMap(id => [id, ...(runs.get(id) ?? [])]), extra };
}

/** Returns the steps by the id of the object before them, and all generated nodes. */
function blendSteps(doc: DocumentView, blend: Node): { runs: Map<string, Node[]>; extra: Map<string, Node> } {
  const options = blendOptionsOf(blend);
  const keys = blendKeyObjects(doc, blend);
  const spine = blendSpinePath(doc, blend);
  const sampler = spine && drawnPathSampler(spine);
  const extra = new Map<string, Node>();
  const view = new VirtualDocument(doc, extra);
  const runs = new Map<string, Node[]>();
  for (let i = 0; i < keys.length - 1; i++) {
    const [a, b] = [keys[i], keys[i + 1]];
    const way = sampler?.length ? spineWay(doc, sampler, a, b, i, keys.length, options) : null;
    const count = blendStepCount(doc, options, a, b, way?.length);
    const between = nodeInterpolator(doc, a, b, options.colorMode);
    const steps: Node[] = [];
    for (let j = 1; j <= count; j++) {
      const even = j / (count + 1);
      const t = applyEasing(even, options.easing, options.easeAmount);
      let step = { ...between(t, options.easeColor ? t : even, extra), parent: blend.id } as Node;
      if (way?.matrixAt) step = transformBlendStep(view, step, way.matrixAt(t), extra);
      extra.set(step.id, step);
      steps.push(step);
    }
    runs.set(a.id, steps);
  }
  return { runs, extra };
}

/** Returns the number of steps between two objects. `spineDistance` is their distance along the spine. */
export function blendStepCount(
  doc: DocumentView,
  blend: Partial<BlendOptions>,
  a: Node,
  b: Node,
  spineDistance?: number,
): number {
  const { spacing, steps, distance } = blendOptionsOf({ type: 'group', blend } as Node);
  if (spacing === 'steps') return wholeBetween(steps, MAX_BLEND_STEPS);
  const [from, to] = [geometricBounds(doc, a), geometricBounds(doc, b)];
  if (!from || !to) return 1;
  if (spacing === 'distance') {
    const [p, q] = [rectCenter(from), rectCenter(to)];
    const way = spineDistance ?? Math.hypot(q.x - p.x, q.y - p.y);
    return wholeBetween(way / Math.max(MIN_BLEND_DISTANCE, distance) - 1, MAX_BLEND_STEPS);
  }
  const [first, last] = [firstLeaf(doc, a), firstLeaf(doc, b)];
  const colors = Math.max(
    solidPaintDistance(first?.fill, last?.fill),
    solidPaintDistance(first?.stroke, last?.stroke),
  );
  if (colors > 0) return wholeBetween(colors, MAX_SMOOTH_STEPS);
  const moves = [from.x - to.x, from.y - to.y, from.x + from.w - to.x - to.w, from.y + from.h - to.y - to.h];
  return wholeBetween(Math.max(...moves.map(Math.abs)) / 2, MAX_SMOOTH_STEPS);
}

/** Returns the position of an object on the spine, as a distance from its start. */
export function stationOf(index: number, count: number, length: number): number {
  return count > 1 ? (index / (count - 1)) * length : 0;
}

/**
 * Returns the length of the spine between two objects, and the matrix that moves a step from the straight
 * line between them to the spine.
 */
function spineWay(
  doc: DocumentView,
  spine: ArcLengthSampler,
  a: Node,
  b: Node,
  index: number,
  count: number,
  { orientation }: BlendOptions,
): { length: number; matrixAt: ((t: number) => Matrix) | null } {
  const [start, end] = [stationOf(index, count, spine.length), stationOf(index + 1, count, spine.length)];
  const [boundsA, boundsB] = [geometricBounds(doc, a), geometricBounds(doc, b)];
  if (!boundsA || !boundsB) return { length: end - start, matrixAt: null };
  const [p, q] = [rectCenter(boundsA), rectCenter(boundsB)];
  const [u, v] = [spine.at(start), spine.at(end)];
  const turn = angleDelta(u.angle, v.angle);
  return {
    length: end - start,
    matrixAt(t) {
      const place = spine.at(lerp(start, end, t));
      // The objects keep their distance from the spine, so interpolate it for the steps.
      const x = place.x + lerp(p.x - u.x, q.x - v.x, t);
      const y = place.y + lerp(p.y - u.y, q.y - v.y, t);
      const move = translateMatrix(x - lerp(p.x, q.x, t), y - lerp(p.y, q.y, t));
      if (orientation !== 'path') return move;
      const angle = place.angle - (u.angle + turn * t);
      return multiplyMatrix(rotateMatrix((angle * 180) / Math.PI, x, y), move);
    },
  };
}

function transformBlendStep(view: DocumentView, step: Node, matrix: Matrix, extra: Map<string, Node>): Node {
  extra.set(step.id, step);
  let moved = step;
  for (const [id, patch] of transformNode(view, step, matrix)) {
    const node = { ...extra.get(id)!, ...patch } as Node;
    extra.set(id, node);
    if (id === step.id) moved = node;
  }
  return moved;
}

/** Returns the smaller angle between two directions, in radians. */
function angleDelta(from: number, to: number): number {
  return Math.atan2(Math.sin(to - from), Math.cos(to - from));
}

function wholeBetween(value: number, max: number): number {
  return clamp(Math.round(value) || 1, 1, max);
}

function firstLeaf(doc: DocumentView, node: Node): Node | undefined {
  let leaf: Node | undefined = node;
  while (leaf?.type === 'group' || leaf?.type === 'layer') leaf = doc.get(leaf.children[0]);
  return leaf;
}

/** Returns the difference between two solid colors, from 0 to 255, or -1 if the paints can't be compared. */
function solidPaintDistance(a: Paint | null | undefined, b: Paint | null | undefined): number {
  if (a?.type === 'solid' && b?.type === 'solid') {
    const [p, q] = [hexToRgb(a.color), hexToRgb(b.color)];
    return Math.max(Math.abs(p.r - q.r), Math.abs(p.g - q.g), Math.abs(p.b - q.b));
  }
  return a && b ? (swatchMatchKey(a) === swatchMatchKey(b) ? 0 : -1) : a || b ? -1 : 0;
}
