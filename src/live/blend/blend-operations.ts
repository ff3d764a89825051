import { geometricBounds } from '../../core/bounds/node-bounds';
import { rectCenter } from '../../core/bounds/rects';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { NodeStates } from '../../core/document/history';
import type { GroupNode, Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { drawnPathSampler } from '../../core/geometry/arc-length';
import { reverseAnchors } from '../../core/geometry/curves';
import { translateMatrix } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import { generateLiveStrictly } from '../../core/live/generate-live';
import { gatherInto, stopClipping } from '../../editing/operations/selected-objects';
import { BLEND_DEFAULTS, type BlendOptions, isBlend } from './blend-options';
import { blendKeyObjects, blendSpinePath, isSpine, stationOf } from './blend-steps';

const PLAIN_SPINE = { fill: null, stroke: { type: 'solid', color: '#000000' }, strokeWidth: 1 } as const;

/** The functions that change the document must run inside a transaction. */

/** Creates a blend from objects, at the position of the topmost one, and returns its id. */
export function makeBlendGroup(
  editor: Editor,
  ids: readonly string[],
  options: Partial<BlendOptions> = {},
): string {
  const blend = createGroup([], { blend: { ...BLEND_DEFAULTS, ...options } });
  return gatherInto(editor, blend, editor.doc.sortByPaintOrder(ids));
}

/** Restores the original paint of a blend's spine when the blend is released. */
export function repaintSpines(doc: Document, blend: Node): void {
  for (const node of doc.children(blend.id)) if (isSpine(node)) repaintSpine(doc, node);
}

/** At the end of a transaction, restores the paint of spines that were moved or copied out of their blend. */
export function repaintLoneSpines(doc: Document, before: NodeStates): void {
  for (const id of before.keys()) {
    const node = doc.get(id);
    if (node && isSpine(node) && !isBlend(doc.parentOf(id))) repaintSpine(doc, node);
  }
}

function repaintSpine(doc: Document, { id, spineStyle }: PathNode): void {
  const { fill = null, stroke = null, strokeWidth = 0 } = spineStyle ?? PLAIN_SPINE;
  doc.update(id, { fill, stroke, strokeWidth, blendSpine: undefined, spineStyle: undefined });
}

/** Makes a path the invisible spine of a blend and moves the objects onto it. Deletes the previous spine. */
export function replaceSpine(doc: Document, id: string, pathId: string): boolean {
  const blend = doc.get(id);
  const path = doc.get(pathId);
  if (blend?.type !== 'group' || path?.type !== 'path' || path.anchors.length < 2) return false;
  const old = blendSpinePath(doc, blend);
  if (old?.id === pathId) return true;
  if (old) doc.remove(old.id);
  const { fill = null, stroke = null, strokeWidth = 0 } = path;
  stopClipping(doc, pathId);
  doc.update(pathId, {
    blendSpine: true,
    spineStyle: { fill, stroke, strokeWidth },
    fill: null,
    stroke: null,
    shape: undefined,
  });
  doc.move(pathId, id, 0);
  const sampler = drawnPathSampler(path);
  const keys = blendKeyObjects(doc, doc.get(id)!);
  for (const [i, key] of keys.entries())
    moveCenter(doc, key, () => sampler.at(stationOf(i, keys.length, sampler.length)));
  return true;
}

/** Reverses the order of the objects along the spine: the first one swaps places with the last, and so on. */
export function reverseSpine(doc: Document, id: string): boolean {
  const blend = doc.get(id);
  const keys = blend ? blendKeyObjects(doc, blend) : [];
  if (!blend || keys.length < 2) return false;
  const spine = blendSpinePath(doc, blend);
  if (!spine) {
    const centers = keys.map(key => centerOfNode(doc, key));
    for (const [i, key] of keys.entries()) moveCenter(doc, key, () => centers[keys.length - 1 - i]);
    return true;
  }
  const reversed = reverseAnchors(spine.anchors);
  const [before, after] = [spine.anchors, reversed].map(anchors =>
    drawnPathSampler({ anchors, closed: spine.closed }),
  );
  doc.update(spine.id, { anchors: reversed, shape: undefined });
  for (const [i, key] of keys.entries()) {
    const station = stationOf(i, keys.length, before.length);
    const [from, to] = [before.at(station), after.at(station)];
    moveCenter(doc, key, center => ({ x: center.x + to.x - from.x, y: center.y + to.y - from.y }));
  }
  return true;
}

/** Reverses the stacking order without moving objects or steps. */
export function reverseBlendStack(doc: Document, id: string): void {
  const children = doc.children(id);
  const others = children.filter(node => !isSpine(node)).reverse();
  doc.update(id, { children: [...children.filter(isSpine), ...others].map(node => node.id) });
}

/** Converts a blend to a plain group, with the steps as separate objects. */
export function expandBlendGroup(doc: Document, id: string): Node | null {
  const blend = doc.get(id);
  if (blend?.type !== 'group') return null;
  const spine = blendSpinePath(doc, blend);
  // Generate the steps only: the effects and appearance stay with the group.
  const bare = { ...blend, appearance: undefined, effects: [] } as GroupNode;
  const { items, extra } = generateLiveStrictly(doc, bare);
  const subtree = (root: Node): Node[] => [
    { ...root, source: undefined } as Node,
    ...(root.children ?? []).flatMap(child => subtree(extra.get(child)!)),
  ];
  if (spine) doc.remove(spine.id);
  let index = 0;
  for (const item of items) {
    if (item.id === spine?.id) continue;
    // The original objects are already in the group.
    if (extra.has(item.id)) doc.importSubtree({ root: item.id, nodes: subtree(item) }, id, index);
    index++;
  }
  return doc.update(id, { blend: undefined });
}

function centerOfNode(doc: Document, node: Node): Point | null {
  const bounds = geometricBounds(doc, node);
  return bounds && rectCenter(bounds);
}

function moveCenter(doc: Document, node: Node, wanted: (center: Point) => Point | null): void {
  const center = centerOfNode(doc, node);
  const place = center && wanted(center);
  if (place) transformNodes(doc, [node.id], translateMatrix(place.x - center.x, place.y - center.y));
}
