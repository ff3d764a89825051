import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { invertMatrix } from '../../core/geometry/matrix';
import type { Rect } from '../../core/geometry/types';
import { generateLive } from '../../core/live/generate-live';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { artworkSettled } from '../../core/live/settled-artwork';
import { meshBounds } from '../../engines/mesh/mesh-node';
import { type ContentItem, collectContentItem, contentsBounds } from './content-items';
import { ContentsDistortion } from './distort-contents';
import { envelopeFrame, envelopeMapping, envelopeTolerance, smallestBend } from './envelope-mapping';
import { type EnvelopeNode, isEnvelope, normalizeEnvelopeOptions } from './envelope-records';
import { expandWarpedImage } from './expand-warped-image';
import { isWarpedImage } from './warped-image';

export { drawWarpedImage } from './draw-warped-image';
export { transformEnvelopeLive } from './envelope-mapping';
export { warpedImageArtwork, warpedImageOutline } from './expand-warped-image';

/** The contents' bounds used for each generated artwork, keyed by its `extra` map. */
const boundsOfResults = new WeakMap<object, Rect>();

/** Generates the distorted contents of an envelope. */
export function generateEnvelope(doc: DocumentView, node: Node): GeneratedArtwork {
  if (!isEnvelope(node)) return { items: [] };
  const { live } = node;
  const options = normalizeEnvelopeOptions(live.options);
  const items = collectContents(doc, node);
  const bounds = widened(contentsBounds(items, invertMatrix(envelopeFrame(node))));
  const mapping = envelopeMapping(live, bounds);
  if (!mapping || !bounds) return { items: [] };
  const size = Math.max(diagonal(bounds), live.mode === 'mesh' ? diagonal(meshBounds(live.mesh!)) : 0);
  const distortion = new ContentsDistortion(doc, node.id, options, {
    mapping,
    tolerance: envelopeTolerance(options.fidelity, size),
    step: Math.max(1e-4, size * 1e-6),
    detail: smallestBend(live, bounds),
  });
  const artwork = items.flatMap(item => distortion.distortContentItem(item) ?? []);
  boundsOfResults.set(distortion.extra, bounds);
  return { items: artwork, extra: distortion.extra };
}

/** Returns the bounds of the contents in the envelope's frame, or null if nothing is visible. */
export function envelopeContentsBounds(doc: DocumentView, envelope: EnvelopeNode): Rect | null {
  const items = collectContents(doc, envelope);
  return widened(contentsBounds(items, invertMatrix(envelopeFrame(envelope))));
}

/** Like `envelopeContentsBounds`, but reuses the bounds of the generated artwork. */
export function lastContentsBounds(doc: DocumentView, envelope: EnvelopeNode): Rect | null {
  return boundsOfResults.get(generateLive(doc, envelope).extra) ?? envelopeContentsBounds(doc, envelope);
}

/** Resolves when the contents can be measured: texts have no outlines until their fonts are loaded. */
export async function contentsMeasurable(doc: DocumentView, ids: readonly string[]): Promise<void> {
  for (const id of ids) collectContentItem(doc, doc.get(id), { distortAppearance: true });
  await artworkSettled(doc, ids);
}

/** Generates the artwork with plain nodes instead of distorted images. */
export function expandEnvelopeArtwork(doc: DocumentView, node: Node): GeneratedArtwork {
  return withPlainImages(doc, generateEnvelope(doc, node));
}

/** Replaces distorted images in generated artwork with plain nodes. */
export function withPlainImages(doc: DocumentView, { items, extra }: GeneratedArtwork): GeneratedArtwork {
  for (const each of [...(extra?.values() ?? [])]) {
    if (!isWarpedImage(each)) continue;
    const { root, nodes } = expandWarpedImage(doc, each);
    extra!.set(each.id, { ...root, id: each.id });
    for (const further of nodes) extra!.set(further.id, further);
  }
  return { items, extra };
}

function collectContents(doc: DocumentView, envelope: EnvelopeNode): ContentItem[] {
  const { distortAppearance } = normalizeEnvelopeOptions(envelope.live.options);
  const source = envelope.live.editing === 'contents' ? undefined : envelope.id;
  return childRecords(doc, envelope).flatMap(
    child => collectContentItem(doc, child, { distortAppearance, source }) ?? [],
  );
}

/**
 * Gives bounds without width or height, such as those of a line, a small size, so that they can be distorted.
 */
function widened(bounds: Rect | null): Rect | null {
  if (!bounds) return null;
  let { x, y, w, h } = bounds;
  const margin = Math.max(w, h, 1) * 0.005;
  if (w < 1e-6) [x, w] = [x - margin, 2 * margin];
  if (h < 1e-6) [y, h] = [y - margin, 2 * margin];
  return { x, y, w, h };
}

function diagonal({ w, h }: Rect): number {
  return Math.hypot(w, h);
}
