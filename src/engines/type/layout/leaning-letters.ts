import type { ResolvedStyle } from '../../../core/document/text-types';
import { matchFace } from '../fonts/catalog';
import { parsedFontFor, servingFace } from '../fonts/load-fonts';
import type { LeaningStyle } from '../fonts/synthetic-italic';

/** `len` units in one style. */
export interface StyleSpan {
  len: number;
  style: ResolvedStyle;
}

/** Most italic faces have all of these, or the upright ones lack them, too. */
const LATIN_ONLY = /^[\0-\u024f\u2000-\u206f]*$/;
const LETTER = /\p{L}/u;

/**
 * The italic faces of many installed families lack letters that their upright ones have, above all those of Hebrew and
 * Arabic. These are set upright and made to lean, like those of a family without italics: every program would take another
 * font for them, and none would have their outlines.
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
    // Digits and signs look like the word before them.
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

/** The style for letters that an installed italic face may lack; null for any other face. */
export function uprightStyle(style: ResolvedStyle): LeaningStyle | null {
  const serving = style.fontStyle === 'italic' ? servingFace(style) : null;
  const isInstalled = serving?.family.source === 'local' && serving.face.style === 'italic';
  if (!isInstalled || matchFace(serving.family, style.fontWeight)?.style !== 'normal') return null;
  let upright = uprightStyles.get(style);
  if (!upright) uprightStyles.set(style, (upright = { ...style, fontStyle: 'normal', leans: true }));
  return upright;
}
