import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { dependencesOf, recordsBelow } from '../../core/live/generate-live';
import { liveGeneratorsVersion } from '../../core/live/live-kinds';
import { isMasked, maskArtOf } from '../../core/live/mask-art';
import { onPathEffectCachesCleared } from '../../core/live/path-effects';
import type { DrawOptions } from '../../core/render/draw-options';

/** Incremented when artwork can look different although no record has changed. */
let epoch = 0;
onPathEffectCachesCleared(() => epoch++);

interface Known {
  doc: DocumentView;
  version: number | undefined;
  values: readonly unknown[];
}

const identities = new WeakMap<Node, Known>();

/**
 * Returns everything that affects the look of a node apart from its own record. Equal lists mean identical
 * artwork. Returns the same list as long as the document is unchanged.
 */
export function artworkIdentity(
  doc: DocumentView,
  node: Node,
  { dimImages, overprint, repaint }: DrawOptions,
): readonly unknown[] {
  const { nodesVersion: version } = doc;
  let known = identities.get(node);
  if (!known || known.doc !== doc || version === undefined || known.version !== version) {
    known = { doc, version, values: whatShows(doc, node) };
    identities.set(node, known);
  }
  // Missing options count as turned off.
  const look = [dimImages || 0, !!overprint, repaint ?? null];
  return [doc.root, epoch, liveGeneratorsVersion(), ...look, ...known.values];
}

function whatShows(doc: DocumentView, node: Node): unknown[] {
  const below = recordsBelow(doc, node);
  const values: unknown[] = [...below];
  for (const record of [node, ...below]) {
    if (record.type === 'image') values.push(doc.assets.get(record.asset));
    const mask = isMasked(record) && maskArtOf(doc, record.opacityMask!);
    if (mask) values.push(mask.root, ...recordsBelow(mask.view, mask.root));
  }
  for (const dependence of dependencesOf(doc, node, below)) values.push(...dependence.values);
  return values;
}
