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

/** What is kept while one transaction changes the same nodes repeatedly. */
export interface Interaction {
  transaction: Transaction;
  /** Number of nodes that it had changed. */
  changes: number;
  /** Ids of paths shown in other colors, while the document hasn't changed yet. */
  repainted: ReadonlySet<string> | undefined;
  /** The changed containers. If a record differs, the paint order may have changed. */
  containers: Map<string, Node>;
  shown: ShownState;
  stretch: Stretch;
  /** Share of the whole paint order that the stretch takes. */
  share: number;
  pictures: SplitScene;
}

/**
 * Draws a frame of an open transaction by redrawing only the stretch of the paint order that it changes.
 * Returns the state for the next frame, or null if the change affects more and everything has to be drawn.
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
  // Artwork clipped to the artboards changes with them.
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
 * Returns the stretch from the lowest to the highest leaf that the transaction or a repaint changes. Returns
 * null if other artwork may look different, too, or if a leaf is outside the isolated object.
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
    // Text below flows around the node.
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
      // A live object is drawn as a whole at its own position. A clipping path affects everything that it
      // clips.
      if (artworkKindOf(up) || isClipping) from = Math.min(from, order.get(up.id) ?? from);
      else if (isComposited(up)) return null;
      inner = up;
    }
  }
  if (bare) return isolated ? null : stretchOnArtboards(doc, { order, from: to < 0 ? 0 : from, to });
  if (to < 0) return null;
  return { order, from, to: lastBlending(doc, order, to) };
}

/**
 * Whether a change of a container affects all of its contents. Moving artwork only changes its children list
 * and frame.
 */
function looksDifferent(before: Node | undefined, now: Node): boolean {
  return (
    !!before &&
    changedFieldNames(before, now).some(name => !['children', 'frameAngle', 'parent'].includes(name))
  );
}
