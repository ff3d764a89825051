import { artworkModule, now } from '../base/artwork-modules';
import type { LiveKind } from '../core/live/live-kinds';
import { hasPathEffects, pathEffectState } from '../core/live/path-effects';
import { textEngine } from '../core/text/text-engine';

/** The module that draws text as outlines. Loaded before the first text. */
export const textEffects = artworkModule(() => import('./text-effects'));

/** Draws text with path effects as outlines. It stays editable. */
export const textEffectsKind: LiveKind = {
  test: node => node.type === 'text' && hasPathEffects(node),
  // The text of a frame also depends on its thread and on the objects that it wraps around.
  deps: (_doc, node) =>
    node.type === 'text' && node.kind === 'area'
      ? [pathEffectState(), now(textEngine)?.layoutText(node)]
      : [pathEffectState()],
  generate: (doc, node) => now(textEffects)?.generateTextEffects(doc, node) ?? { items: [] },
};
