import { paintsInPlace } from '../../core/bounds/paints-in-place';
import { hasAppearance, isPathOrCompound } from '../../core/document/appearance';
import { clipsItsGroup, UNSEEN_OF_CLIPPING_PATHS } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import { lastingFieldsOf, renamedTo } from '../../core/document/in-place-of';
import type { Node, NodePatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Subpath } from '../../core/geometry/types';
import { expandLiveNode } from '../../core/live/expand-live';
import { isLiveNode } from '../../core/live/live-kinds';
import { hasPathEffectType } from '../../core/live/path-effect-registry';
import {
  effectSubpaths,
  groupSubpathsByPaint,
  hasPathEffects,
  lacksEffect,
  type PaintedGroup,
} from '../../core/live/path-effects';
import { artworkSettled } from '../../core/live/settled-artwork';
import type { PathItem } from '../../editing/operations/engine-shapes';
import { dissolve } from '../../editing/operations/grouping';
import {
  type BuiltItem,
  groupItems,
  lookOf,
  nodesFromSubpaths,
  transactionsEnded,
} from '../../editing/operations/results';
import type { App } from '../../shell/app/app';
import { withGeometryBusy } from '../geometry-busy';
import type { ChosenObjects } from './chosen-objects';
import { dividedLook, fillRuleField } from './divided-look';
import { addToStep, liveGroupAround, replaceInPlace, type UndoStep } from './edit-paths';
import { hasExpandableAppearance } from './expandable';

/** Converts the appearance of live objects and path effects to plain paths. */

/**
 * Waits until the appearance of these nodes is final and no transaction is open. They can then be expanded,
 * as long as the caller doesn't await anything else.
 */
export async function readyToExpand(doc: Document, ids: readonly string[]): Promise<void> {
  do {
    await transactionsEnded(doc);
    await artworkSettled(doc, ids);
  } while (doc.tx);
}

/** Removes the invisible attributes of a clipping path and returns the node. */
function withoutUnseen(doc: Document, node: Node): Node {
  const unseen = Object.keys(UNSEEN_OF_CLIPPING_PATHS) as (keyof typeof UNSEEN_OF_CLIPPING_PATHS)[];
  if (!isPathOrCompound(node) || !unseen.some(key => node[key]) || !clipsItsGroup(doc, node.id)) return node;
  return doc.update(node.id, UNSEEN_OF_CLIPPING_PATHS)!;
}

/**
 * Expands a node and its descendants. Must run inside a transaction, after `readyToExpand`. Returns the id of
 * the result, normally that of the node.
 */
export function expandAppearanceOf(doc: Document, id: string): string {
  const found = doc.get(id);
  if (!found) return id;
  const node = withoutUnseen(doc, found);
  const expanded = expandLive(doc, id);
  // The result of a live object may have effects of its own. A live object with an empty result stays
  // unchanged.
  if (expanded && expanded !== node) return expandAppearanceOf(doc, expanded.id);
  if (isPathOrCompound(node)) return hasPathEffects(node) ? bakePathEffects(doc, node).id : id;
  for (const child of [...(node.children ?? [])]) expandAppearanceOf(doc, child);
  return id;
}

/**
 * Replaces a live object with its generated artwork, under the same conditions as `expandAppearanceOf`.
 * Returns null for other nodes and for a group whose effect has failed, which will be retried.
 */
export function expandLive(doc: Document, id: string): Node | null {
  const node = doc.get(id);
  if (!node || lacksEffect(node)) return null;
  const plain = withoutUnseen(doc, node);
  if (plain !== node) return plain;
  const expanded = expandLiveNode(doc, id);
  const made = expanded && unwrapped(doc, expanded.id);
  return made && made.id !== id ? renamedTo(doc, id, made) : made;
}

/**
 * Removes groups that contain a single object and add nothing to it, starting at a node. Returns the node
 * that remains.
 */
export function unwrapped(doc: Document, id: string): Node {
  const node = doc.get(id)!;
  if (node.type !== 'group' || node.children.length !== 1) return node;
  const [only] = doc.children(id);
  if (isBare(node)) {
    dissolve(doc, [id]);
    if (node.name && !only.name) doc.update(only.id, { name: node.name });
    return unwrapped(doc, only.id);
  }
  if (node.clip || !isBare(only)) return node;
  dissolve(doc, [only.id]);
  return unwrapped(doc, id);
}

/** Returns whether a node is a group without any attributes of its own. */
function isBare(node: Node): boolean {
  if (node.type !== 'group' || node.clip || isLiveNode(node)) return false;
  if (Object.keys(lastingFieldsOf(node)).length) return false;
  const { opacity = 1, blendMode = 'normal', effects = [], opacityMask, isolate, knockout } = node;
  return opacity === 1 && blendMode === 'normal' && !effects.length && !opacityMask && !isolate && !knockout;
}

/**
 * Replaces a path's outlines with the result of its path effects. Other effects, such as shadows, are kept.
 * If an effect has failed, nothing changes.
 */
function bakePathEffects(doc: Document, node: PathItem): Node {
  const subpaths = effectSubpaths(doc, node);
  if (lacksEffect(node)) return node;
  const effects = node.effects.filter(effect => !hasPathEffectType(effect.type));
  const paints = paintsInPlace(doc, node);
  // A clipping path has no visible paint and must stay a single path.
  const painted = clipsItsGroup(doc, node.id) ? null : groupSubpathsByPaint(paints, subpaths);
  if (!painted && node.type === 'path' && subpaths.length === 1) {
    const [{ anchors, closed }] = subpaths;
    return doc.update(node.id, {
      ...paints,
      anchors,
      closed,
      effects,
      ...(node.shape && { shape: undefined }),
    })!;
  }
  const look = { ...lookOf(node), ...fillRuleField(node), ...paints, effects };
  const built = painted
    ? groupOfPaints(node, paints, painted)
    : nodesFromSubpaths(subpaths.map(plainOutline), {}, look);
  // If the effects leave nothing visible, keep the original object.
  if (!built) return node;
  return doc.get(replaceInPlace(doc, node, [built])[0])!;
}

/** Creates a part for each paint, in a group with the attributes of the whole object, such as opacity. */
function groupOfPaints(
  node: PathItem,
  paints: NodePatch,
  painted: readonly PaintedGroup[],
): BuiltItem | null {
  const { whole, part } = dividedLook(node);
  const parts = painted.flatMap(({ style, subpaths }) => {
    return nodesFromSubpaths(subpaths.map(plainOutline), {}, { ...part, ...paints, ...style }) ?? [];
  });
  return parts.length ? groupItems(parts, whole) : null;
}

const plainOutline = ({ anchors, closed }: Subpath): Subpath => ({ anchors, closed });

/**
 * Expands all selected objects that can be expanded. Selects the results, unless the user has changed the
 * selection.
 */
export async function expandAppearance(editor: Editor): Promise<boolean> {
  const { doc, selectionChanges } = editor;
  const selected = editor.topSelection();
  await readyToExpand(doc, selected);
  const ids = selected.filter(id => hasExpandableAppearance(doc, doc.get(id)));
  if (!ids.length) return false;
  doc.transact('Expand Appearance', () => {
    const hasNewSelection = editor.selectionChanges !== selectionChanges;
    const expanded = ids.map(id => expandAppearanceOf(doc, id));
    if (!hasNewSelection) editor.select(expanded);
  });
  return true;
}

/**
 * Expands the chosen objects with generated artwork that match `isWanted`, because only plain paths have a
 * fill and stroke that can be converted. Returns the ids of the results.
 */
export async function expandLooks(
  app: App,
  editor: Editor,
  step: UndoStep,
  isWanted: (node: Node) => boolean,
  chosen: ChosenObjects,
): Promise<string[]> {
  const { doc } = editor;
  const generated = () => {
    const top = chosen.top.flatMap(id => doc.get(id) ?? []);
    const isChosen = (node: Node) => top.includes(node);
    const paths = chosen.paths().filter(isWanted);
    // Expand the whole live group: a path inside it is only the source of the artwork.
    const seen = paths.map(path => liveGroupAround(doc, path, isChosen) ?? path);
    const nodes = [
      ...top.filter(node => hasAppearance(node) && isWanted(node)),
      ...seen.filter(node => hasExpandableAppearance(doc, node)),
    ];
    return [...new Set(nodes.map(({ id }) => id))];
  };
  if (!generated().length) return [];
  await withGeometryBusy(app, step.label, () => readyToExpand(doc, generated()));
  let expanded: string[] = [];
  addToStep(doc, step, () => {
    const before = chosen.top;
    const ids = generated();
    expanded = ids.map(id => expandAppearanceOf(doc, id));
    const after = new Set(ids);
    chosen.become([...before.filter(id => !after.has(id)), ...expanded]);
  });
  return expanded;
}
