import type { DocumentTree } from '../document/document-tree';
import { childRecords, type DocumentView, untilChanged } from '../document/document-view';
import type { Effect, Node } from '../document/node';
import { isInstance } from '../document/symbol-records';
import { generateLive, type LiveResult } from '../live/generate-live';
import { artworkKindOf } from '../live/live-kinds';
import { blendOperation, hasBlendMode, isBlended } from './blend-modes';
import { liesBeneath } from './effect-table';
import { activeRasterEffects } from './raster-effects';

/**
 * Whether the contents of a container only look right together, so that none of them can be drawn or moved as
 * a separate picture. All code must use this function to decide that. Groups that merely clip don't count,
 * since each object can be clipped separately.
 */
export function isComposited(node: Node): boolean {
  return (
    hasOwnLayer(node) ||
    (node.type === 'group' && !!node.maskEdit) ||
    // While a pattern is edited, its artwork is drawn repeatedly.
    (node.type === 'layer' && (!!node.appearance?.length || carries(node, 'pattern'))) ||
    artworkKindOf(node) !== null
  );
}

/**
 * Whether a container is drawn on a layer of its own, so that its contents don't blend with what is below it.
 */
function hasOwnLayer(node: Node): boolean {
  return (
    isBlended(node) ||
    !!node.isolate ||
    !!node.knockout ||
    !!node.opacityMask ||
    activeRasterEffects(node) !== null
  );
}

/**
 * Returns the paint order index where the highest artwork above `place` ends that blends with what is below
 * it. Such artwork can't be drawn as a separate picture, which would contain nothing to blend with.
 */
export function lastBlending(doc: DocumentTree, order: ReadonlyMap<string, number>, place: number): number {
  let last = place;
  doc.walk(node => {
    if (node.hidden) return false;
    if (!blends(node) && !artworkBlends(doc, node)) return !hasOwnLayer(node);
    let end = node;
    while (end.children?.length) {
      const child = doc.get(end.children[end.children.length - 1]);
      if (!child) break;
      end = child;
    }
    last = Math.max(last, order.get(end.id) ?? last);
    return false;
  });
  return last;
}

/**
 * Whether anything in a container blends with what is below the container, provided that the container has no
 * layer of its own.
 */
export function holdsBlending(doc: DocumentView, container: Node): boolean {
  return childRecords(doc, container).some(
    child =>
      !child.hidden &&
      (blends(child) || artworkBlends(doc, child) || (!hasOwnLayer(child) && holdsBlending(doc, child))),
  );
}

/** Reads a field that a feature of a higher floor has added to nodes. */
export function carries(node: Node, field: string): boolean {
  return !!(node as unknown as Record<string, unknown>)[field];
}

/** Whether a node, one of its fills or strokes, or their shadows blend with what is below the node. */
function blends(node: Node): boolean {
  if (node.overprintFill || node.overprintStroke) return true;
  return [node, ...(node.appearance ?? [])].some(
    look => hasBlendMode(look) || !!look.effects?.some(blendsBeneath),
  );
}

/** Whether the generated artwork of a node blends with what is below it, such as a shadow in a symbol. */
function artworkBlends(doc: DocumentView, node: Node): boolean {
  if (isInstance(node))
    return symbolBlends(doc, node.symbol) || (!!node.style && blends({ ...node, ...node.style } as Node));
  const kind = node.children ? null : artworkKindOf(node);
  // Kinds that know their reach, such as brush strokes, are only generated when they are in view.
  if (!kind || kind.reach) return false;
  const made = generateLive(doc, node);
  const result = made.moved?.from ?? made;
  let answer = blending.get(result);
  if (answer === undefined) {
    answer = result.items.some(item => showsBlending(result.vdoc, item));
    blending.set(result, answer);
  }
  return answer;
}

const blending = new WeakMap<LiveResult, boolean>();

const answersForSymbols = untilChanged(() => new Map<string, boolean>());

/** Cached for all instances of a symbol, since generating the artwork of hundreds would delay a drag. */
function symbolBlends(doc: DocumentView, id: string): boolean {
  const answers = answersForSymbols(doc);
  let answer = answers.get(id);
  if (answer === undefined) {
    // Prevents endless recursion if a symbol contains itself.
    answers.set(id, false);
    const symbol = doc.get(id);
    answer = !!symbol && childRecords(doc, symbol).some(child => showsBlending(doc, child));
    answers.set(id, answer);
  }
  return answer;
}

function showsBlending(doc: DocumentView, node: Node): boolean {
  if (node.hidden) return false;
  if (blends(node)) return true;
  if (hasOwnLayer(node)) return false;
  return artworkBlends(doc, node) || childRecords(doc, node).some(child => showsBlending(doc, child));
}

/**
 * Whether a shadow or glow blends with what is below. Black shadows look the same with and without
 * `multiply`.
 */
function blendsBeneath(effect: Effect): boolean {
  const { mode, color, shadowFrom } = effect;
  if (effect.hidden || !liesBeneath(effect) || typeof mode !== 'string') return false;
  const isBlack = mode === 'multiply' && color === '#000000' && shadowFrom !== 'darkness';
  return blendOperation(mode) !== 'source-over' && !isBlack;
}
