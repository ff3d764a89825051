import { getOrMake } from '../../../base/get-or-make';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { matchFace } from '../fonts/catalog';
import { servingFace } from '../fonts/load-fonts';
import { parsedFontFor } from '../fonts/read-fonts';
import type { LeaningStyle } from '../fonts/synthetic-italic';

/** `len` UTF-16 units with the same style. */
export interface StyleSpan {
  len: number;
  style: ResolvedStyle;
}

/** If italic faces lack any of these, the upright faces do as well. */
const LATIN_ONLY = /^[\0-\u024f\u2000-\u206f]*$/;
const LETTER = /\p{L}/u;

/**
 * Replaces italics with slanted upright letters where an installed italic face lacks letters, mostly Hebrew
 * and Arabic ones. Otherwise every program would use a different fallback font, and the letters would have no
 * outlines.
 */
export function withLeaningLetters(text: string, spans: readonly StyleSpan[]): readonly StyleSpan[] {
  if (LATIN_ONLY.test(text)) return spans;
  let end = 0;
  return spans.flatMap(span => {
    const part = text.slice(end, (end += span.len));
    const upright = LATIN_ONLY.test(part) ? null : uprightStyle(span.style);
    if (!upright) return span;
    const [own, other] = [parsedFontFor(span.style), parsedFontFor(upright)];
    if (!own || !other) return span;
    const isLacking = (letter: string) => !own.charToGlyphIndex(letter) && !!other.charToGlyphIndex(letter);
    const pieces: StyleSpan[] = [];
    // Digits and punctuation get the same style as the word before them.
    let style = isLacking(LETTER.exec(part)?.[0] ?? ' ') ? upright : span.style;
    for (const letter of part) {
      if (LETTER.test(letter)) style = isLacking(letter) ? upright : span.style;
      const last = pieces.at(-1);
      if (last?.style === style) last.len += letter.length;
      else pieces.push({ len: letter.length, style });
    }
    return pieces;
  });
}

const uprightStyles = new WeakMap<ResolvedStyle, LeaningStyle>();

/** Returns the upright style for letters that an installed italic face may lack, or null for other faces. */
export function uprightStyle(style: ResolvedStyle): LeaningStyle | null {
  const serving = style.fontStyle === 'italic' ? servingFace(style) : null;
  const isInstalled = serving?.family.source === 'local' && serving.face.style === 'italic';
  if (!isInstalled || matchFace(serving.family, style.fontWeight, 'normal')?.style !== 'normal') return null;
  return getOrMake(uprightStyles, style, () => ({ ...style, fontStyle: 'normal', leans: true }));
}
