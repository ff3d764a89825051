import type { DocumentView } from '../../../core/document/document-view';
import type { TextNode } from '../../../core/document/node';
import { styledRanges } from '../../../engines/type/layout/styled-ranges';
import type { TextRange } from '../../../type/editing/type-session';
import { storyFrames } from '../../../type/stories/story-frames';
import { type DocumentText, documentTexts } from '../texts/document-texts';
import { nextRange, type PlacedRange } from '../texts/next-range';
import { type FontUse, fontKey } from './font-usage';

/** Whether a text can be selected on the canvas. */
const isInReach = ({ inside, isLocked, isHidden }: DocumentText) => !inside && !isLocked && !isHidden;

/**
 * Returns the next range in a font, wrapping around at the end of the document. Returns null if there is none
 * that can be selected.
 */
export function nextFontMatch(doc: DocumentView, key: string, from: PlacedRange | null): PlacedRange | null {
  const texts = documentTexts(doc).filter(text => isInReach(text) && text.node.text);
  const found = nextRange(texts, from, ({ node }) => stretchesIn(node, key));
  return found && { id: found.text.id, ...found.range };
}

/** Returns the objects on the canvas that use a font. Includes all frames of a thread. */
export function selectableTexts(doc: DocumentView, font: FontUse | undefined): string[] {
  return documentTexts(doc)
    .filter(text => isInReach(text) && font?.objects.has(text.id))
    .flatMap(({ node }) => storyFrames(doc, node).map(({ id }) => id));
}

/** Names a symbol, pattern or mask that uses a font, since its text can't be selected on the canvas. */
export function placeOutOfReach(doc: DocumentView, font: FontUse | undefined): string | null {
  return documentTexts(doc).find(({ id, inside }) => inside && font?.objects.has(id))?.inside ?? null;
}

/** Returns the ranges with a given font, regardless of other attributes. */
function stretchesIn(node: TextNode, key: string): TextRange[] {
  const stretches: TextRange[] = [];
  for (const { start, end, style } of styledRanges(node)) {
    if (fontKey(style) !== key) continue;
    const last = stretches.at(-1);
    if (last?.end === start) last.end = end;
    else stretches.push({ start, end });
  }
  return stretches;
}
