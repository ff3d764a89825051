import { geometricBounds } from '../../core/bounds/node-bounds';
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
import { blendKeyObjects, blendSpinePath, centerOf, isSpine, stationOf } from './blend-steps';

const PLAIN_SPINE = { fill: null, stroke: { type: 'solid', color: '#000000' }, strokeWidth: 1 } as const;

/** All of these change the document inside a transaction that the caller has opened. */

/** Joins objects by steps; answers the new group, which stands where the topmost stood. */
export function makeBlendGroup(
  editor: Editor,
  ids: readonly string[],
  options: Partial<BlendOptions> = {},
): string {
  const blend = createGroup([], { blend: { ...BLEND_DEFAULTS, ...options } });
  return gatherInto(editor, blend, editor.doc.sortByPaintOrder(ids));
}

/** Paints the spine of a blend that is no more as it was before. */
export function repaintSpines(doc: Document, blend: Node): void {
  for (const node of doc.children(blend.id)) if (isSpine(node)) repaintSpine(doc, node);
}

/** At the end of a step, does the same for spines that were taken out of their blend, or copied alone. */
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

/** Has the steps follow a path, onto which the objects move. It shows no longer, and an earlier spine goes. */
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

/** Has the first object change places with the last, the second with the last but one, and so on. */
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

/** Turns the stacking order round; objects and steps stay where they are. */
export function reverseBlendStack(doc: Document, id: string): void {
  const children = doc.children(id);
  const others = children.filter(node => !isSpine(node)).reverse();
  doc.update(id, { children: [...children.filter(isSpine), ...others].map(node => node.id) });
}

/** Makes the steps objects of their own between those that they join, and the blend an ordinary group. */
export function expandBlendGroup(doc: Document, id: string): Node | null {
  const blend = doc.get(id);
  if (blend?.type !== 'group') return null;
  const spine = blendSpinePath(doc, blend);
  // Its effects and its lines stay those of the group, which shows the same objects.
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
    // The objects themselves are there already.
    if (extra.has(item.id)) doc.importSubtree({ root: item.id, nodes: subtree(item) }, id, index);
    index++;
  }
  return doc.update(id, { blend: undefined });
}

function centerOfNode(doc: Document, node: Node): Point | null {
  const bounds = geometricBounds(doc, node);
  return bounds && centerOf(bounds);
}

function moveCenter(doc: Document, node: Node, wanted: (center: Point) => Point | null): void {
  const center = centerOfNode(doc, node);
  const place = center && wanted(center);
  if (place) transformNodes(doc, [node.id], translateMatrix(place.x - center.x, place.y - center.y));
}
