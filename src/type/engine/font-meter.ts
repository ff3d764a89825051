import { onTextCachesReset, TextEngineHooks } from './hooks';
import type { ResolvedStyle } from './text-types';

/**
 * Widths and heights of one face, asked of the drawing surface once at 100 pixels and scaled from there
 * to every size. Without a surface, built-in widths take their place.
 */
export class FontMeter {
  private readonly advances = new Map<string, number>();
  private readonly kerns = new Map<string, number>();
  private readonly bearings = new Map<string, [number, number]>();
  private heights: FontHeights | null = null;

  readonly font: string;

  constructor(font: string) {
    this.font = font;
  }

  advance(character: string): number {
    let width = this.advances.get(character);
    if (width === undefined) {
      width = this.measure(character)?.width ?? builtInWidth(character);
      this.advances.set(character, width);
    }
    return width;
  }

  /** What the pair is wider or narrower than its two characters apart. */
  kern(before: string, character: string): number {
    const pair = before + character;
    let kern = this.kerns.get(pair);
    if (kern === undefined) {
      const both = this.measure(pair)?.width;
      kern = both === undefined ? 0 : both - this.advance(before) - this.advance(character);
      if (Math.abs(kern) < 0.001) kern = 0;
      this.kerns.set(pair, kern);
    }
    return kern;
  }

  /** The white space inside the advance, to the left and to the right of the ink. */
  sideBearings(character: string): [number, number] {
    let sides = this.bearings.get(character);
    if (!sides) {
      const advance = this.advance(character);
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

  /** The height of an ideograph as a fraction of the em. */
  ideographicFace(): number {
    const ink = this.measure('\u56fd');
    const height = ink ? ink.actualBoundingBoxAscent + ink.actualBoundingBoxDescent : 0;
    return height > 20 && height < 120 ? height / 100 : 0.88;
  }

  private measure(text: string): TextMetrics | null {
    const surface = measuringSurface();
    if (!surface) return null;
    if (surfaceFont !== this.font) surface.font = surfaceFont = this.font;
    return surface.measureText(text);
  }
}

/** Heights at 100 pixels. */
export interface FontHeights {
  ascent: number;
  descent: number;
  capHeight: number;
  xHeight: number;
}

/** The meter of a style's face; the first call for a face also asks for it to be loaded. */
export function meterOf(style: ResolvedStyle): FontMeter {
  const font = measurementFont(style);
  let meter = meters.get(font);
  if (!meter) {
    meters.set(font, (meter = new FontMeter(font)));
    TextEngineHooks.ensureFont?.(style);
  }
  return meter;
}

/** The style as a font string of the drawing surface. */
export function cssFont(style: ResolvedStyle, size = style.fontSize): string {
  const italic = style.fontStyle === 'italic' ? 'italic ' : '';
  return `${italic}${style.fontWeight || 400} ${size}px ${quoteFontFamily(style.fontFamily)}, sans-serif`;
}

/** A family name as it may stand in a font string; what could break out of the quotes is dropped. */
export function quoteFontFamily(name: string): string {
  const family = name || 'sans-serif';
  if (/^[a-z-]+$/i.test(family)) return family;
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters end a quoted name
  return `"${family.replace(/["\\\u0000-\u001f\u007f]/g, '')}"`;
}

/** The font string at 100 pixels: the key under which everything about a face is remembered. */
export function measurementFont(style: ResolvedStyle): string {
  return cssFont(style, 100);
}

let meters = new Map<string, FontMeter>();
onTextCachesReset(() => {
  meters = new Map();
  surfaceFont = '';
});

type Surface = OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D;
let surface: Surface | null | undefined;
let surfaceFont = '';

/** Tried once; in Node there is none. */
function measuringSurface(): Surface | null {
  if (surface !== undefined) return surface;
  surface = null;
  try {
    if (typeof OffscreenCanvas !== 'undefined') surface = new OffscreenCanvas(1, 1).getContext('2d');
    else if (typeof document !== 'undefined') surface = document.createElement('canvas').getContext('2d');
    if (surface && 'letterSpacing' in surface) surface.letterSpacing = '0px';
  } catch {
    surface = null;
  }
  return surface;
}

function builtInWidth(character: string): number {
  if (character === ' ') return 27;
  if (/^[iljtf.,;:'!|]$/.test(character)) return 28;
  if (/^[mwMW]$/.test(character)) return 85;
  if (/^[A-Z]$/.test(character)) return 66;
  return character ? 55 : 0;
}
