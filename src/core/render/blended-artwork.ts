import type { DocumentTree } from '../document/document-tree';
import { childRecords, type DocumentView } from '../document/document-view';
import type { Effect, Node } from '../document/node';
import { isInstance } from '../document/symbol-records';
import { generateLive, type LiveResult } from '../live/generate-live';
import { artworkKindOf } from '../live/live-kinds';
import { blendOperation } from './blend-modes';
import { liesBeneath } from './effect-table';
import { activeRasterEffects } from './raster-effects';

/**
 * Whether what is in a container only shows together: none of its objects can be drawn, or moved as a picture, apart
 * from the others. This is the one place that says so. What a group merely clips can be drawn apart, clipped each time.
 */
export function isComposited(node: Node): boolean {
  return (
    hasOwnLayer(node) ||
    (node.type === 'group' && !!node.maskEdit) ||
    // The artwork of a pattern is repeated while it is edited.
    (node.type === 'layer' && (!!node.appearance?.length || carries(node, 'pattern'))) ||
    artworkKindOf(node) !== null
  );
}

/** Whether a container is drawn on a layer of its own: what is in it doesn't blend with what lies beneath. */
function hasOwnLayer(node: Node): boolean {
  return (
    (node.opacity ?? 1) < 1 ||
    blendOperation(node.blendMode) !== 'source-over' ||
    !!node.isolate ||
    !!node.knockout ||
    !!node.opacityMask ||
    activeRasterEffects(node) !== null
  );
}

/**
 * The end of the highest artwork above `place` that blends with what lies beneath it: on a picture of its own it would
 * have nothing to blend with.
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

/** Whether something in a container blends with what lies beneath the container, if that lets it. */
export function holdsBlending(doc: DocumentView, container: Node): boolean {
  return childRecords(doc, container).some(
    child =>
      !child.hidden &&
      (blends(child) || artworkBlends(doc, child) || (!hasOwnLayer(child) && holdsBlending(doc, child))),
  );
}

/** Reads a field that a feature above this floor keeps on nodes. */
export function carries(node: Node, field: string): boolean {
  return !!(node as unknown as Record<string, unknown>)[field];
}

/** Whether a node, or a fill or stroke of its stack, blends with what lies beneath the node, or their shadows do. */
function blends(node: Node): boolean {
  if (node.overprintFill || node.overprintStroke) return true;
  return [node, ...(node.appearance ?? [])].some(
    ({ blendMode, effects }) => blendOperation(blendMode) !== 'source-over' || !!effects?.some(blendsBeneath),
  );
}

/** Whether something in the artwork that stands for a node blends with what lies beneath, such as a shadow in a symbol. */
function artworkBlends(doc: DocumentView, node: Node): boolean {
  if (isInstance(node))
    return symbolBlends(doc, node.symbol) || (!!node.style && blends({ ...node, ...node.style } as Node));
  const kind = node.children ? null : artworkKindOf(node);
  // What tells its reach, as strokes of brushes do, is generated only where it is in sight.
  if (!kind || kind.reach) return false;
  const made = generateLive(doc, node);
  const result = made.moved?.from ?? made;
  let answer = blending.get(result);
  if (answer === undefined) {
    answer = result.items.some(item => showsBlending(result.vdoc ?? doc, item));
    blending.set(result, answer);
  }
  return answer;
}

const blending = new WeakMap<LiveResult, boolean>();

const symbols = new WeakMap<DocumentView, { version: number | undefined; answers: Map<string, boolean> }>();

/** The same for all instances of a symbol: making the artwork of hundreds only to ask it would hold up a drag. */
function symbolBlends(doc: DocumentView, id: string): boolean {
  const version = doc.nodesVersion;
  let known = symbols.get(doc);
  if (!known || version === undefined || known.version !== version)
    symbols.set(doc, (known = { version, answers: new Map() }));
  const { answers } = known;
  let answer = answers.get(id);
  if (answer === undefined) {
    // A symbol that holds itself is asked once.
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

/** A black shadow darkens what lies beneath it, multiplied or not. */
function blendsBeneath(effect: Effect): boolean {
  const { mode, color, shadowFrom } = effect;
  if (effect.hidden || !liesBeneath(effect) || typeof mode !== 'string') return false;
  const isBlack = mode === 'multiply' && color === '#000000' && shadowFrom !== 'darkness';
  return blendOperation(mode) !== 'source-over' && !isBlack;
}
