import { sameItems } from '../../base/equal';
import { getOrMake } from '../../base/get-or-make';
import { childRecords, type DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { GenerationCount, GenerationLimitError, generationHooks } from './generation-count';
import {
  type AlikeArtwork,
  type GeneratedArtwork,
  isLiveNode,
  liveGeneratorOf,
  liveGeneratorsVersion,
  type RegisteredLiveKind,
} from './live-kinds';
import { VirtualDocument, virtualDocument } from './virtual-document';

export interface LiveResult {
  /** In drawing order. */
  readonly items: readonly Node[];
  /** Finds both generated nodes and those of the document. */
  readonly vdoc: DocumentView;
  readonly extra: ReadonlyMap<string, Node>;
  /**
   * Set if this is the same artwork as another result, moved by `x` and `y`. Drawing and measuring that one
   * again is much faster than creating new records.
   */
  readonly moved?: { readonly from: LiveResult; readonly x: number; readonly y: number };
  /** Why the artwork or a part of it is missing. The screen ignores this, exports throw it. */
  readonly error?: unknown;
}

/** A result with everything that it was generated from, compared by identity. */
export interface Generated {
  node: Node;
  kind: string;
  /** `liveGeneratorsVersion` when it was generated. */
  kinds: number;
  doc: DocumentView;
  /** The document version at which the records below the node were last found unchanged. */
  version: number | undefined;
  below: readonly Node[];
  dependences: readonly Dependence[];
  result: LiveResult;
  count: GenerationCount;
}

/** A live node within some artwork, and the values outside its own records that its artwork depends on. */
export interface Dependence {
  kind: RegisteredLiveKind;
  node: Node;
  values: readonly unknown[];
}

const LIMIT_ERROR = new GenerationLimitError();

const generated = new WeakMap<Node, Generated>();

/** The latest artwork of each document's objects by id, newest first. */
const latest = new WeakMap<DocumentView, Map<string, readonly Generated[]>>();
const MOST_KEPT = 5000;
/** Enough for the artwork before and during a drag, or before and after an undo. */
const MOST_OF_ONE = 2;

/**
 * Set by `core/bounds/`, which knows transforms. Returns earlier artwork of a node if the node has only moved
 * since.
 */
export const earlierArtwork: {
  movedTo:
    | ((before: Generated, now: Omit<Generated, 'result' | 'count'>, doc: DocumentView) => LiveResult | null)
    | null;
} = { movedTo: null };

let running: GenerationCount | null = null;

/** Returns the artwork of a live node, or an empty result for other nodes. */
export function generateLive(doc: DocumentView, node: Node | null | undefined): LiveResult {
  const kind = liveGeneratorOf(node);
  return kind && node ? generateAs(kind, doc, node) : { items: [], vdoc: doc, extra: new Map() };
}

/**
 * Returns the artwork that a kind generates for a node. It is cached until a record below the node or one of
 * the kind's dependencies is replaced. While the document is unchanged, the records aren't even compared. If
 * a kind throws, this logs a warning and returns an empty result.
 */
export function generateAs(kind: RegisteredLiveKind, doc: DocumentView, node: Node): LiveResult {
  const result = knownResult(kind, doc, node) ?? newResult(kind, doc, node);
  // Artwork that is being generated from this one lacks the same parts.
  if (result.error && running) running.error ??= result.error;
  return result;
}

/**
 * Returns the artwork of a live node, possibly at another position. Use it for questions about its look, to
 * avoid a copy for each position.
 */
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

/**
 * Like `generateLive`, but throws errors. For exports, since a failed export is better than a file with a
 * missing part.
 */
export function generateLiveStrictly(doc: DocumentView, node: Node): LiveResult {
  const result = generateLive(doc, node);
  if (result.error) throw result.error;
  return result;
}

/** Converts the result of a kind: looks up ids and drops missing items. */
export function resolveArtwork(doc: DocumentView, artwork: GeneratedArtwork): LiveResult {
  const { extra = new Map<string, Node>() } = artwork;
  const vdoc = virtualDocument(doc, extra);
  const items = artwork.items.flatMap(item => (typeof item === 'string' ? vdoc.get(item) : item) ?? []);
  return { items, vdoc, extra };
}

/** Returns all records below a node, parents before their children. */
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
 * Returns everything that the artwork of a node depends on outside its own records: the dependencies of all
 * live nodes in it, and of the nodes that these refer to, such as a brushed path in a symbol.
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

export function areUnchanged(doc: DocumentView, dependences: readonly Dependence[]): boolean {
  return dependences.every(({ kind, node, values }) => sameItems(values, dependencies(kind, doc, node)));
}

/** Returns the count of the live object that is being generated, or that the nodes of a view belong to. */
export function generationOf(doc: DocumentView): GenerationCount | null {
  return running ?? (doc instanceof VirtualDocument ? doc.count : null);
}

function knownResult(kind: RegisteredLiveKind, doc: DocumentView, node: Node): LiveResult | null {
  const known = generated.get(node);
  if (known?.doc !== doc || known.kind !== kind.key || known.kinds !== liveGeneratorsVersion()) return null;
  const version = doc.nodesVersion;
  if (version === undefined || known.version !== version) {
    if (!sameItems(known.below, recordsBelow(doc, node))) return null;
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
    node,
    kind: kind.key,
    kinds: liveGeneratorsVersion(),
    doc,
    version: doc.nodesVersion,
    below,
    dependences,
  };
  // Artwork generated for other objects gets new ids each time, so it can't be reused.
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

/**
 * Caches the artwork of a node in the document. `instead` is the same artwork at another position, which it
 * replaces.
 */
function keep(made: Generated, instead?: Generated): LiveResult {
  const { node, doc, result } = made;
  generated.set(node, made);
  const own = getOrMake(latest, doc, () => new Map());
  const others = (own.get(node.id) ?? []).filter(each => each !== instead && each.node !== node);
  own.delete(node.id);
  own.set(node.id, [made, ...others.slice(0, MOST_OF_ONE - 1)]);
  // Undo steps keep earlier records alive, whose artwork would fill the memory.
  for (const old of others.slice(MOST_OF_ONE - 1))
    if (generated.get(old.node) === old) generated.delete(old.node);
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
    // Live objects in the artwork are generated from this view, which gives them the count.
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

/** Returns an error result. If a group would generate too much, it at least shows its children. */
function withoutArtwork(doc: DocumentView, node: Node, error: unknown): LiveResult {
  const isTooMuch = error instanceof GenerationLimitError && node.type === 'group';
  return { items: isTooMuch ? childRecords(doc, node) : [], vdoc: doc, extra: new Map(), error };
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
