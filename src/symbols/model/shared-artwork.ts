import { getOrMake } from '../../base/get-or-make';
import type { BoundsKind } from '../../core/bounds/bounds-kind';
import { artworkBounds, boundsVersion } from '../../core/bounds/node-bounds';
import { transformRectBounds } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { SymbolDefinition, SymbolInstance } from '../../core/document/symbol-records';
import { IDENTITY_MATRIX, isIdentityMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import { generateLive, generateLiveStrictly, type LiveResult } from '../../core/live/generate-live';
import { activePathEffects } from '../../core/live/path-effects';
import { collectTurnable, isUpright, turnedOutlineBounds } from '../../live/repeat/turnable-artwork';
import { expansionChain, takeExpansionChain } from './expand-instance';
import { instanceLook } from './instance-look';
import { outerOutlines } from './outer-outlines';
import { homeOf, type SymbolState, symbolState } from './symbol-dependencies';
import { getSymbol, masterArt } from './symbol-store';

/**
 * Artwork that is shared by similar instances. It is generated once for a stand-in instance. Each instance is
 * drawn and measured through a matrix.
 */
export interface SharedArtwork {
  doc: DocumentView;
  standIn: StandIn;
  /**
   * From the stand-in's artwork to the instance's. It only translates, or also rotates and scales uniformly.
   */
  matrix: Readonly<Matrix>;
  /** Returns the outlines that determine the bounds of the artwork. Null if the matrix only translates. */
  leaves: (() => readonly Node[]) | null;
}

/** The instance that the shared artwork is generated for. It isn't part of a document. */
export interface StandIn {
  instance: SymbolInstance;
  /** The ids of all instances that share it. */
  users: Set<string>;
  /** The number of nodes, including nested instances. */
  size: number;
  /** The symbol's own records if they can be drawn unchanged, which avoids copying large symbols. */
  own: LiveResult | null;
}

interface Turnable {
  leaves: () => readonly Node[];
  /** If true, scaled instances can't share the artwork, because dashes keep their length. */
  hasDashes: boolean;
  /** If true, the symbol's own records can't be drawn, because text layout may depend on their position. */
  hasText: boolean;
}

/** Cached data for one state of a symbol. */
interface Shared {
  turnable: Turnable | null;
  standIns: Map<string, WeakRef<StandIn>>;
}

/** Cached data of an instance, valid for one state of its symbol. */
interface Found {
  state: SymbolState;
  artwork: SharedArtwork;
  /** The version of fonts and other bounds. Texts change when their fonts are loaded. */
  epoch: number;
  bounds: Partial<Record<BoundsKind, Rect | null>>;
}

const states = new WeakMap<SymbolState, Shared>();
const found = new WeakMap<SymbolInstance, Found>();
const standIns = new WeakSet<SymbolInstance>();

/**
 * Returns the shared artwork of an instance. Null if the symbol is missing, path effects reshape the
 * instance, or it is a stand-in itself.
 */
export function sharedArtwork(doc: DocumentView, instance: SymbolInstance): SharedArtwork | null {
  if (standIns.has(instance) || activePathEffects(instance)) return null;
  const home = homeOf(doc);
  const state = symbolState(home, instance.symbol);
  const known = found.get(instance);
  if (known?.state === state && known.artwork.doc === home) return known.artwork;
  const definition = getSymbol(home, instance.symbol);
  if (!definition) return null;
  const artwork = share(home, state, definition, instance);
  found.set(instance, { state, artwork, epoch: boundsVersion(), bounds: {} });
  return artwork;
}

/** Returns the bounds of an instance, or undefined if they have to be measured from its own artwork. */
export function instanceBounds(
  doc: DocumentView,
  instance: SymbolInstance,
  kind: BoundsKind,
): Rect | null | undefined {
  const shared = sharedArtwork(doc, instance);
  const known = found.get(instance);
  if (!shared || !known) return undefined;
  if (known.epoch !== boundsVersion()) Object.assign(known, { epoch: boundsVersion(), bounds: {} });
  if (kind in known.bounds) return known.bounds[kind];
  const measured = measure(shared, kind);
  if (measured !== undefined) known.bounds[kind] = measured;
  return measured;
}

/** Returns the artwork of the stand-in, before the instance's matrix is applied. */
export function artworkOfStandIn({ doc, standIn }: SharedArtwork, strict = false): LiveResult {
  return standIn.own ?? (strict ? generateLiveStrictly : generateLive)(doc, standIn.instance);
}

/** Returns the bounds of the stand-in's artwork. */
export function boundsOfStandIn(shared: SharedArtwork, kind: BoundsKind): Rect | null {
  return artworkBounds(shared.doc, artworkOfStandIn(shared), kind);
}

function measure(shared: SharedArtwork, kind: BoundsKind): Rect | null | undefined {
  const { doc, matrix, leaves } = shared;
  const turns = !isUpright(matrix);
  if (turns && (kind === 'visual' || kind === 'whole')) return undefined;
  if (turns && kind !== 'painted') return turnedOutlineBounds(doc, leaves?.() ?? [], [matrix]);
  const bounds = boundsOfStandIn(shared, kind);
  return bounds && transformRectBounds(bounds, matrix);
}

function share(
  doc: DocumentView,
  state: SymbolState,
  definition: SymbolDefinition,
  instance: SymbolInstance,
): SharedArtwork {
  const known = getOrMake(states, state, () => ({
    turnable: turnableArt(doc, definition, state),
    standIns: new Map(),
  }));
  const look = instanceLook(instance, definition);
  const [a, b, c, d, e, f] = instance.transform;
  const scale = Math.hypot(a, b);
  const keepsShape =
    scale > 0 &&
    Math.abs(Math.hypot(c, d) - scale) < 1e-9 * scale &&
    Math.abs(a * c + b * d) < 1e-9 * scale * scale;
  const isScaled = Math.abs(scale - 1) > 1e-9;
  const turns =
    !!known.turnable &&
    keepsShape &&
    !look?.overrides &&
    !look?.style &&
    !(isScaled && (known.turnable.hasDashes || definition.symbolDef.slice9));
  const transform: Matrix = turns ? [...IDENTITY_MATRIX] : [a, b, c, d, 0, 0];
  const chain = expansionChain(instance);
  const isPlain = !look && !chain.length && isIdentityMatrix(transform);
  const key = isPlain ? '' : `${transform} ${chain} ${look ? JSON.stringify(look) : ''}`;
  let standIn = known.standIns.get(key)?.deref();
  if (!standIn) {
    const { id, type, name, symbol, overrides, style, tint } = instance;
    const own: SymbolInstance = { id, type, name, symbol, transform, overrides, style, tint };
    takeExpansionChain(own, instance);
    standIns.add(own);
    standIn = {
      instance: own,
      users: new Set(),
      size: state.size,
      // Artwork that can be rotated contains no nested instances, which would depend on their position.
      own: isPlain && known.turnable?.hasText === false ? recordsAsArtwork(doc, definition) : null,
    };
    known.standIns.set(key, new WeakRef(standIn));
  }
  const matrix = turns ? instance.transform : translateMatrix(e, f);
  standIn.users.add(instance.id);
  return { doc, standIn, matrix, leaves: turns ? known.turnable!.leaves : null };
}

function turnableArt(
  doc: DocumentView,
  definition: SymbolDefinition,
  { records }: SymbolState,
): Turnable | null {
  const all: Node[] = [];
  if (!masterArt(doc, definition).every(node => collectTurnable(doc, node, all))) return null;
  let outer: Node[] | null = null;
  const leaves = () => (outer ??= outerOutlines(doc, all));
  return {
    leaves,
    hasDashes: records.some(({ dash }) => !!dash?.length),
    hasText: all.some(({ type }) => type === 'text'),
  };
}

function recordsAsArtwork(doc: DocumentView, definition: SymbolDefinition): LiveResult {
  return { items: masterArt(doc, definition), vdoc: doc, extra: new Map() };
}
