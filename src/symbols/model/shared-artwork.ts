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
 * Thousands of instances show the same artwork at other places. It is made once, for an instance that stands for all
 * that look alike, and drawn and measured through the matrix that leads from there to each.
 */
export interface SharedArtwork {
  doc: DocumentView;
  standIn: StandIn;
  /** From the stand-in's artwork to the instance's: it only moves, or turns and scales alike in all directions. */
  matrix: Readonly<Matrix>;
  /** Answers the outlines that bound the artwork, where the matrix may turn it. */
  leaves: (() => readonly Node[]) | null;
}

/** The instance that the artwork is made for, which stands in no document. */
export interface StandIn {
  instance: SymbolInstance;
  /** The ids of all that were found to look like it. */
  users: Set<string>;
  /** How many nodes it comes to. */
  size: number;
  /** The symbol's own records where they are shown as they are, for which a large chart would else be copied. */
  own: LiveResult | null;
}

interface Turnable {
  leaves: () => readonly Node[];
  /** Dashes keep their length in a scaled instance. */
  hasDashes: boolean;
  /** How text is set may depend on where its record stands. */
  hasText: boolean;
}

/** What is known of one state of a symbol; it goes with that. */
interface Shared {
  turnable: Turnable | null;
  standIns: Map<string, WeakRef<StandIn>>;
}

/** What is known of an instance for as long as its symbol stays the same. */
interface Found {
  state: SymbolState;
  artwork: SharedArtwork;
  /** Texts are measured otherwise once their fonts are there. */
  epoch: number;
  bounds: Partial<Record<BoundsKind, Rect | null>>;
}

const states = new WeakMap<SymbolState, Shared>();
const found = new WeakMap<SymbolInstance, Found>();
const standIns = new WeakSet<SymbolInstance>();

/** Null for an instance that shows nothing, is reshaped by effects or stands for others itself. */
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

/** The bounds of an instance, or nothing when only its own artwork can tell. */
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

/** What the instance shows, where the matrix has not yet led it. */
export function artworkOfStandIn({ doc, standIn }: SharedArtwork, strict = false): LiveResult {
  return standIn.own ?? (strict ? generateLiveStrictly : generateLive)(doc, standIn.instance);
}

/** The box around that. */
export function boundsOfStandIn(shared: SharedArtwork, kind: BoundsKind): Rect | null {
  return artworkBounds(shared.doc, artworkOfStandIn(shared), kind);
}

function measure(shared: SharedArtwork, kind: BoundsKind): Rect | null | undefined {
  const { doc, matrix, leaves } = shared;
  const turns = !isUpright(matrix);
  if (turns && (kind === 'visual' || kind === 'whole')) return undefined;
  if (turns && kind === 'geometric') return turnedOutlineBounds(doc, leaves?.() ?? [], [matrix]);
  const bounds = boundsOfStandIn(shared, kind);
  return bounds && transformRectBounds(bounds, matrix);
}

function share(
  doc: DocumentView,
  state: SymbolState,
  definition: SymbolDefinition,
  instance: SymbolInstance,
): SharedArtwork {
  let known = states.get(state);
  if (!known)
    states.set(state, (known = { turnable: turnableArt(doc, definition, state), standIns: new Map() }));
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
      ...{ instance: own, users: new Set(), size: state.size },
      // What can be turned as it is has no instances in it either, which would have to know where they stand.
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
