import { artworkModule, now } from '../base/artwork-modules';
import type { LiveKind } from '../core/live/live-kinds';
import { hasPathEffects, pathEffectState } from '../core/live/path-effects';
import { textEngine } from '../core/text/text-engine';

/** What draws text as outlines; it comes before the first text, as the type engine does. */
export const textEffects = artworkModule(() => import('./text-effects'));

/** Text with effects on outlines: it is drawn as its glyphs' outlines, and stays text. */
export const textEffectsKind: LiveKind = {
  test: node => node.type === 'text' && hasPathEffects(node),
  // A frame's text also changes with its thread, and with what it flows around.
  deps: (_doc, node) =>
    node.type === 'text' && node.kind === 'area'
      ? [pathEffectState(), now(textEngine)?.layoutText(node)]
      : [pathEffectState()],
  generate: (doc, node) => now(textEffects)?.generateTextEffects(doc, node) ?? { items: [] },
};
