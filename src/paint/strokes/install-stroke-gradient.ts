import { artworkModule, now } from '../../base/artwork-modules';
import { hasAppearance, isPathOrCompound } from '../../core/document/appearance';
import type { Node } from '../../core/document/node';
import { registerLiveKind } from '../../core/live/live-kinds';
import { pathEffectState } from '../../core/live/path-effects';
import { strokeGradientMode } from '../../engines/paint/stroke-gradient';

const artwork = artworkModule(() => import('./stroke-gradient-artwork'));

/** Registers gradients along and across strokes, which are drawn as many small pieces of one color each. */
export function installStrokeGradient(): void {
  registerLiveKind('strokeGradient', {
    bounds: 'source',
    paintsStroke: true,
    test: hasStrokeGradient,
    deps: () => [pathEffectState()],
    generate: (doc, node) => now(artwork)?.generateStrokeGradient(doc, node) ?? { items: [] },
    draw: (...drawing) => now(artwork)?.drawStrokeGradientNode(...drawing),
  });
}

/** Brushes and appearance stacks draw their strokes themselves. */
function hasStrokeGradient(node: Node): boolean {
  return (
    isPathOrCompound(node) &&
    node.strokeWidth > 0 &&
    strokeGradientMode(node.stroke) !== 'within' &&
    !node.brush &&
    !hasAppearance(node)
  );
}
