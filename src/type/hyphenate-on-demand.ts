import type { App } from '../shell/app/app';
import { resetTextCaches } from './engine/hooks';
import { loadHyphenationPatterns, setPatternLoader } from './hyphenation/hyphenate';

/** Loads a language's hyphenation patterns when text first needs them, and then sets and draws the text again. */
export function hyphenateOnDemand(app: App): void {
  setPatternLoader(async tag => {
    // Without its patterns the text stays as it is.
    const loaded = await loadHyphenationPatterns(tag).catch(() => false);
    if (!loaded) return;
    resetTextCaches();
    for (const view of app.views.values()) view.invalidate();
  });
}
