import { wrap } from '../base/plug';
import { textNodes } from '../core/document/document-view';
import type { TextNode } from '../core/document/node';
import { resetTextCaches } from '../engines/type/layout/hooks';
import {
  hyphenationAvailable,
  loadHyphenationPatterns,
  patternsLoaded,
  setPatternLoader,
} from '../engines/type/layout/hyphenate';
import { styledRanges } from '../engines/type/layout/styled-ranges';
import type { App } from '../shell/app/app';

/**
 * Loads hyphenation patterns when text first needs them, then lays out the text again. Export and print wait
 * for the patterns, so that line breaks match the screen.
 */
export function hyphenateOnDemand(app: App): void {
  setPatternLoader(async tag => {
    if (!(await load(tag))) return;
    resetTextCaches();
    for (const view of app.views.values()) view.invalidate();
  });
  wrap(app, 'textFontsReady', fontsReady => async (doc = app.editor?.doc, needed) => {
    await Promise.all([fontsReady?.(doc, needed), loadTextPatterns(doc ? textNodes(doc) : [])]);
  });
}

/** Loads the patterns of all languages in which these texts are hyphenated. */
export async function loadTextPatterns(texts: Iterable<TextNode>): Promise<void> {
  const missing = new Set([...texts].flatMap(missingPatterns));
  if (missing.size && (await Promise.all([...missing].map(load))).some(Boolean)) resetTextCaches();
}

/** Returns the languages of hyphenated text whose patterns aren't loaded yet. */
export function missingPatterns(node: TextNode): string[] {
  if (!node.para.hyphenate && !node.paras?.some(own => own?.hyphenate)) return [];
  const languages = new Set(styledRanges(node).map(({ style }) => style.language));
  return [...languages].filter(tag => hyphenationAvailable(tag) && !patternsLoaded(tag));
}

/** If patterns can't be loaded, the text stays as it is. */
const load = (tag: string) => loadHyphenationPatterns(tag).catch(() => false);
