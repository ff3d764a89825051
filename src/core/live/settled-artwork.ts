import { artworkReady } from '../../base/artwork-modules';
import type { WorkControls } from '../../base/long-work';
import { runAtOnce, timeSlices } from '../../base/time-slices';
import { sharedBounds } from '../bounds/node-bounds';
import { rectsIntersect } from '../bounds/rects';
import { hasAppearance, isPathOrCompound } from '../document/appearance';
import { childRecords, type DocumentView, documentsElsewhere } from '../document/document-view';
import type { Node } from '../document/node';
import type { Rect } from '../geometry/types';
import { appearanceExpansion } from './appearance-kind';
import { artworkAlike, generateLive } from './generate-live';
import { isLiveNode } from './live-kinds';
import { isMasked, maskArtOf } from './mask-art';
import { clearPathEffectCaches, effectSubpaths } from './path-effects';

const awaited = new Set<Promise<unknown>>();

/**
 * Tells of something that artwork is drawn without until it has come, such as a font or an answer of the geometry
 * engine. Then, or when it has failed to come, all that effects and live kinds make is made anew, or as much of it as
 * `renew` says.
 */
export function awaitForArtwork(result: Promise<unknown>, renew = clearPathEffectCaches): void {
  const settled = result
    .catch(() => {})
    .then(() => {
      awaited.delete(settled);
      renew();
    });
  awaited.add(settled);
}

/** What of a document has to be there, and who waits for it. */
export interface NeededArtwork extends WorkControls {
  /** What lies elsewhere isn't shown, and isn't made; absent means everywhere. */
  areas?: readonly Rect[];
}

interface DrawnArtwork extends NeededArtwork {
  /** The nodes are drawn, not written: artwork that looks the same somewhere else is drawn from the records of that. */
  asPicture?: boolean;
}

/**
 * Resolves when nothing that the nodes show is provisional any more. To be awaited before artwork is expanded, exported
 * or replaced by a picture of it: what is still missing then would be missing for good. The page goes on meanwhile.
 */
export async function artworkSettled(
  doc: DocumentView,
  ids: readonly string[] = doc.root.children,
  needed: DrawnArtwork = {},
): Promise<void> {
  await artworkReady();
  const version = doc.nodesVersion;
  await makeInSteps(withTiles(doc, ids), needed);
  if (!awaited.size && version !== undefined && doc.nodesVersion === version) return;
  // What has come or changed meanwhile is made in one go: somebody who goes on drawing would be waited for without end.
  for (;;) {
    await Promise.all(awaited);
    runAtOnce(makeAll(withTiles(doc, ids), needed));
    if (!awaited.size) return;
  }
}

/** Calls for all that nodes show, be it generated, and lets the page go on meanwhile. */
export async function eachShown(
  doc: DocumentView,
  ids: readonly string[],
  visit: Visit,
  needed: DrawnArtwork = {},
): Promise<void> {
  await makeInSteps(withTiles(doc, ids), { ...needed, visit });
}

/** Work that leaves the page free. */
export type DrawingAhead = (controls: WorkControls) => Promise<void>;

/** Each answers what would make the page wait while it draws a node with all its effects. */
export const drawnAhead: ((doc: DocumentView, node: Node) => readonly DrawingAhead[])[] = [];

/** The share of the progress that belongs to what is made before anything of it is drawn. */
const MADE = 0.5;

/**
 * The same as `artworkSettled` for whoever draws the nodes for a file, or those in one of some areas: what takes long is
 * worked out beforehand.
 */
export async function artworkDrawable(
  doc: DocumentView,
  ids: readonly string[] = doc.root.children,
  { areas, asPicture, onProgress, signal }: DrawnArtwork = {},
): Promise<void> {
  const report = (share: number) => onProgress?.(MADE * share);
  await artworkSettled(doc, ids, { areas, signal, asPicture, onProgress: report });
  const works: DrawingAhead[] = [];
  const visit: Visit = (view, node) => {
    if (!node.effects?.length || (view === doc && !isWithin(doc, node, areas))) return;
    for (const find of drawnAhead) works.push(...find(view, node));
  };
  await makeInSteps([{ doc, ids }], { areas, signal, visit, asPicture });
  for (const [i, work] of works.entries()) {
    signal?.throwIfAborted();
    const report = (share: number) => onProgress?.(MADE + ((1 - MADE) * (i + share)) / works.length);
    await work({ signal, onProgress: report });
  }
}

type Visit = (doc: DocumentView, node: Node) => void;

interface Making {
  areas?: readonly Rect[];
  visit?: Visit;
  asPicture?: boolean;
}

/**
 * Whether a node paints anything within some areas; absent ones are everywhere. So is what can't be measured, or nobody
 * would hear why.
 */
export function isWithin(doc: DocumentView, node: Node, areas?: readonly Rect[]): boolean {
  const bounds = areas && sharedBounds(doc, node, 'painted');
  return !bounds || areas.some(area => rectsIntersect(area, bounds));
}

/** Nodes of a document, or of a tile that its patterns repeat. */
interface Piece {
  doc: DocumentView;
  ids: readonly string[];
}

function withTiles(doc: DocumentView, ids: readonly string[]): Piece[] {
  const tiles = documentsElsewhere(doc).map(view => ({ doc: view, ids: view.root.children }));
  return [{ doc, ids }, ...tiles];
}

async function makeInSteps(
  pieces: readonly Piece[],
  { onProgress, signal, ...making }: Making & WorkControls,
): Promise<void> {
  signal?.throwIfAborted();
  const pause = timeSlices();
  for (const share of makeAll(pieces, making)) {
    const paused = pause();
    if (!paused) continue;
    onProgress?.(share);
    await paused;
    signal?.throwIfAborted();
  }
}

/** Makes all that some nodes show, in steps that answer the share that is done. What lies in tiles is repeated anywhere. */
function* makeAll([first, ...tiles]: readonly Piece[], making: Making): Steps {
  yield* makeEach(first.doc, recordsOf(first), making, [0, 1]);
  for (const tile of tiles)
    yield* makeEach(tile.doc, recordsOf(tile), { ...making, areas: undefined }, [1, 1]);
}

const recordsOf = ({ doc, ids }: Piece) => ids.map(id => doc.get(id));

type Steps = Generator<number, void>;
/** Which part of the whole some work is. */
type Stretch = readonly [from: number, to: number];

function* makeEach(
  doc: DocumentView,
  nodes: readonly (Node | undefined)[],
  making: Making,
  [from, to]: Stretch,
): Steps {
  const step = (to - from) / nodes.length;
  for (const [i, node] of nodes.entries())
    yield* makeArtwork(doc, node, making, [from + i * step, from + (i + 1) * step]);
}

/** Makes all that a node shows, which asks for whatever is needed for it. */
function* makeArtwork(doc: DocumentView, node: Node | undefined, making: Making, stretch: Stretch): Steps {
  if (!node || node.hidden) return;
  const { visit, asPicture } = making;
  const isStack = node.type === 'layer' && hasAppearance(node);
  const isMade = isStack || isLiveNode(node) || isPathOrCompound(node);
  // Text that is shown may flow around what isn't.
  const areas = node.textWrap ? undefined : making.areas;
  if (isMade && !isWithin(doc, node, areas)) return;
  visit?.(doc, node);
  const elsewhere = { visit, asPicture };
  const mask = isMasked(node) && maskArtOf(doc, node.opacityMask!);
  if (mask) yield* makeArtwork(mask.view, mask.root, elsewhere, stretch);
  if (isStack || isLiveNode(node)) {
    const make = isStack ? appearanceExpansion : generateLive;
    const { items, vdoc } = asPicture ? artworkAlike(doc, node, make) : make(doc, node);
    yield* makeEach(vdoc ?? doc, items, elsewhere, stretch);
  } else if (isPathOrCompound(node)) effectSubpaths(doc, node);
  else yield* makeEach(doc, childRecords(doc, node), { ...making, areas }, stretch);
  yield stretch[1];
}
