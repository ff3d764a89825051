import { newId } from '../../../core/document/ids';
import type { Node, StyleFields, Swatch } from '../../../core/document/node';
import type { ColorFields, SolidPaint } from '../../../core/document/paint-types';
import { chosenColor, colorOfBlack, isFullBlack } from '../../../engines/paint/chosen-color';
import { tintedColor } from '../../../engines/paint/swatch-link';
import { componentsToHex, type PdfColorSpace, type SpotInk } from '../../../engines/pdf/objects/color-spaces';

/**
 * Turns the colours of one file into what paints and stops say, with the inks that they are printed with. Spot inks become
 * swatches, one for each name.
 */
export class FileColors {
  readonly spots = new Map<string, Swatch & { paint: SolidPaint }>();
  /** Whether the file mixes colours of process inks. */
  usesInks = false;
  private readonly solids = new Map<PdfColorSpace, Map<string, SolidPaint>>();
  private readonly grays = new Map<ColorFields, number>();

  /** Puts a colour into a new record, which may still be changed by `finish`, and answers it. */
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
      // Tints look as the file says, until somebody gives their ink another color.
      const { cmyk, mode } = tintedColor(paint, tint);
      return Object.assign(record, { swatchId: id, ...(tint < 1 && { tint }), ...(cmyk && { mode, cmyk }) });
    }
    if (space.kind === 'gray') this.grays.set(record, space.toRGB(values)[0]);
    return record;
  }

  /** A copy of such a record with other fields beside its colour. */
  alike<T extends ColorFields, P extends object>(record: T, changes: P): T & P {
    const copy = { ...record, ...changes };
    const light = this.grays.get(record);
    if (light !== undefined) this.grays.set(copy, light);
    return copy;
  }

  /** A plain paint. The same colour is the same record, as thousands of paths may have it. */
  solid(space: PdfColorSpace, components: readonly number[], alpha = 1): SolidPaint {
    let known = this.solids.get(space);
    if (!known) this.solids.set(space, (known = new Map()));
    const key = `${components.join()}|${alpha}`;
    let paint = known.get(key);
    if (!paint) {
      paint = this.colored({ type: 'solid' as const }, space, components);
      if (alpha < 1) paint.opacity = Math.max(0, alpha);
      known.set(key, paint);
    }
    return paint;
  }

  /** The swatch of an ink. */
  spotSwatch({ name, rgb, cmyk }: SpotInk): Swatch & { paint: SolidPaint } {
    let swatch = this.spots.get(name);
    if (!swatch) {
      swatch = {
        id: newId('sw'),
        name,
        // Other documents, and whoever reads the swatch, take its inks from here.
        paint: { type: 'solid', ...chosenColor({ color: componentsToHex(rgb), ...(cmyk && { cmyk }) }) },
        ...{ spot: true, global: true },
        ...(cmyk && { mode: 'cmyk', spotCmyk: cmyk }),
      };
      this.spots.set(name, swatch);
    }
    return swatch;
  }

  /**
   * Whether artwork is mixed of light alone, though its file may be made for a press: such a document is one for screens,
   * or its colours would be converted when it is written again. Grays are printed with black ink, which only others have.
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
   * Whether as much artwork is mixed of inks as of light. A stamp or logo in inks makes no press file of a page for screens,
   * whose bright colours would then be converted.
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

  /** Has grays printed with black ink alone, once it is known that the document is made for a press. */
  grayIsBlackInk(): void {
    for (const [record, light] of this.grays) Object.assign(record, colorOfBlack(100 * (1 - light)));
    this.grays.clear();
  }
}
