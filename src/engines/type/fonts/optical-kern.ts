import { getOrMake } from '../../../base/get-or-make';
import type { ResolvedStyle } from '../../../core/document/text-types';
import { fontFaceKey } from './load-fonts';
import type { ParsedFont, PathCommand } from './parsed-font';
import { parsedFontFor } from './read-fonts';

/** The horizontal extent of a glyph in bands between baseline and cap height, at size 100. */
interface GlyphProfile {
  /** Smallest and largest x per band, or undefined if the band is empty. */
  left: (number | undefined)[];
  right: (number | undefined)[];
  advance: number;
}

const BANDS = 12;

const profiles = new Map<string, GlyphProfile | null>();
const kerns = new Map<string, number>();
const references = new Map<string, PairGap>();

/**
 * Returns the kerning, in hundredths of an em, that makes the gap between two characters look like the one
 * between n and l. Returns null if the font isn't parsed yet.
 */
export function opticalKernPair(style: ResolvedStyle, before: string, character: string): number | null {
  const font = parsedFontFor(style);
  const face = fontFaceKey(style);
  if (!font || !face) return null;
  const key = `${face}|${before}|${character}`;
  const known = kerns.get(key);
  if (known !== undefined) return known;
  const kern = kernOf(font, face, before, character);
  if (kerns.size > 20_000) kerns.clear();
  kerns.set(key, kern);
  return kern;
}

/** Minimum distance between letters, unless those of the reference pair are closer. Keeps serifs apart. */
const LEAST_GAP = 5;

function kernOf(font: ParsedFont, face: string, before: string, character: string): number {
  const gap = pairGap(profileOf(font, face, before), profileOf(font, face, character));
  if (!gap) return 0;
  const reference = referenceGap(font, face);
  const least = Math.min(LEAST_GAP, reference.narrowest) - gap.narrowest;
  const kern = Math.max(-15, Math.min(8, Math.max(reference.seen - gap.seen, Math.min(0, least))));
  return Math.round(kern * 10) / 10;
}

function referenceGap(font: ParsedFont, face: string): PairGap {
  let reference = references.get(face);
  if (!reference) {
    reference = pairGap(profileOf(font, face, 'n'), profileOf(font, face, 'l')) ?? { seen: 6, narrowest: 6 };
    references.set(face, reference);
  }
  return reference;
}

interface PairGap {
  narrowest: number;
  /** Half the sum of the narrowest and the mean distance. Distances are limited to 30. */
  seen: number;
}

function pairGap(before: GlyphProfile | null, after: GlyphProfile | null): PairGap | null {
  if (!before || !after) return null;
  const gaps: number[] = [];
  for (let band = 0; band < BANDS; band++) {
    const right = before.right[band];
    const left = after.left[band];
    if (right !== undefined && left !== undefined) gaps.push(before.advance - right + left);
  }
  if (!gaps.length) return null;
  const mean = gaps.reduce((sum, gap) => sum + Math.min(30, gap), 0) / gaps.length;
  const narrowest = Math.min(...gaps);
  return { narrowest, seen: (narrowest + mean) / 2 };
}

function profileOf(font: ParsedFont, face: string, character: string): GlyphProfile | null {
  const key = `${face}|${character}`;
  return getOrMake(profiles, key, () => measureProfile(font, character));
}

function measureProfile(font: ParsedFont, character: string): GlyphProfile | null {
  const glyph = font.charToGlyphIndex(character) ? font.charToGlyph(character) : null;
  if (!glyph) return null;
  const em = font.unitsPerEm || 1000;
  const capHeight = ((font.tables.os2?.sCapHeight || 0.7 * font.ascender) * 100) / em;
  const left: (number | undefined)[] = new Array(BANDS).fill(undefined);
  const right = [...left];
  const touch = (x: number, y: number) => {
    const band = Math.floor(((y + capHeight) / capHeight) * BANDS);
    if (band < 0 || band >= BANDS) return;
    left[band] = Math.min(left[band] ?? x, x);
    right[band] = Math.max(right[band] ?? x, x);
  };
  walkOutline(glyph.getPath(0, 0, 100).commands, capHeight / BANDS / 2, touch);
  return { left, right, advance: ((glyph.advanceWidth ?? 0) * 100) / em };
}

/** Visits points along an outline. On straight lines they are at most `step` apart. */
function walkOutline(commands: PathCommand[], step: number, visit: (x: number, y: number) => void): void {
  let [x, y, startX, startY] = [0, 0, 0, 0];
  const lineTo = (toX: number, toY: number) => {
    const pieces = Math.max(1, Math.ceil(Math.hypot(toX - x, toY - y) / step));
    for (let k = 0; k <= pieces; k++) visit(x + ((toX - x) * k) / pieces, y + ((toY - y) * k) / pieces);
    [x, y] = [toX, toY];
  };
  for (const c of commands) {
    if (c.type === 'M') [x, y, startX, startY] = [c.x, c.y, c.x, c.y];
    else if (c.type === 'L') lineTo(c.x, c.y);
    else if (c.type === 'Z') lineTo(startX, startY);
    else {
      const [fromX, fromY] = [x, y];
      for (let k = 1; k <= 8; k++) {
        const t = k / 8;
        const u = 1 - t;
        if (c.type === 'Q') {
          lineTo(
            u * u * fromX + 2 * u * t * c.x1 + t * t * c.x,
            u * u * fromY + 2 * u * t * c.y1 + t * t * c.y,
          );
        } else {
          lineTo(
            u ** 3 * fromX + 3 * u * u * t * c.x1 + 3 * u * t * t * c.x2 + t ** 3 * c.x,
            u ** 3 * fromY + 3 * u * u * t * c.y1 + 3 * u * t * t * c.y2 + t ** 3 * c.y,
          );
        }
      }
    }
  }
}
