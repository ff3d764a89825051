import { clamp } from '../../../base/numbers';
import { timeSlices } from '../../../base/time-slices';
import type { Cmyk, Paint } from '../../../core/document/paint-types';
import { blackForGray } from '../../../engines/color/icc/black-for-gray';
import { plainPress } from '../../../engines/color/icc/plain-press';
import type { Press } from '../../../engines/color/icc/press';
import { LEAST_INK } from '../../../engines/color/icc/press-models';
import { colorTransform } from '../../../engines/color/profiles/profile-transforms';
import { colorConverter, hexToRgb, type PixelConverter } from '../../../engines/paint/color';
import { namedInks } from '../../../engines/paint/named-inks';
import { spotCoverage } from '../../../engines/paint/spot-coverage';
import type { PdfFile } from '../../../engines/pdf/objects/pdf-file';
import type { PdfResources } from '../../../engines/pdf/objects/pdf-resources';
import { formatPdfNumber, pdfName } from '../../../engines/pdf/objects/pdf-syntax';
import type { ColorConversion, PdfSpotInk, PdfWriterOptions } from './pdf-writer-options';

/** A solid paint, or only its color. */
export type PlainColor = string | (Partial<Extract<Paint, { type: 'solid' }>> & { color: string });

/** Returns the brightness of a color in a mask. Channels are from 0 to 255, the result is from 0 to 1. */
export type Shade = (r: number, g: number, b: number) => number;

/** Weighs the channels like the canvas. */
const brightness: Shade = (r, g, b) => (0.2126 * r + 0.7152 * g + 0.0722 * b) / 255;

export const SHADES = {
  light: brightness,
  /** For inverted masks, since not all viewers can invert one. */
  dark: (r, g, b) => 1 - brightness(r, g, b),
  /** For masks in which only shapes count. */
  black: () => 0,
} satisfies Record<string, Shade>;

/** Returns the name of a shade for cache keys. */
export function shadeName(shade: Shade): string {
  return Object.entries(SHADES).find(([, each]) => each === shade)?.[0] ?? '';
}

/**
 * The maximum number of colors in a picture that are converted exactly because they fill an area. Otherwise,
 * a seam might show beside a shape in the same color.
 */
const MOST_AREAS = 4000;

/**
 * The maximum number of converted colors to cache for a picture. In photos, few pixels have a unique color.
 */
const MOST_KNOWN = 1 << 18;

/** How many bytes of a picture are converted before checking the time. */
const PIECE = 1 << 18;

const OPERATORS = { DeviceGray: ['g', 'G'], DeviceRGB: ['rg', 'RG'], DeviceCMYK: ['k', 'K'] } as const;

/** Converts colors of the document to those of a file. */
export class PdfColors {
  readonly deviceSpace: 'DeviceRGB' | 'DeviceCMYK';
  /** Color spaces with a profile that replace the device color spaces. */
  readonly defaults: Readonly<Record<string, number>>;
  /** Set while a mask is written, where only brightness counts. */
  shade: Shade | null = null;
  private readonly file: PdfFile;
  private readonly options: PdfWriterOptions;
  /** The conversions for creating plates. */
  readonly press: Press;
  private readonly toCmyk: ColorConversion;
  /** The object of the output's color space; null if it has no profile. */
  private readonly icc: number | null;
  private readonly profiles = new Map<Uint8Array, number>();
  /** Formatted components by color. */
  private readonly texts = new Map<string, string>();
  private blacks: Uint8Array | undefined;
  private readonly separations = new Map<string, number>();

  constructor(file: PdfFile, options: PdfWriterOptions) {
    this.file = file;
    this.options = options;
    const isCmyk = options.colorSpace === 'cmyk';
    this.deviceSpace = isCmyk ? 'DeviceCMYK' : 'DeviceRGB';
    const { profile = 'basic', cmykTransform } = options;
    const standard = () => colorTransform('srgb', profile, { intent: 'relative', bpc: true });
    this.toCmyk = cmykTransform ?? (isCmyk ? standard() : null) ?? plainPress();
    const { convert, fast } = this.toCmyk;
    this.press = { convert, fast, numbers: options.cmykNumbers };
    const { iccCMYK, iccRGB } = options;
    const described = (profile: { bytes: Uint8Array } | null | undefined, n: number) =>
      profile ? file.add(`[/ICCBased ${this.iccStream(profile.bytes, n)} 0 R]`) : null;
    this.icc = isCmyk ? described(iccCMYK, 4) : described(iccRGB, 3);
    const rgb = isCmyk ? described(iccRGB, 3) : this.icc;
    this.defaults = {
      ...(isCmyk && this.icc ? { DefaultCMYK: this.icc } : {}),
      ...(rgb ? { DefaultRGB: rgb } : {}),
    };
  }

  get isCmyk(): boolean {
    return this.deviceSpace === 'DeviceCMYK';
  }

  /** The color space of pictures, gradients and groups. */
  get spaceRef(): string {
    if (this.shade) return '/DeviceGray';
    return this.icc ? `${this.icc} 0 R` : `/${this.deviceSpace}`;
  }

  /** Returns the object of a profile. The same bytes are written only once. */
  iccStream(bytes: Uint8Array, components: number): number {
    let stream = this.profiles.get(bytes);
    if (stream === undefined) {
      stream = this.file.addStream(`/N ${components}`, bytes, { compress: true });
      this.profiles.set(bytes, stream);
    }
    return stream;
  }

  /** Returns the components of a color, from 0 to 1. */
  colorValues(paint: PlainColor): number[] {
    const { color, swatchId, tint } = typeof paint === 'string' ? ({ color: paint } as const) : paint;
    const { r, g, b } = hexToRgb(color);
    if (this.shade) return [this.shade(r, g, b)];
    const rgb = [r / 255, g / 255, b / 255];
    if (!this.isCmyk) return Array.from(this.options.rgbTransform?.convert(rgb) ?? rgb);
    const definition = swatchId && this.options.spotEquivalents?.get(swatchId);
    if (definition) {
      const coverage = spotCoverage(color, definition.color, tint);
      return inks(definition).map(value => value * coverage);
    }
    const cmyk = this.namedInks(paint);
    if (cmyk) return Array.from(this.options.cmykNumbers?.convert(inks(cmyk)) ?? inks(cmyk));
    return Array.from(this.toCmyk.convert(rgb), value => (value < LEAST_INK ? 0 : value));
  }

  /** Returns the components of a color as text. */
  text(paint: PlainColor): string {
    const isPlain = typeof paint === 'string' || !(paint.swatchId || this.namedInks(paint));
    const color = typeof paint === 'string' ? paint : paint.color;
    let text = isPlain && !this.shade ? this.texts.get(color) : undefined;
    if (text === undefined) {
      text = this.colorValues(paint)
        .map(value => formatPdfNumber(value))
        .join(' ');
      if (isPlain && !this.shade) this.texts.set(color, text);
    }
    return text;
  }

  /** Returns operators that set the fill or stroke color. */
  colorOps(resources: PdfResources, paint: PlainColor, stroking = false): string {
    const swatchId = typeof paint === 'string' ? undefined : paint.swatchId;
    const ink = swatchId && !this.shade && this.options.spots?.get(swatchId);
    if (!ink) {
      const operator = OPERATORS[this.shade ? 'DeviceGray' : this.deviceSpace][stroking ? 1 : 0];
      return `${this.text(paint)} ${operator}\n`;
    }
    const { color, tint } = paint as { color: string; tint?: number };
    const space = this.separationSpace(ink.name, this.alternateOf(ink));
    return this.separationOps(resources, space, spotCoverage(color, ink.color, tint), stroking);
  }

  /** Returns the color that replaces a full ink where it isn't available. */
  alternateOf({ cmyk, color }: PdfSpotInk): number[] {
    return cmyk && this.isCmyk ? inks(cmyk) : this.colorValues(color);
  }

  /** Returns operators for the registration color, which prints on every plate. */
  registrationOps(resources: PdfResources, stroking = false): string {
    const space = this.separationSpace('All', this.isCmyk ? [1, 1, 1, 1] : [0, 0, 0]);
    return this.separationOps(resources, space, 1, stroking);
  }

  /** Returns the color space of an ink. `alternate` is the color that replaces the full ink. */
  separationSpace(ink: string, alternate: readonly number[]): number {
    const full = alternate.map(value => formatPdfNumber(value)).join(' ');
    const key = `${ink}|${full}`;
    let space = this.separations.get(key);
    if (space === undefined) {
      // Without ink, the paper is white, which is 1 in each RGB channel.
      const none = alternate.map(() => (this.isCmyk ? 0 : 1)).join(' ');
      const tints = `<< /FunctionType 2 /Domain [0 1] /C0 [${none}] /C1 [${full}] /N 1 >>`;
      space = this.file.add(`[/Separation ${pdfName(ink, 'Spot')} ${this.spaceRef} ${tints}]`);
      this.separations.set(key, space);
    }
    return space;
  }

  /** Converts pixels to samples in the output's color space, without their opacity. */
  async samples(pixels: Uint8ClampedArray): Promise<Uint8Array<ArrayBuffer>> {
    const { shade } = this;
    const conversion = this.isCmyk ? this.toCmyk : this.options.rgbTransform;
    const channels = shade ? 1 : this.isCmyk ? 4 : 3;
    const samples = new Uint8Array((pixels.length / 4) * channels);
    if (shade) {
      for (let i = 0, at = 0; i < samples.length; i++, at += 4)
        samples[i] = Math.round(255 * shade(pixels[at], pixels[at + 1], pixels[at + 2]));
      return samples;
    }
    if (!conversion) {
      for (let i = 0, at = 0; i < samples.length; i += 3, at += 4) {
        samples[i] = pixels[at];
        samples[i + 1] = pixels[at + 1];
        samples[i + 2] = pixels[at + 2];
      }
      return samples;
    }
    const quick = conversion.fast?.bind(conversion) ?? conversion.convert.bind(conversion);
    const rgb = [0, 0, 0];
    const out = new Float64Array(channels);
    const areas = new Map<number, ArrayLike<number>>();
    const pause = timeSlices();
    const colorAt = (at: number) => (pixels[at] << 16) | (pixels[at + 1] << 8) | pixels[at + 2];
    // An odd number, so that each of the three channels affects the place.
    const places = Math.min(MOST_KNOWN, pixels.length / 4) | 1;
    const known = new Int32Array(places).fill(-1);
    const knownSamples = new Uint8Array(places * channels);
    let last = -1;
    for (let i = 0, at = 0, color = colorAt(0); i < samples.length; at += 4) {
      const next = colorAt(at + 4);
      const place = color % places;
      const isNewArea = color !== last && color === next && areas.size < MOST_AREAS && !areas.has(color);
      if (isNewArea || known[place] !== color) {
        for (let k = 0; k < 3; k++) rgb[k] = pixels[at + k] / 255;
        if (isNewArea) areas.set(color, conversion.convert(rgb));
        const converted = areas.get(color) ?? quick(rgb, out);
        for (let k = 0; k < channels; k++)
          knownSamples[place * channels + k] = Math.round(clamp(converted[k], 0, 1) * 255);
        known[place] = color;
      }
      for (let k = 0; k < channels; k++) samples[i++] = knownSamples[place * channels + k];
      last = color;
      color = next;
      if (at % PIECE === 0) await pause();
    }
    return samples;
  }

  /** The amount of black ink that looks like each shade of gray, from 0 to 255. */
  get blackForGray(): Uint8Array {
    this.blacks ??= blackForGray(this.lookOfInks()).map(light => 255 - light);
    return this.blacks;
  }

  private lookOfInks(): PixelConverter['toRgb'] {
    const { profile } = this.options;
    const look = profile ? colorTransform(profile, 'srgb', { intent: 'relative', bpc: true }) : null;
    if (!look) return colorConverter.toRgb;
    return ink => {
      const [r, g, b] = look.convert(inks(ink));
      return { r: 255 * r, g: 255 * g, b: 255 * b };
    };
  }

  /** Runs `write` while colors are converted to their brightness in a mask. */
  async shaded<T>(shade: Shade, write: () => Promise<T>): Promise<T> {
    const outer = this.shade;
    this.shade = shade;
    try {
      return await write();
    } finally {
      this.shade = outer;
    }
  }

  private namedInks(paint: PlainColor): Cmyk | undefined {
    return typeof paint === 'string' ? undefined : namedInks(paint, this.options.plainBlack);
  }

  private separationOps(resources: PdfResources, space: number, tint: number, stroking: boolean): string {
    const name = resources.name(resources.colorspace, 'CS', space);
    return `/${name} ${stroking ? 'CS' : 'cs'} ${formatPdfNumber(tint)} ${stroking ? 'SCN' : 'scn'}\n`;
  }
}

/** Converts ink percentages to values from 0 to 1. */
function inks({ c, m, y, k }: Cmyk): number[] {
  return [c, m, y, k].map(value => clamp(value / 100, 0, 1));
}
