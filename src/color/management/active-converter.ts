import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { profileEvents } from '../../engines/color/profiles/profile-registry';
import { cmykToRgb, type InkTable, type PixelConverter, rgbToCmyk } from '../../engines/paint/color';
import type { App } from '../../shell/app/app';
import { documentCmykToRgbTransform, documentRgbToCmykTransform, gamutCorrection } from './document-profiles';

type Direction = 'toCmyk' | 'toRgb';

interface Transforms {
  toCmyk: ColorTransform | null;
  toRgb: ColorTransform | null;
  forPixels: PixelConverter;
}

/** Converts between RGB and CMYK with the profiles of the active document. */
export class ActiveConverter implements PixelConverter {
  private readonly app: App;
  private found: Transforms | null = null;
  /** The profiles and settings that `found` was created for. */
  private state: readonly unknown[] = [];

  constructor(app: App) {
    this.app = app;
    const forget = () => {
      this.found = null;
    };
    app.own(profileEvents.on('change', forget));
    app.own(profileEvents.on('loaded', forget));
  }

  readonly toCmyk: PixelConverter['toCmyk'] = color => convert(this.transforms, 'convert').toCmyk(color);
  readonly toRgb: PixelConverter['toRgb'] = ink => convert(this.transforms, 'convert').toRgb(ink);

  readonly gamut = ({ r, g, b }: { r: number; g: number; b: number }) => {
    const printed = gamutCorrection(this.app, this.app.editor?.doc, [r / 255, g / 255, b / 255]);
    return printed && { r: printed[0] * 255, g: printed[1] * 255, b: printed[2] * 255 };
  };

  readonly isForPress = (): boolean => this.app.editor?.doc.root.colorMode === 'CMYK';

  /** Returns the same object until the profiles change. */
  readonly forPixels = (): PixelConverter => this.transforms.forPixels;

  readonly inkTable = async (): Promise<InkTable | null> => {
    const table = await this.transforms.toRgb?.prepare();
    return table ? { points: table.n, data: table.data } : null;
  };

  /** Cached, since looking up the transforms takes longer than converting a color. */
  private get transforms(): Transforms {
    const { app } = this;
    const doc = app.editor?.doc;
    const state = [doc?.root.colorProfile, app.prefs.get('colorSettings')];
    if (!this.found || state.some((value, i) => value !== this.state[i])) {
      this.state = state;
      const toCmyk = documentRgbToCmykTransform(app, doc);
      const toRgb = documentCmykToRgbTransform(app, doc);
      this.found = { toCmyk, toRgb, forPixels: convert({ toCmyk, toRgb }, 'fast') };
    }
    return this.found;
  }
}

/** Creates a converter that is either exact (`convert`) or uses lookup tables (`fast`). */
function convert(
  transforms: Record<Direction, ColorTransform | null>,
  way: 'convert' | 'fast',
): PixelConverter {
  const there = transforms.toCmyk?.[way];
  const back = transforms.toRgb?.[way];
  return {
    toCmyk(color) {
      if (!there) return rgbToCmyk(color);
      const [c, m, y, k] = there([color.r / 255, color.g / 255, color.b / 255]);
      return { c: c * 100, m: m * 100, y: y * 100, k: k * 100 };
    },
    toRgb(ink) {
      if (!back) return cmykToRgb(ink);
      const [r, g, b] = back([ink.c / 100, ink.m / 100, ink.y / 100, ink.k / 100]);
      return { r: r * 255, g: g * 255, b: b * 255 };
    },
  };
}
