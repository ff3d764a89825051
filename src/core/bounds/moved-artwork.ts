import type { DocumentView } from '../document/document-view';
import type { Effect, Node } from '../document/node';
import { applyMatrix, rotateMatrix, translateMatrix } from '../geometry/matrix';
import type { Point } from '../geometry/types';
import { earlierArtwork, type Generated, type LiveResult, sameValues } from '../live/generate-live';
import type { GenerationCount } from '../live/generation-count';
import { dependsOnPlace } from '../live/live-kinds';
import { VirtualDocument } from '../live/virtual-document';
import { seesPlace } from '../render/raster-effects';
import { type Patches, transformNode } from './transform-nodes';

/**
 * Live objects that only move, go into a group, or come back by Undo take their last artwork along. Whether that is all
 * that happened is found by moving their earlier records in the same way: it doesn't matter who moved them, and by what.
 */
earlierArtwork.movedTo = (before, now, doc) => {
  const { node } = now;
  if (before.result.error || before.below.length !== now.below.length || !sameDependences(before, now))
    return null;
  const from = [before.node, ...before.below];
  const to = [node, ...now.below];
  const way = commonWay(from, to);
  // How a text is set in a frame also changes with what lies around it.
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

/** The same artwork for another view of the document, such as one with smaller pictures. */
function artworkIn(doc: DocumentView, { doc: home, result, count }: Generated): LiveResult {
  if (home === doc) return result;
  const { moved } = result;
  if (moved) return new MovedArtwork(doc, viewedIn(doc, moved.from, count), moved, count);
  return viewedIn(doc, result, count);
}

function viewedIn(doc: DocumentView, { items, extra }: LiveResult, count: GenerationCount): LiveResult {
  const vdoc = new VirtualDocument(doc, extra);
  vdoc.count = count;
  vdoc.complete = true;
  return { items, vdoc, extra };
}

/** Artwork where its object has gone since it was made. Its records are moved only for those who ask for them. */
class MovedArtwork implements LiveResult {
  readonly moved: NonNullable<LiveResult['moved']>;
  private readonly doc: DocumentView;
  private readonly count: GenerationCount;
  private made: Pick<LiveResult, 'items' | 'vdoc' | 'extra'> | null = null;

  constructor(doc: DocumentView, from: LiveResult, { x, y }: Point, count: GenerationCount) {
    this.doc = doc;
    this.count = count;
    // Counted from where it was made, so that many small steps don't add up their rounding errors.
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
    const view = from.vdoc ?? this.doc;
    const patches: Patches = new Map();
    for (const item of from.items) transformNode(view, item, matrix, {}, patches);
    const moved = (node: Node) => {
      const effects = movedFrames(node.effects, this.moved);
      return { ...node, ...patches.get(node.id), ...(effects && { effects }) } as Node;
    };
    const extra = new Map(Array.from(from.extra, ([id, node]) => [id, moved(node)]));
    const items = from.items.map(({ id }) => extra.get(id)!);
    this.made = viewedIn(this.doc, { items, vdoc: null, extra }, this.count);
    return this.made;
  }
}

/** Effects of generated records say where the object was that they are measured by, along its own axes. */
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
 * Whether all that the artwork consists of was generated, and can be moved. What it shows of the document is somewhere else
 * by now.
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
      return earlier.kind === kind && sameValues(earlier.values, values);
    })
  );
}

/** Whether the artwork goes by other nodes, which have stayed where they are. */
function leansOnOthers(doc: DocumentView, { dependences }: Pick<Generated, 'dependences'>): boolean {
  return dependences.some(({ values }) =>
    values.some(value => {
      const id = (value as Partial<Node> | null | undefined)?.id;
      return typeof id === 'string' && doc.get(id) === value;
    }),
  );
}

/** Whether a node is seen otherwise somewhere else, by its kind or by a mask that stays behind. */
function goesByPlace(node: Node): boolean {
  const { opacityMask } = node;
  return !!(opacityMask?.unlinked || opacityMask?.editing) || dependsOnPlace(node);
}

/** How far records have moved that have all gone the same way, by a look at one place of each. */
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

/** Whether records are what patches make of earlier ones, but for rounding errors. */
function isSameArtwork(from: readonly Node[], to: readonly Node[], patches?: Patches): boolean {
  return from.every((record, i) => {
    if (record === to[i] && !patches?.has(record.id)) return true;
    const expected = { ...record, ...patches?.get(record.id) };
    // In which group the object itself lies makes no difference.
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
