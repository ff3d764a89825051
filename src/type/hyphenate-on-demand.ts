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
 * Loads a language's hyphenation patterns when text first needs them, and then sets and draws the text again. Output
 * waits for those of its document, or its lines would break otherwise than on screen a moment later.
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

/** Loads the patterns of every language in which one of the texts is hyphenated. */
export async function loadTextPatterns(texts: Iterable<TextNode>): Promise<void> {
  const missing = new Set([...texts].flatMap(missingPatterns));
  if (missing.size && (await Promise.all([...missing].map(load))).some(Boolean)) resetTextCaches();
}

/** The languages in which a text is hyphenated, but not by their patterns yet. */
export function missingPatterns(node: TextNode): string[] {
  if (!node.para.hyphenate && !node.paras?.some(own => own?.hyphenate)) return [];
  const languages = new Set(styledRanges(node).map(({ style }) => style.language));
  return [...languages].filter(tag => hyphenationAvailable(tag) && !patternsLoaded(tag));
}

/** Text whose patterns can't be had stays as it is. */
const load = (tag: string) => loadHyphenationPatterns(tag).catch(() => false);
