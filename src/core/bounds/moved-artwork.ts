import { sameItems } from '../../base/equal';
import type { DocumentView } from '../document/document-view';
import type { Effect, Node } from '../document/node';
import { applyMatrix, rotateMatrix, translateMatrix } from '../geometry/matrix';
import type { Point } from '../geometry/types';
import { earlierArtwork, type Generated, type LiveResult } from '../live/generate-live';
import type { GenerationCount } from '../live/generation-count';
import { dependsOnPlace } from '../live/live-kinds';
import { VirtualDocument } from '../live/virtual-document';
import { seesPlace } from '../render/raster-effects';
import { type Patches, transformNode } from './transform-nodes';

/**
 * Reuses the last artwork of live objects that were only moved, grouped or restored by undo. To find out, it
 * moves the earlier records in the same way and compares the result, so it doesn't matter who has moved them.
 */
earlierArtwork.movedTo = (before, now, doc) => {
  const { node } = now;
  if (before.result.error || before.below.length !== now.below.length || !sameDependences(before, now))
    return null;
  const from = [before.node, ...before.below];
  const to = [node, ...now.below];
  const way = commonWay(from, to);
  // The layout of area and path text also depends on its surroundings.
  if (!way || to.some(node => node.type === 'text' && node.kind !== 'point')) return null;
  if (!way.x && !way.y)
    return isSameArtwork(from, to) && standsAlone(doc, before.result) ? artworkIn(doc, before) : null;
  if (to.some(goesByPlace) || !standsAlone(doc, before.result) || leansOnOthers(doc, now)) return null;
  const earlier = new VirtualDocument(doc, new Map(from.map(record => [record.id, record])));
  const patches = transformNode(earlier, before.node, translateMatrix(way.x, way.y));
  return isSameArtwork(from, to, patches)
    ? new MovedArtwork(doc, artworkIn(doc, before), way, before.count)
    : null;
};

/** Returns the same artwork for another view of the document, such as one with smaller images. */
function artworkIn(doc: DocumentView, { doc: home, result, count }: Generated): LiveResult {
  if (home === doc) return result;
  const { moved } = result;
  if (moved) return new MovedArtwork(doc, viewedIn(doc, moved.from, count), moved, count);
  return viewedIn(doc, result, count);
}

function viewedIn(
  doc: DocumentView,
  { items, extra }: Pick<LiveResult, 'items' | 'extra'>,
  count: GenerationCount,
): LiveResult {
  const vdoc = new VirtualDocument(doc, extra);
  vdoc.count = count;
  vdoc.complete = true;
  return { items, vdoc, extra };
}

/** Artwork at the new position of its object. Its records are only moved when they are requested. */
class MovedArtwork implements LiveResult {
  readonly moved: NonNullable<LiveResult['moved']>;
  private readonly doc: DocumentView;
  private readonly count: GenerationCount;
  private made: Pick<LiveResult, 'items' | 'vdoc' | 'extra'> | null = null;

  constructor(doc: DocumentView, from: LiveResult, { x, y }: Point, count: GenerationCount) {
    this.doc = doc;
    this.count = count;
    // Add up the distance from the original position, so that many small steps don't accumulate rounding
    // errors.
    const { moved } = from;
    this.moved = moved ? { from: moved.from, x: moved.x + x, y: moved.y + y } : { from, x, y };
  }

  get items() {
    return this.records().items;
  }

  get vdoc() {
    return this.records().vdoc;
  }

  get extra() {
    return this.records().extra;
  }

  private records() {
    if (this.made) return this.made;
    const { from, x, y } = this.moved;
    const matrix = translateMatrix(x, y);
    const patches: Patches = new Map();
    for (const item of from.items) transformNode(from.vdoc, item, matrix, {}, patches);
    const moved = (node: Node) => {
      const effects = movedFrames(node.effects, this.moved);
      return { ...node, ...patches.get(node.id), ...(effects && { effects }) } as Node;
    };
    const extra = new Map(Array.from(from.extra, ([id, node]) => [id, moved(node)]));
    const items = from.items.map(({ id }) => extra.get(id)!);
    this.made = viewedIn(this.doc, { items, extra }, this.count);
    return this.made;
  }
}

/**
 * Moves the frames stored in effects of generated records. Their coordinates are along the rotated axes of
 * the object.
 */
function movedFrames(effects: readonly Effect[] | undefined, { x, y }: Point): Effect[] | undefined {
  if (!effects?.some(({ frame }) => frame)) return undefined;
  return effects.map(effect => {
    const { frame } = effect;
    if (!frame) return effect;
    const way = applyMatrix(rotateMatrix(-(frame.angle ?? 0)), x, y);
    return { ...effect, frame: { ...frame, x: frame.x + way.x, y: frame.y + way.y } };
  });
}

const OUTLINED: ReadonlySet<string> = new Set(['path', 'compound', 'group']);
const alone = new WeakMap<LiveResult, boolean>();

/**
 * Whether artwork only consists of generated nodes that can be moved. Nodes of the document that it shows
 * have already moved.
 */
function standsAlone(doc: DocumentView, result: LiveResult): boolean {
  const artwork = result.moved?.from ?? result;
  let answer = alone.get(artwork);
  if (answer === undefined) {
    const { extra } = artwork;
    const isGenerated = (id: string): boolean => {
      const node = extra.get(id);
      return (
        !!node &&
        ('transform' in node || OUTLINED.has(node.type)) &&
        ![node, ...(node.appearance ?? [])].some(({ effects }) => effects?.some(seesPlace)) &&
        (node.children ?? []).every(isGenerated)
      );
    };
    answer = artwork.items.every(
      item => extra.get(item.id) === item && !doc.has(item.id) && isGenerated(item.id),
    );
    alone.set(artwork, answer);
  }
  return answer;
}

function sameDependences(before: Generated, { dependences }: Pick<Generated, 'dependences'>): boolean {
  return (
    before.dependences.length === dependences.length &&
    dependences.every(({ kind, values }, i) => {
      const earlier = before.dependences[i];
      return earlier.kind === kind && sameItems(earlier.values, values);
    })
  );
}

/** Whether the artwork depends on other nodes, which haven't moved. */
function leansOnOthers(doc: DocumentView, { dependences }: Pick<Generated, 'dependences'>): boolean {
  return dependences.some(({ values }) =>
    values.some(value => {
      const id = (value as Partial<Node> | null | undefined)?.id;
      return typeof id === 'string' && doc.get(id) === value;
    }),
  );
}

/** Whether a node looks different at another position, due to its kind or a mask that doesn't move along. */
function goesByPlace(node: Node): boolean {
  const { opacityMask } = node;
  return !!(opacityMask?.unlinked || opacityMask?.editing) || dependsOnPlace(node);
}

/** Returns by how much all records have moved, judged by one point of each. Null if the distances differ. */
function commonWay(from: readonly Node[], to: readonly Node[]): Point | null {
  let way: Point | null = null;
  for (let i = 0; i < from.length; i++) {
    if (from[i].id !== to[i].id) return null;
    const [before, after] = [placeOf(from[i]), placeOf(to[i])];
    if (!before || !after) continue;
    const [x, y] = [after.x - before.x, after.y - before.y];
    if (way && !(isNear(way.x, x, before.x) && isNear(way.y, y, before.y))) return null;
    way ??= { x, y };
  }
  return way ?? { x: 0, y: 0 };
}

function placeOf(node: Node): Point | undefined {
  if (node.type === 'path') return node.anchors[0];
  const matrix = 'transform' in node ? node.transform : undefined;
  return Array.isArray(matrix) ? { x: matrix[4], y: matrix[5] } : undefined;
}

/** Whether records equal the earlier ones with patches applied, except for rounding errors. */
function isSameArtwork(from: readonly Node[], to: readonly Node[], patches?: Patches): boolean {
  return from.every((record, i) => {
    if (record === to[i] && !patches?.has(record.id)) return true;
    const expected = { ...record, ...patches?.get(record.id) };
    // It doesn't matter which group the object itself is in.
    return isAlike(i ? expected : { ...expected, parent: to[i].parent }, to[i]);
  });
}

function isAlike(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a === 'number' && typeof b === 'number') return isNear(a, b);
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
  if (Array.isArray(a))
    return Array.isArray(b) && a.length === b.length && a.every((value, i) => isAlike(value, b[i]));
  const [first, second] = [a, b] as Record<string, unknown>[];
  for (const name in first) if (!isAlike(first[name], second[name])) return false;
  for (const name in second) if (second[name] !== undefined && !(name in first)) return false;
  return true;
}

function isNear(a: number, b: number, size = a): boolean {
  return Math.abs(a - b) <= 1e-10 * Math.max(1000, Math.abs(size));
}
