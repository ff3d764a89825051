import { childRecords, type DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { GenerationCount, GenerationLimitError, generationHooks } from './generation-count';
import {
  type AlikeArtwork,
  isLiveNode,
  liveGeneratorOf,
  liveGeneratorsVersion,
  type RegisteredLiveKind,
} from './live-kinds';
import { VirtualDocument, virtualDocument } from './virtual-document';

/** The artwork that stands for a live node. */
export interface LiveResult {
  /** In drawing order. */
  readonly items: readonly Node[];
  /** Resolves the document's and the generated nodes; null only for a node that isn't live. */
  readonly vdoc: DocumentView | null;
  readonly extra: ReadonlyMap<string, Node>;
  /**
   * The artwork that this one is somewhere else, and how far: drawing and measuring that once more takes a fraction of the
   * time that new records would need.
   */
  readonly moved?: { readonly from: LiveResult; readonly x: number; readonly y: number };
  /** Why there is nothing, or a part is missing. The screen does without it; whoever writes a file throws this. */
  readonly error?: unknown;
}

const EMPTY_LIVE_RESULT: LiveResult = Object.freeze({
  items: Object.freeze([]) as readonly Node[],
  vdoc: null,
  extra: new Map<string, Node>(),
});

/** A result with all that it was made from, compared by identity. */
export interface Generated {
  node: Node;
  kind: string;
  /** The version of the kinds by which it was made. */
  kinds: number;
  doc: DocumentView;
  /** The version of the document for which the records below the node were last found unchanged. */
  version: number | undefined;
  below: readonly Node[];
  dependences: readonly Dependence[];
  result: LiveResult;
  count: GenerationCount;
}

/** A live node in a piece of artwork, with what that node's artwork depends on beside its own records. */
export interface Dependence {
  kind: RegisteredLiveKind;
  node: Node;
  values: readonly unknown[];
}

const LIMIT_ERROR = new GenerationLimitError();

const generated = new WeakMap<Node, Generated>();

/** The last artwork of the objects of each document, by their ids, the newest first. */
const latest = new WeakMap<DocumentView, Map<string, readonly Generated[]>>();
const MOST_KEPT = 5000;
/** That of a drag and that of before, or of a step and of its undoing. */
const MOST_OF_ONE = 2;

/** Set by what knows transforms: answers artwork that was made before, where a node has become what it was made of. */
export const earlierArtwork: {
  movedTo:
    | ((before: Generated, now: Omit<Generated, 'result' | 'count'>, doc: DocumentView) => LiveResult | null)
    | null;
} = { movedTo: null };

let running: GenerationCount | null = null;

/** The artwork of a live node; nothing for other nodes. */
export function generateLive(doc: DocumentView, node: Node | null | undefined): LiveResult {
  const kind = liveGeneratorOf(node);
  return kind && node ? generateAs(kind, doc, node) : EMPTY_LIVE_RESULT;
}

/**
 * The artwork that a kind makes of a node. It is made again only when a record below the node or one of the kind's
 * dependencies was replaced; while the whole document is unchanged, that costs no look at the records. A kind that
 * throws yields nothing and a warning.
 */
export function generateAs(kind: RegisteredLiveKind, doc: DocumentView, node: Node): LiveResult {
  const result = knownResult(kind, doc, node) ?? newResult(kind, doc, node);
  // What is missing here is missing in the artwork that is being made of it.
  if (result.error && running) running.error ??= result.error;
  return result;
}

/** What a live node shows, be it somewhere else: enough to ask how it looks, without copies for each place. */
export function artworkAlike(
  doc: DocumentView,
  node: Node,
  make: (doc: DocumentView, node: Node) => LiveResult = generateLive,
): AlikeArtwork {
  const alike = liveGeneratorOf(node)?.alike?.(doc, node);
  if (alike) return alike;
  const result = make(doc, node);
  return result.moved?.from ?? result;
}

/** As `generateLive`, but an error comes through: a file with a silent hole is worse than none. */
export function generateLiveStrictly(doc: DocumentView, node: Node): LiveResult {
  const result = generateLive(doc, node);
  if (result.error) throw result.error;
  return result;
}

/** Artwork as a kind answers it, with ids looked up and missing items left out. */
export function resolveArtwork(
  doc: DocumentView,
  artwork: { items: readonly (Node | string)[]; extra?: unknown },
): LiveResult {
  const extra: ReadonlyMap<string, Node> = artwork.extra instanceof Map ? artwork.extra : new Map();
  const vdoc = virtualDocument(doc, extra);
  const items = artwork.items.flatMap(item => (typeof item === 'string' ? vdoc.get(item) : item) ?? []);
  return { items, vdoc, extra };
}

/** Every record below a node, parents before their children. */
export function recordsBelow(doc: DocumentView, node: Node, records: Node[] = []): Node[] {
  for (const id of node.children ?? []) {
    const child = doc.get(id);
    if (!child) continue;
    records.push(child);
    if (child.children) recordsBelow(doc, child, records);
  }
  return records;
}

/**
 * What the artwork of a node depends on outside its own records: the dependencies of all live nodes in it, and of
 * those that they name, such as a brushed path in a symbol.
 */
export function dependencesOf(
  doc: DocumentView,
  node: Node,
  below: readonly Node[] = recordsBelow(doc, node),
): Dependence[] {
  const found = new Map<Node, Dependence>();
  const visit = (record: Node) => {
    const kind = liveGeneratorOf(record);
    if (!kind?.deps || found.has(record)) return;
    const values = dependencies(kind, doc, record);
    found.set(record, { kind, node: record, values });
    for (const value of values) if (isRecordOf(doc, value)) visit(value);
  };
  visit(node);
  below.forEach(visit);
  return [...found.values()];
}

/** Whether all dependencies still have the same values. */
export function areUnchanged(doc: DocumentView, dependences: readonly Dependence[]): boolean {
  return dependences.every(({ kind, node, values }) => sameValues(values, dependencies(kind, doc, node)));
}

/** Whether two lists hold the very same values. */
export function sameValues(a: readonly unknown[], b: readonly unknown[]): boolean {
  if (a === b) return true;
  if (a.length !== b.length) return false;
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}

/** The count of the live object that is being generated, or that the nodes of a view belong to. */
export function generationOf(doc: DocumentView): GenerationCount | null {
  return running ?? (doc instanceof VirtualDocument ? doc.count : null);
}

function knownResult(kind: RegisteredLiveKind, doc: DocumentView, node: Node): LiveResult | null {
  const known = generated.get(node);
  if (known?.doc !== doc || known.kind !== kind.key || known.kinds !== liveGeneratorsVersion()) return null;
  const version = doc.nodesVersion;
  if (version === undefined || known.version !== version) {
    if (!sameValues(known.below, recordsBelow(doc, node))) return null;
    known.version = version;
  }
  return areUnchanged(doc, known.dependences) ? known.result : null;
}

function newResult(kind: RegisteredLiveKind, doc: DocumentView, node: Node): LiveResult {
  const outer = generationOf(doc);
  if (outer?.exhausted) {
    generated.get(node)?.count.forget();
    return withoutArtwork(doc, node, LIMIT_ERROR);
  }
  const below = recordsBelow(doc, node);
  const dependences = dependencesOf(doc, node, below);
  const madeOf = {
    ...{ node, kind: kind.key, kinds: liveGeneratorsVersion(), doc, version: doc.nodesVersion },
    ...{ below, dependences },
  };
  // What is generated for other objects has new ids each time.
  const isOwn = !outer && doc.get(node.id) === node;
  const elsewhere = generated.get(node);
  const earlier = [...(latest.get(doc)?.get(node.id) ?? []), ...(elsewhere ? [elsewhere] : [])];
  for (const before of isOwn ? earlier : []) {
    if (before.kind !== madeOf.kind || before.kinds !== madeOf.kinds) continue;
    const result = earlierArtwork.movedTo?.(before, madeOf, doc);
    if (result) return keep({ ...madeOf, result, count: before.count }, before);
  }
  generated.get(node)?.count.forget();
  const count = new GenerationCount(outer);
  const made = { ...madeOf, result: generate(kind, doc, node, count), count };
  if (isOwn) return keep(made);
  generated.set(node, made);
  return made.result;
}

/** Keeps artwork of a node of the document, if need be in the place of the same artwork somewhere else. */
function keep(made: Generated, instead?: Generated): LiveResult {
  const { node, doc, result } = made;
  generated.set(node, made);
  let own = latest.get(doc);
  if (!own) latest.set(doc, (own = new Map()));
  const others = (own.get(node.id) ?? []).filter(each => each !== instead && each.node !== node);
  own.delete(node.id);
  own.set(node.id, [made, ...others.slice(0, MOST_OF_ONE - 1)]);
  if (own.size > MOST_KEPT) own.delete(own.keys().next().value!);
  return result;
}

function generate(
  kind: RegisteredLiveKind,
  doc: DocumentView,
  node: Node,
  count: GenerationCount,
): LiveResult {
  const outer = running;
  running = count;
  try {
    const artwork = count.run(() => resolveArtwork(doc, kind.generate(doc, node)));
    const result = count.error ? { ...artwork, error: count.error } : artwork;
    if (result.vdoc === doc && !result.items.some(item => isLiveNode(item) && doc.get(item.id) !== item))
      return result;
    // Live objects in the artwork are generated from this view, through which they find the count.
    const vdoc = new VirtualDocument(doc, result.extra);
    vdoc.count = count;
    vdoc.complete = true;
    return { ...result, vdoc };
  } catch (error) {
    console.warn(`Live ${kind.key} failed to generate`, error);
    if (error instanceof GenerationLimitError) {
      count.exhaust();
      generationHooks.exceeded?.(node, error);
    }
    count.forget();
    return withoutArtwork(doc, node, error);
  } finally {
    running = outer;
  }
}

/** A group that would come to too much shows at least what is in it. */
function withoutArtwork(doc: DocumentView, node: Node, error: unknown): LiveResult {
  const isTooMuch = error instanceof GenerationLimitError && node.type === 'group';
  return { ...EMPTY_LIVE_RESULT, items: isTooMuch ? childRecords(doc, node) : [], vdoc: doc, error };
}

function dependencies(kind: RegisteredLiveKind, doc: DocumentView, node: Node): readonly unknown[] {
  try {
    return kind.deps!(doc, node);
  } catch {
    return NOTHING;
  }
}

function isRecordOf(doc: DocumentView, value: unknown): value is Node {
  const id = (value as Partial<Node> | null | undefined)?.id;
  return typeof id === 'string' && doc.get(id) === value;
}

const NOTHING: readonly unknown[] = Object.freeze([]);
