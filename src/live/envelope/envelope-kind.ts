import { artworkModule, now } from '../../base/artwork-modules';
import { isFiniteNumber } from '../../base/numbers';
import { framedTextLayouts } from '../../core/live/framed-texts';
import { registerLiveKind } from '../../core/live/live-kinds';
import { pathEffectState } from '../../core/live/path-effects';
import { isNumberList, isRecord, type Raw } from '../../files/format/check-values';
import { registerNodeCheck } from '../../files/format/node-checks';
import { nodeTypeWriters } from '../../io/export-hooks';
import { addIcons } from '../../shell/ui/icons';
import { isEditingEnvelopeContents, isEnvelope } from './envelope-records';

export const artwork = artworkModule(() => import('./envelope-artwork'));
const files = artworkModule(() => import('./write-warped-image'));

/** Has envelopes, and the images in them, drawn, measured, moved, expanded, written to files and read from them. */
export function registerEnvelopes(): void {
  addIcons({
    envelope: [
      ['path', { d: 'M3 7c6-5 12 5 18 0v10c-6 5-12-5-18 0z' }],
      ['path', { d: 'M9 5.5v9.8M15 8.7v9.8M3 12c6-5 12 5 18 0' }],
    ],
  });
  const shared: Omit<Parameters<typeof registerLiveKind>[1], 'test'> = {
    label: '<Envelope>',
    icon: 'envelope',
    deps(doc, node) {
      // The patterns of a document are kept in its root.
      const patterns = isEnvelope(node) && node.live.options?.distortPatterns ? doc.root : null;
      return [pathEffectState(), patterns, ...framedTextLayouts(doc, node)];
    },
    generate: (doc, node) => now(artwork)?.generateEnvelope(doc, node) ?? { items: node.children ?? [] },
    expandArtwork: (doc, node) =>
      now(artwork)?.expandEnvelopeArtwork(doc, node) ?? { items: node.children ?? [] },
    transformParams(node, matrix) {
      const live = isEnvelope(node) && now(artwork)?.transformEnvelopeLive(node.live, matrix);
      return live ? { live } : null;
    },
  };
  registerLiveKind('envelope', {
    ...shared,
    test: node => isEnvelope(node) && !isEditingEnvelopeContents(node),
    ownSpace: true,
  });
  registerLiveKind('envelopeContents', { ...shared, test: isEditingEnvelopeContents });
  registerLiveKind('warpedImage', {
    label: '<Image>',
    test: ({ type }) => type === 'warpedImage',
    exportSelf: true,
    generate: (doc, node) => now(artwork)?.warpedImageOutline(doc, node) ?? { items: [] },
    draw: (...drawing) => now(artwork)?.drawWarpedImage(...drawing),
    expandArtwork: (doc, node) => now(artwork)?.warpedImageArtwork(doc, node) ?? { items: [] },
  });
  registerNodeCheck('group', withSoundEnvelope);
  nodeTypeWriters.svg.warpedImage = (...image) => now(files)?.writeWarpedImageSvg(...image) ?? '';
  nodeTypeWriters.pdf.warpedImage = (...image) => now(files)?.writeWarpedImagePdf(...image);
}

const PLACES = ['x', 'y', 'lx', 'ly', 'rx', 'ry', 'ux', 'uy', 'dx', 'dy'];

/** An envelope from outside without a sound grid or frame becomes a plain group of its contents. */
function withSoundEnvelope(node: Raw): Raw {
  const live = node.live as Raw | undefined;
  if (live?.kind !== 'envelope') return node;
  const { mode, mesh, frame, warp, options } = live;
  const isSound =
    (mode === 'mesh' ? isMesh(mesh) : mode === 'warp') &&
    (frame == null || (isNumberList(frame) && frame.length >= 4)) &&
    [warp, options].every(part => part === undefined || isRecord(part));
  return isSound ? node : { ...node, live: undefined };
}

function isMesh(mesh: unknown): boolean {
  if (!isRecord(mesh)) return false;
  const { rows, cols, points, colStops, rowStops } = mesh;
  const isCount = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 1;
  return (
    isCount(rows) &&
    isCount(cols) &&
    Array.isArray(points) &&
    points.length === (rows + 1) * (cols + 1) &&
    points.every(point => isRecord(point) && PLACES.every(key => isFiniteNumber(point[key]))) &&
    [colStops, rowStops].every(stops => stops == null || isNumberList(stops))
  );
}
