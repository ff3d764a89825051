/*
 * Registers the live kinds for envelopes, for envelopes whose contents are being edited and for
 * distorted images, along with the export of those images. The drawing and writing code sits in
 * modules that are imported on demand. The callbacks reach it through `now`, and fall back to the
 * undistorted children or to nothing while a module isn't available.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { framedTextLayouts } from '../../core/live/framed-texts';
import { registerLiveKind } from '../../core/live/live-kinds';
import { pathEffectState } from '../../core/live/path-effects';
import { nodeTypeWriters } from '../../io/export-hooks';
import { addIcons } from '../../shell/ui/icons';
import { isEditingEnvelopeContents, isEnvelope } from './envelope-records';

/**
 * The dynamic import keeps the distortion code out of the initial load.
 */
export const artwork = artworkModule(() => import('./envelope-artwork'));
const files = artworkModule(() => import('./write-warped-image'));

/** Registers how envelopes and distorted images are generated, drawn, transformed and exported. */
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
    // Lists what the artwork depends on besides the node itself. A new outside input to
    // `generateEnvelope` belongs here too, or changes to it could leave old artwork in place. The
    // root is listed only if patterns are distorted, as it would otherwise tie the envelope to
    // unrelated edits.
    deps(doc, node) {
      // Patterns are stored in the root.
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
    // This test and the one for `envelopeContents` exclude each other, so an envelope changes its
    // kind when its contents are opened or closed. Only the closed kind has `ownSpace`.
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
  // The SVG writer has to return text, hence the empty string as its fallback.
  nodeTypeWriters.svg.warpedImage = (...image) => now(files)?.writeWarpedImageSvg(...image) ?? '';
  nodeTypeWriters.pdf.warpedImage = (...image) => now(files)?.writeWarpedImagePdf(...image);
}
