/*
 * Registers two kinds of live artwork, one for paths with a brush and one for plain strokes of
 * varying width, and hooks `mirrorStroke` into transforms. The drawing and expanding callbacks
 * pass their work to the lazily imported module through `now`, and fall back to an empty list,
 * null or false when that yields nothing. No node matches both kinds, because the second requires
 * that no brush id is set.
 */
import { artworkModule, now } from '../base/artwork-modules';
import { transformHooks } from '../core/bounds/transform-hooks';
import { isPathOrCompound } from '../core/document/appearance';
import type { Node } from '../core/document/node';
import { registerLiveKind } from '../core/live/live-kinds';
import { pathEffectState } from '../core/live/path-effects';
import { isUniformProfile } from '../engines/brushes/width-profile';
import { findBrush } from './document-brushes';
import { mirrorStroke } from './mirror-stroke';

/** The module with brush artwork and built-in brushes. Loaded before the first document that uses them. */
export const brushArtwork = artworkModule(() => import('./brush-artwork'));

/** Registers brush strokes and strokes with width profiles as live artwork. */
export function registerStrokeKinds(): void {
  // The hook list is shared, so this check keeps a repeated call from adding the same hook twice.
  if (!transformHooks.includes(mirrorStroke)) transformHooks.push(mirrorStroke);
  registerLiveKind('brush', {
    bounds: 'source',
    paintsStroke: true,
    test: node => isPathOrCompound(node) && !!node.brush?.id,
    // The looked-up brush is a dependency, not just its id, because the artwork is made from its
    // definition.
    deps: (doc, node) => [pathEffectState(), findBrush(doc, node.brush?.id)],
    reach: (doc, node) => now(brushArtwork)?.brushedReach(doc, node) ?? null,
    generate: (doc, node) => now(brushArtwork)?.generateBrushed(doc, node) ?? { items: [] },
    expandArtwork: (doc, node) => now(brushArtwork)?.expandedBrushed(doc, node) ?? { items: [] },
    expand: (doc, node) => now(brushArtwork)?.expandBrushStroke(doc, node) ?? null,
  });
  registerLiveKind('variableWidth', {
    bounds: 'source',
    paintsStroke: true,
    test: hasVariableWidth,
    deps: () => [pathEffectState()],
    reach: (_, node) => now(brushArtwork)?.variableWidthReach(node) ?? null,
    generate: (doc, node) => now(brushArtwork)?.generateVariableWidth(doc, node) ?? { items: [] },
    draw: (...drawing) => now(brushArtwork)?.drawVariableWidth(...drawing) ?? false,
    expand: (doc, node) => now(brushArtwork)?.expandBrushStroke(doc, node) ?? null,
  });
}

/** Whether a node has a plain stroke with a width profile. */
function hasVariableWidth(node: Node): boolean {
  // A missing width counts as 0 and fails the last check, since a profile has nothing to vary
  // without stroke paint or width.
  const { stroke, strokeWidth = 0, brush, widthProfile } = node;
  return (
    isPathOrCompound(node) && !brush?.id && !isUniformProfile(widthProfile) && !!stroke && strokeWidth > 0
  );
}
