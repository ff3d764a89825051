import type { ResolvedStyle } from '../../../core/document/text-types';
import type { Rect } from '../../../core/geometry/types';
import { findFontFamily } from '../fonts/catalog';
import { type GenericFamily, genericByName } from '../fonts/generic-family';
import { type MeasuringSurface, makeMeasuringSurface } from '../fonts/measuring-surface';
import { onTextCachesReset, TextEngineHooks } from './hooks';
import { isOneLetter, JOINER, joinsAt } from './letter-joining';

/**
 * Measures a font face on a canvas at 100 pixels. All sizes are scaled from that. Without a canvas, built-in
 * widths are used.
 */
export class FontMeter {
  private readonly advances = new Map<string, number>();
  /** Kerning by pair. Both characters form one number, which is several times faster than a string. */
  private readonly kerns = new Map<number | string, number>();
  private readonly joinings = new Map<string, Float64Array | null>();
  private readonly wordWidths = new Map<string, Float64Array>();
  private readonly bearings = new Map<string, [number, number]>();
  private readonly inks = new Map<string, Rect | null>();
  private heights: FontHeights | null = null;
  private reach: number | null = null;

  readonly font: string;
  /** Any style that uses the face. */
  private readonly style: ResolvedStyle;

  constructor(font: string, style: ResolvedStyle) {
    this.font = font;
    this.style = style;
  }

  /** Returns the width of a separate character. */
  glyphAdvance(character: string): number {
    let width = this.advances.get(character);
    if (width === undefined) {
      if (character > '\u00ff') TextEngineHooks.ensureFont?.(this.style, character);
      width = this.measure(character, true)?.width ?? builtInWidth(character);
      this.advances.set(character, width);
    }
    return width;
  }

  /** Whether the font turns digits around a fraction slash into a fraction, which is narrower. */
  drawsFractions(): boolean {
    return this.glyphAdvance('1\u20442') < 0.9 * (2 * this.glyphAdvance('1') + this.glyphAdvance('\u2044'));
  }

  /** Returns the difference between the width of a pair and the sum of its characters. */
  pairKerning(before: string, character: string): number {
    const single = before.length === 1 && character.length === 1;
    const pair = single ? (before.charCodeAt(0) << 16) | character.charCodeAt(0) : before + character;
    let kern = this.kerns.get(pair);
    if (kern === undefined) {
      const both = this.measure(before + character, true)?.width;
      kern = both === undefined ? 0 : both - this.glyphAdvance(before) - this.glyphAdvance(character);
      if (Math.abs(kern) < 0.001) kern = 0;
      this.kerns.set(pair, kern);
    }
    return kern;
  }

  /** Returns the width of a text drawn as one string, or null without a canvas. */
  stringWidth(text: string): number | null {
    return this.measure(text)?.width ?? null;
  }

  /**
   * Returns how the width of each character changes when the word is drawn as one string, with ligatures and
   * contextual forms. Returns null if nothing changes.
   */
  joining(word: string, characters: readonly string[]): Float64Array | null {
    let changes = this.joinings.get(word);
    if (changes === undefined) {
      if (this.joinings.size > MOST_WORDS) this.joinings.clear();
      changes = this.measureJoining(word, characters);
      this.joinings.set(word, changes);
    }
    return changes;
  }

  /**
   * Returns the width of each character in a word of a connected script. `before` and `after` are joiners if
   * the word continues there in another style.
   */
  joinedWidths(characters: readonly string[], before: string, after: string): Float64Array {
    const word = before + characters.join('') + after;
    let widths = this.wordWidths.get(word);
    if (widths) return widths;
    if (this.wordWidths.size > MOST_WORDS) this.wordWidths.clear();
    widths = this.measureJoined(word, characters, before);
    this.wordWidths.set(word, widths);
    return widths;
  }

  private measureJoined(word: string, characters: readonly string[], before: string): Float64Array {
    const widths = new Float64Array(characters.length);
    const surface = measuringSurfaces()?.[0];
    // A joiner at the end only has an effect in the direction of the letters.
    if (surface) surface.direction = 'rtl';
    let prefix = before;
    let [width, last] = [0, 0];
    for (const [i, character] of characters.entries()) {
      if (!character) continue;
      prefix += character;
      const joins = joinsAt(word, prefix.length) ? JOINER : '';
      const next = this.measure(prefix + joins)?.width ?? width + this.glyphAdvance(character);
      widths[i] = next - width;
      if (i && isOneLetter(characters[last], character))
        widths[last] = widths[i] = (widths[last] + widths[i]) / 2;
      width = next;
      last = i;
    }
    if (surface) surface.direction = 'ltr';
    return widths;
  }

  private measureJoining(word: string, characters: readonly string[]): Float64Array | null {
    const whole = this.measure(word)?.width;
    if (whole === undefined) return null;
    const changes = new Float64Array(characters.length);
    let apart = 0;
    let previous = '';
    characters.forEach((character, i) => {
      if (!character) return;
      changes[i] = this.glyphAdvance(character) + (previous ? this.pairKerning(previous, character) : 0);
      apart += changes[i];
      previous = character;
    });
    if (Math.abs(whole - apart) < 0.01) return null;
    let prefix = '';
    let width = 0;
    characters.forEach((character, i) => {
      prefix += character;
      const next = character ? this.measure(prefix)!.width : width;
      changes[i] = next - width - changes[i];
      width = next;
    });
    return changes;
  }

  /** Returns the white space on the left and right of a glyph, within its advance width. */
  sideBearings(character: string): [number, number] {
    let sides = this.bearings.get(character);
    if (!sides) {
      const advance = this.glyphAdvance(character);
      const ink = this.measure(character);
      const left = ink ? -ink.actualBoundingBoxLeft : Number.NaN;
      const right = ink ? ink.actualBoundingBoxRight : Number.NaN;
      sides =
        Number.isFinite(left) && Number.isFinite(right) && right > left
          ? [Math.max(0, left), Math.max(0, advance - right)]
          : [advance * 0.05, advance * 0.05];
      this.bearings.set(character, sides);
    }
    return sides;
  }

  /**
   * Returns the box around the drawn text, relative to its start on the baseline. Returns null without a
   * canvas.
   */
  inkBox(text: string): Rect | null {
    let box = this.inks.get(text);
    if (box === undefined) {
      const ink = this.measure(text);
      const { actualBoundingBoxLeft: left = 0, actualBoundingBoxAscent: up = 0 } = ink ?? {};
      box = ink && {
        x: -left,
        y: -up,
        w: left + ink.actualBoundingBoxRight,
        h: up + ink.actualBoundingBoxDescent,
      };
      if (this.inks.size > MOST_WORDS) this.inks.clear();
      this.inks.set(text, box);
    }
    return box;
  }

  /** Returns how far letters such as swashes extend beyond their advance width and the font's height. */
  overhang(): number {
    if (this.reach !== null) return this.reach;
    const { ascent, descent } = this.metrics();
    this.reach = 0;
    for (const letter of LETTERS) {
      const ink = this.measure(letter);
      if (!ink) break;
      const { actualBoundingBoxLeft: left, actualBoundingBoxRight: right } = ink;
      const { actualBoundingBoxAscent: up, actualBoundingBoxDescent: down } = ink;
      this.reach = Math.max(this.reach, left, right - ink.width, up - ascent, down - descent);
    }
    return this.reach;
  }

  metrics(): FontHeights {
    if (this.heights) return this.heights;
    const font = this.measure('Hxgjpq');
    this.heights = font?.fontBoundingBoxAscent
      ? {
          ascent: font.fontBoundingBoxAscent,
          descent: font.fontBoundingBoxDescent,
          capHeight: this.measure('H')?.actualBoundingBoxAscent || 70,
          xHeight: this.measure('x')?.actualBoundingBoxAscent || 50,
        }
      : { ascent: 80, descent: 20, capHeight: 70, xHeight: 50 };
    return this.heights;
  }

  /** Returns the height of an ideograph as a fraction of the em. */
  ideographicFace(): number {
    const ink = this.measure('\u56fd');
    const height = ink ? ink.actualBoundingBoxAscent + ink.actualBoundingBoxDescent : 0;
    return height > 20 && height < 120 ? height / 100 : 0.88;
  }

  /** Measures a text. `apart` turns off ligatures. */
  private measure(text: string, apart = false): TextMetrics | null {
    const surfaces = measuringSurfaces();
    if (!surfaces) return null;
    if (surfaceFont !== this.font) {
      surfaceFont = this.font;
      for (const surface of surfaces) surface.font = this.font;
    }
    return surfaces[apart ? 1 : 0].measureText(text);
  }
}

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz';

/** Maximum cached words per face. */
const MOST_WORDS = 20_000;

/** Heights at 100 pixels. */
export interface FontHeights {
  ascent: number;
  descent: number;
  capHeight: number;
  xHeight: number;
}

/** Returns the meter for a style's face. The first call also requests the font. */
export function meterOf(style: ResolvedStyle): FontMeter {
  const font = measurementFont(style);
  let meter = meters.get(font);
  if (!meter) {
    meters.set(font, (meter = new FontMeter(font, style)));
    TextEngineHooks.ensureFont?.(style);
  }
  return meter;
}

/** Returns a font string for the canvas. */
export function cssFont(
  style: Pick<ResolvedStyle, 'fontFamily' | 'fontWeight' | 'fontStyle' | 'fontSize'>,
  size = style.fontSize,
): string {
  const italic = style.fontStyle === 'italic' ? 'italic ' : '';
  const family = quoteFontFamily(style.fontFamily);
  return `${italic}${style.fontWeight || 400} ${size}px ${family}, "${SYMBOL_FAMILY}", ${standIn(style.fontFamily)}`;
}

/** Returns the fallback for missing characters. Only missing families have a fallback of their own kind. */
function standIn(family: string): GenericFamily {
  const kind = genericByName(family ?? '');
  return kind !== 'sans-serif' && findFontFamily(family) ? 'sans-serif' : kind;
}

/** Provides characters that other families lack, so that they look the same everywhere and have outlines. */
export const SYMBOL_FAMILY = 'Bundled Symbols';

/** Quotes a family name for a font string. Removes characters that could end the quotes. */
function quoteFontFamily(name: string): string {
  const family = name || 'sans-serif';
  if (/^[a-z-]+$/i.test(family)) return family;
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters end a quoted name
  return `"${family.replace(/["\\\u0000-\u001f\u007f]/g, '')}"`;
}

/** Returns the font string at 100 pixels, which is the cache key of a face. */
function measurementFont(style: ResolvedStyle): string {
  return cssFont(style, 100);
}

let meters = new Map<string, FontMeter>();
onTextCachesReset(() => {
  meters = new Map();
  surfaceFont = '';
});

let surfaces: [joining: MeasuringSurface, apart: MeasuringSurface] | null | undefined;
let surfaceFont = '';

/**
 * Returns the canvases for measuring, or null in Node. Browsers use no ligatures if there is any letter
 * spacing, so the second one has some.
 */
function measuringSurfaces(): [joining: MeasuringSurface, apart: MeasuringSurface] | null {
  if (surfaces !== undefined) return surfaces;
  const [joining, apart] = [makeMeasuringSurface(), makeMeasuringSurface()];
  // The same setting as for drawing. It also affects the kerning between letters and spaces.
  for (const surface of [joining, apart]) if (surface) surface.textRendering = 'geometricPrecision';
  if (apart && 'letterSpacing' in apart) apart.letterSpacing = '0.0001px';
  surfaces = joining && apart ? [joining, apart] : null;
  return surfaces;
}

function builtInWidth(character: string): number {
  if (character === ' ') return 27;
  if (/^[iljtf.,;:'!|]$/.test(character)) return 28;
  if (/^[mwMW]$/.test(character)) return 85;
  if (/^[A-Z]$/.test(character)) return 66;
  return character ? 55 : 0;
}
