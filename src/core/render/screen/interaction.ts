import { clippingPathId } from '../../document/clipping-path';
import type { Document } from '../../document/document';
import type { Transaction } from '../../document/history';
import type { Node } from '../../document/node';
import { changedFieldNames } from '../../document/record-fields';
import { artworkKindOf } from '../../live/live-kinds';
import { carries, isComposited, lastBlending } from '../blended-artwork';
import { dependentsOf } from '../child-table';
import type { ScratchBitmaps } from '../scratch-bitmaps';
import { dimsIsolation, firstClip, type Scene } from './scene';
import {
  changesOnlyGround,
  composeSplitScene,
  drawStretchLeaves,
  isSameState,
  type ShownState,
  type SplitScene,
  type Stretch,
  shownState,
  splitScene,
  stretchOnArtboards,
} from './split-scene';

/** What is kept while one transaction changes the same nodes again and again. */
export interface Interaction {
  transaction: Transaction;
  /** How many nodes it had changed. */
  changes: number;
  /** What was shown in other colours, which the document gets later. */
  repainted: ReadonlySet<string> | undefined;
  /** The changed containers: another record may mean another order of painting. */
  containers: Map<string, Node>;
  shown: ShownState;
  stretch: Stretch;
  /** Which part of all artwork the stretch is. */
  share: number;
  pictures: SplitScene;
}

/**
 * Draws a frame of an open transaction: only the stretch of the paint order that it changes is drawn anew. Answers
 * what the next frame needs, or null when the change reaches further, so that everything has to be drawn.
 */
export function drawInteraction(
  context: CanvasRenderingContext2D,
  scene: Scene,
  bitmaps: ScratchBitmaps,
  known: Interaction | null,
): Interaction | null {
  const { doc, repaint } = scene.editor;
  const transaction = doc.tx;
  if (!transaction) return null;
  const repainted = repaint?.ids;
  const bare = changesOnlyGround(doc);
  // Artwork that is clipped by the artboards changes with them.
  if (bare && firstClip(scene.editor)) return null;
  const shown = shownState(context, scene.editor);
  let interaction = known;
  const stands =
    interaction?.transaction === transaction &&
    interaction.changes === transaction.changed.size &&
    interaction.repainted === repainted &&
    isSameState(interaction.shown, shown) &&
    interaction.pictures.bare === bare &&
    [...interaction.containers].every(([id, record]) => doc.get(id) === record);
  if (!stands) {
    const isolated = dimsIsolation(scene.editor) ? scene.editor.isolation : null;
    const stretch = changedStretch(doc, transaction, isolated, bare, repainted);
    if (!stretch) return null;
    const containers = [...transaction.changed].flatMap(id => {
      const node = doc.get(id);
      return node?.children && !(bare && id === 'root') ? [[id, node] as const] : [];
    });
    interaction = {
      transaction,
      changes: transaction.changed.size,
      repainted,
      containers: new Map(containers),
      shown,
      stretch,
      share: (stretch.to - stretch.from) / stretch.order.size,
      pictures: splitScene(scene, bitmaps, '', stretch, { bare }),
    };
  }
  const { pictures, stretch } = interaction!;
  composeSplitScene(context, scene, pictures, () => drawStretchLeaves(context, scene, stretch));
  return interaction;
}

/**
 * From the lowest to the highest leaf that the transaction changes, or that is shown in another colour; null when more than
 * these may look different, or when one of them lies outside of what is isolated.
 */
function changedStretch(
  doc: Document,
  transaction: Transaction,
  isolated: string | null,
  bare: boolean,
  repainted: Iterable<string> = [],
): Stretch | null {
  const order = doc.paintOrder();
  const leaves = dependentsOf(doc, transaction.changed);
  for (const id of repainted) leaves.push(doc.get(id)!);
  for (const id of transaction.changed) {
    const node = doc.get(id);
    if (!node || (bare && id === 'root')) continue;
    if (node.type === 'root' || node.type === 'layer' || node.type === 'group') {
      if (looksDifferent(transaction.before.get(id), node)) return null;
      continue;
    }
    if (carries(node, 'threadNext') || carries(node, 'threadPrev')) return null;
    // Text below flows around it.
    if (
      [node, transaction.before.get(id), ...doc.ancestors(id)].some(each => each && carries(each, 'textWrap'))
    )
      return null;
    const parent = doc.parentOf(id);
    leaves.push(parent?.type === 'compound' ? parent : node);
  }
  let from = Number.POSITIVE_INFINITY;
  let to = -1;
  for (const leaf of leaves) {
    const place = order.get(leaf.id);
    if (place === undefined) return null;
    from = Math.min(from, place);
    to = Math.max(to, place);
    if (isolated && leaf.id !== isolated && !doc.ancestors(leaf.id).some(({ id }) => id === isolated))
      return null;
    let inner = leaf;
    for (let up = doc.parentOf(leaf.id); up && up.type !== 'root'; up = doc.parentOf(up.id)) {
      const isClipping = clippingPathId(up) === inner.id;
      // A live object is drawn as a whole, at its own place; a clipping path shows on all that it clips.
      if (artworkKindOf(up) || isClipping) from = Math.min(from, order.get(up.id) ?? from);
      else if (isComposited(up)) return null;
      inner = up;
    }
  }
  if (bare) return isolated ? null : stretchOnArtboards(doc, { order, from: to < 0 ? 0 : from, to });
  if (to < 0) return null;
  return { order, from, to: lastBlending(doc, order, to) };
}

/** Moving artwork changes a group's list of children and its frame; anything else shows on all that it holds. */
function looksDifferent(before: Node | undefined, now: Node): boolean {
  return (
    !!before &&
    changedFieldNames(before, now).some(name => !['children', 'frameAngle', 'parent'].includes(name))
  );
}
