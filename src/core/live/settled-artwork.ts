import { artworkReady } from '../../base/artwork-modules';
import type { WorkControls } from '../../base/long-work';
import { sharedBounds } from '../bounds/node-bounds';
import { rectsIntersect } from '../bounds/rects';
import { hasAppearance, isPathOrCompound } from '../document/appearance';
import { childRecords, type DocumentView, documentsElsewhere } from '../document/document-view';
import type { Node } from '../document/node';
import type { Rect } from '../geometry/types';
import { appearanceExpansion } from './appearance-kind';
import { generateLive } from './generate-live';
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

/**
 * Resolves when nothing that the nodes show is provisional any more. To be awaited before artwork is expanded, exported
 * or replaced by a picture of it: what is still missing then would be missing for good.
 */
export async function artworkSettled(
  doc: DocumentView,
  ids: readonly string[] = doc.root.children,
): Promise<void> {
  await artworkReady();
  for (;;) {
    for (const id of ids) makeArtwork(doc, doc.get(id));
    for (const view of documentsElsewhere(doc))
      for (const id of view.root.children) makeArtwork(view, view.get(id));
    if (!awaited.size) return;
    await Promise.all(awaited);
  }
}

/** Work that leaves the page free. */
export type DrawingAhead = (controls: WorkControls) => Promise<void>;

/** Each answers what would make the page wait while it draws a node with all its effects. */
export const drawnAhead: ((doc: DocumentView, node: Node) => readonly DrawingAhead[])[] = [];

interface DrawnArtwork {
  areas?: readonly Rect[];
  /** The nodes are drawn, not written: artwork that has only moved is drawn from the records that it was made with. */
  asPicture?: boolean;
}

/**
 * The same as `artworkSettled` for whoever draws the nodes for a file, or those in one of some areas: what takes long is
 * worked out beforehand.
 */
export async function artworkDrawable(
  doc: DocumentView,
  ids: readonly string[] = doc.root.children,
  { areas, asPicture, onProgress, signal }: WorkControls & DrawnArtwork = {},
): Promise<void> {
  await artworkSettled(doc, ids);
  const works: DrawingAhead[] = [];
  const isShown = (node: Node) => {
    const bounds = sharedBounds(doc, node, 'painted');
    return !areas || (!!bounds && areas.some(area => rectsIntersect(area, bounds)));
  };
  const visit: Visit = (view, node) => {
    if (!node.effects?.length || (view === doc && !isShown(node))) return;
    for (const find of drawnAhead) works.push(...find(view, node));
  };
  for (const id of ids) makeArtwork(doc, doc.get(id), visit, asPicture);
  for (const [i, work] of works.entries()) {
    signal?.throwIfAborted();
    await work({ signal, onProgress: share => onProgress?.((i + share) / works.length) });
  }
}

type Visit = (doc: DocumentView, node: Node) => void;

/** Makes all that a node shows, which asks for whatever is needed for it. */
function makeArtwork(doc: DocumentView, node: Node | undefined, visit?: Visit, asPicture?: boolean): void {
  if (!node || node.hidden) return;
  visit?.(doc, node);
  const mask = isMasked(node) && maskArtOf(doc, node.opacityMask!);
  if (mask) makeArtwork(mask.view, mask.root, visit, asPicture);
  const isStack = node.type === 'layer' && hasAppearance(node);
  if (isStack || isLiveNode(node)) {
    const made = isStack ? appearanceExpansion(doc, node) : generateLive(doc, node);
    const { items, vdoc } = (asPicture && made.moved?.from) || made;
    for (const item of items) makeArtwork(vdoc ?? doc, item, visit, asPicture);
  } else if (isPathOrCompound(node)) effectSubpaths(doc, node);
  else for (const child of childRecords(doc, node)) makeArtwork(doc, child, visit, asPicture);
}
