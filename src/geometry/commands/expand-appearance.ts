import type { Document } from '../../core/document/document';
import type { Node, NodePatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { expandLiveNode, standInGroup } from '../../core/live/expand-live';
import { isLiveNode } from '../../core/live/live-kinds';
import { hasPathEffectType } from '../../core/live/path-effect-registry';
import {
  effectSubpaths,
  groupSubpathsByPaint,
  hasPathEffects,
  type PaintedGroup,
} from '../../core/live/path-effects';
import { artworkSettled } from '../../core/live/settled-artwork';
import { isPathItem, type PathItem } from '../engine/engine-shapes';
import { type BuiltItem, groupItems, lookOf, nodesFromSubpaths, transactionsEnded } from '../engine/results';
import { replaceInPlace } from './edit-paths';
import { hasExpandableAppearance } from './expandable';

/** Turns what live objects and effects on outlines show into plain paths. */

/**
 * Resolves when nothing that these nodes show is provisional and no change of the document is open: from here on, until
 * the caller waits for something else, they can be expanded.
 */
export async function readyToExpand(doc: Document, ids: readonly string[]): Promise<void> {
  do {
    await transactionsEnded(doc);
    await artworkSettled(doc, ids);
  } while (doc.tx);
}

/**
 * Expands a node and all below it, inside an open transaction that follows `readyToExpand`. Answers the id of the node
 * that stands in its place now.
 */
export function expandAppearanceOf(doc: Document, id: string): string {
  const node = doc.get(id);
  if (!node) return id;
  if (isLiveNode(node)) {
    const expanded = expandLiveNode(doc, id);
    if (expanded && expanded.id !== id) return expandAppearanceOf(doc, expanded.id);
  }
  if (isPathItem(node)) return hasPathEffects(node) ? bakePathEffects(doc, node).id : id;
  for (const child of [...(node.children ?? [])]) expandAppearanceOf(doc, child);
  return id;
}

/** Makes the outlines that effects show a path's own. What isn't an outline, such as a shadow, stays an effect. */
export function bakePathEffects(doc: Document, node: PathItem): Node {
  const subpaths = effectSubpaths(doc, node);
  const effects = node.effects.filter(effect => !hasPathEffectType(effect.type));
  const painted = groupSubpathsByPaint(node, subpaths);
  if (!painted && node.type === 'path' && subpaths.length === 1) {
    const [{ anchors, closed }] = subpaths;
    return doc.update(node.id, { anchors, closed, effects, ...(node.shape && { shape: undefined }) })!;
  }
  const look = { ...lookOf(node), effects, ...(node.type === 'compound' && { fillRule: node.fillRule }) };
  const built = painted ? groupOfPaints(node, look, painted) : nodesFromSubpaths(subpaths, {}, look);
  // Effects may leave nothing to see; the object itself is better than nothing at all.
  if (!built) return node;
  return doc.get(replaceInPlace(doc, node, [built])[0])!;
}

/** A part for each paint. What the object has as a whole, such as its opacity, goes to the group around them. */
function groupOfPaints(node: Node, look: NodePatch, painted: readonly PaintedGroup[]): BuiltItem | null {
  const { opacityMask, isolate, knockout, graphicStyle, ...own } = look;
  const parts = painted.flatMap(({ style, subpaths }) => {
    const plain = subpaths.map(({ anchors, closed }) => ({ anchors, closed }));
    const alone: NodePatch = { name: '', effects: [], opacity: 1, blendMode: 'normal' };
    return nodesFromSubpaths(plain, {}, { ...own, ...alone, ...style }) ?? [];
  });
  const { id, children, ...whole } = standInGroup(node);
  return parts.length ? groupItems(parts, whole) : null;
}

/** Expands all selected objects that have something to expand, and selects what they have become. */
export async function expandAppearance(editor: Editor, label = 'Expand Appearance'): Promise<boolean> {
  const { doc } = editor;
  const selected = editor.topSelection();
  await readyToExpand(doc, selected);
  const ids = selected.filter(id => hasExpandableAppearance(doc, doc.get(id)));
  if (!ids.length) return false;
  doc.transact(label, () => editor.select(ids.map(id => expandAppearanceOf(doc, id))));
  return true;
}
