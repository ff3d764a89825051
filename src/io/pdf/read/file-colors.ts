import { getOrMake } from '../../../base/get-or-make';
import { newId } from '../../../core/document/ids';
import type { Node, StyleFields, Swatch } from '../../../core/document/node';
import type { ColorFields, SolidPaint } from '../../../core/document/paint-types';
import { chosenColor, colorOfBlack, isFullBlack } from '../../../engines/paint/chosen-color';
import { tintedColor } from '../../../engines/paint/swatch-link';
import { componentsToHex, type PdfColorSpace, type SpotInk } from '../../../engines/pdf/objects/color-spaces';

/**
 * Converts the colors of a file to those of paints and gradient stops, including their inks. Each spot ink
 * becomes one swatch.
 */
export class FileColors {
  readonly spots = new Map<string, Swatch & { paint: SolidPaint }>();
  /** Whether the file uses process colors. */
  usesInks = false;
  private readonly solids = new Map<PdfColorSpace, Map<string, SolidPaint>>();
  private readonly grays = new Map<ColorFields, number>();

  /** Adds a color to a record and returns the record. `grayIsBlackInk` may still change its color. */
  colored<T extends object>(given: T, space: PdfColorSpace, components: readonly number[]): T & ColorFields {
    const values = components.length ? components : space.initial;
    const record: T & ColorFields = Object.assign(given, { color: componentsToHex(space.toRGB(values)) });
    const cmyk = space.toCmyk?.(values);
    if (cmyk) {
      this.usesInks = true;
      return Object.assign(
        record,
        { mode: 'cmyk' as const, cmyk },
        isFullBlack(cmyk) && { color: '#000000' },
      );
    }
    const spot = space.toSpot?.(values);
    if (spot) {
      const tint = Math.round(spot.tint * 1000) / 1000;
      const { id, paint } = this.spotSwatch(spot.ink);
      // `color` stays as in the file until the color of the ink is edited.
      const { cmyk, mode } = tintedColor(paint, tint);
      return Object.assign(record, { swatchId: id, ...(tint < 1 && { tint }), ...(cmyk && { mode, cmyk }) });
    }
    if (space.kind === 'gray') this.grays.set(record, space.toRGB(values)[0]);
    return record;
  }

  /** Copies a record with changes. Use it instead of a spread, since grays are tracked by their records. */
  alike<T extends ColorFields, P extends object>(record: T, changes: P): T & P {
    const copy = { ...record, ...changes };
    const light = this.grays.get(record);
    if (light !== undefined) this.grays.set(copy, light);
    return copy;
  }

  /** Returns a solid paint. Equal colors share one record, since thousands of paths may use them. */
  solid(space: PdfColorSpace, components: readonly number[], alpha = 1): SolidPaint {
    const known = getOrMake(this.solids, space, () => new Map());
    const key = `${components.join()}|${alpha}`;
    let paint = known.get(key);
    if (!paint) {
      paint = this.colored({ type: 'solid' as const }, space, components);
      if (alpha < 1) paint.opacity = Math.max(0, alpha);
      known.set(key, paint);
    }
    return paint;
  }

  /** Returns the swatch of a spot ink, and creates it on first use. */
  spotSwatch({ name, rgb, cmyk }: SpotInk): Swatch & { paint: SolidPaint } {
    let swatch = this.spots.get(name);
    if (!swatch) {
      swatch = {
        id: newId('sw'),
        name,
        // Other documents read the inks from this paint.
        paint: { type: 'solid', ...chosenColor({ color: componentsToHex(rgb), ...(cmyk && { cmyk }) }) },
        spot: true,
        global: true,
        ...(cmyk && { mode: 'cmyk', spotCmyk: cmyk }),
      };
      this.spots.set(name, swatch);
    }
    return swatch;
  }

  /**
   * Whether artwork has only RGB colors, even in a file made for print. Such a document has to stay RGB, or
   * its colors would be converted when it is saved again. Grays count as black ink.
   */
  isOfLight(artwork: Iterable<Node>): boolean {
    let hasColors = false;
    for (const { fill, stroke } of artwork as Iterable<Partial<StyleFields>>)
      for (const paint of [fill, stroke]) {
        if (paint?.type !== 'solid') continue;
        if (this.grays.has(paint)) return false;
        hasColors = true;
      }
    return hasColors && !this.usesInks;
  }

  /**
   * Whether at least half of the colors are inks. A single logo in CMYK must not turn a page for screens into
   * a print document, which would convert its bright colors.
   */
  isOfInks(artwork: Iterable<Node>): boolean {
    if (!this.usesInks) return false;
    let [inks, light] = [0, 0];
    for (const { fill, stroke } of artwork as Iterable<Partial<StyleFields>>)
      for (const paint of [fill, stroke]) {
        const color = paint && 'stops' in paint ? paint.stops[0] : paint?.type === 'solid' ? paint : null;
        if (!color || color.swatchId || this.grays.has(color)) continue;
        if (color.cmyk) inks++;
        else light++;
      }
    return inks >= light;
  }

  /** Converts all grays to pure black ink. Only for documents that are made for print. */
  grayIsBlackInk(): void {
    for (const [record, light] of this.grays) Object.assign(record, colorOfBlack(100 * (1 - light)));
    this.grays.clear();
  }
}
