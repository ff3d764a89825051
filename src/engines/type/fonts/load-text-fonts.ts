import type { TextNode } from '../../../core/document/node';
import { uprightStyle } from '../layout/leaning-letters';
import { styledRanges } from '../layout/styled-ranges';
import { findFontFamily } from './catalog';
import { hasOpenTypeFeatures } from './features';
import { announceNow, findInstalledFonts, loadStyleFace } from './load-fonts';
import { loadParsedFont } from './read-fonts';

/** Characters that may be missing in the main file of a face. */
const BEYOND_MAIN_FILES = /[\u0100-\uffff]/g;

/** Loads all faces that texts use, and clears cached measurements. Skips fonts that aren't available. */
export async function loadTextFonts(texts: Iterable<TextNode>): Promise<void> {
  const loads: unknown[] = [];
  const nodes = [...texts];
  if (nodes.some(node => styledRanges(node).some(({ style }) => !findFontFamily(style.fontFamily))))
    await findInstalledFonts({ quietly: true });
  for (const node of nodes) {
    for (const { start, end, style } of styledRanges(node)) {
      loads.push(loadStyleFace(style));
      for (const character of new Set(node.text.slice(start, end).match(BEYOND_MAIN_FILES)))
        loads.push(loadStyleFace(style, character));
      // Vertical forms are only defined in the font itself.
      const needsGlyphs = node.vertical || hasOpenTypeFeatures(style) || style.kernMode === 'optical';
      if (needsGlyphs) loads.push(loadParsedFont(style));
      const upright = node.text.slice(start, end).match(BEYOND_MAIN_FILES) && uprightStyle(style);
      if (upright) loads.push(loadStyleFace(upright), loadParsedFont(style), loadParsedFont(upright));
    }
  }
  await Promise.all(loads);
  announceNow();
}
