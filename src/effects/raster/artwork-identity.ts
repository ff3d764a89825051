import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { dependencesOf, recordsBelow } from '../../core/live/generate-live';
import { liveGeneratorsVersion } from '../../core/live/live-kinds';
import { isMasked, maskArtOf } from '../../core/live/mask-art';
import { onPathEffectCachesCleared } from '../../core/live/path-effects';
import type { DrawOptions } from '../../core/render/draw-options';

/** Rises when artwork may look different though no record has changed. */
let epoch = 0;
onPathEffectCachesCleared(() => epoch++);

interface Known {
  doc: DocumentView;
  version: number | undefined;
  values: readonly unknown[];
}

const identities = new WeakMap<Node, Known>();

/**
 * All that decides how a node looks, beside its own record: two lists with the same values stand for the same artwork.
 * While the document is unchanged the answer is the same list.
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
  // What one view doesn't say, another one says is off.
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
