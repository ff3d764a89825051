import type { ColorFunction } from './clut';
import { D50_WHITE, saturateRgb, srgbToXyz, xyzToSrgb } from './color-math';
import type { Triple } from './matrix3';
import { inkReflectance, type PressState, pressRgbToCmyk, pressStateOf, withoutBlack } from './press-inks';
import type { ProfileModel, RenderingIntent } from './profile-model';

/**
 * The saturation of colors before they become ink. Perceptual colors are a little duller, so that vivid ones
 * still differ; saturated ones are more vivid than they were.
 */
const SATURATION = { perceptual: 0.92, saturation: 1.1 };

/** Returns a press model as a profile. Its colors are sRGB, and the paper counts as white. */
export function pressProfileModel(key: string): ProfileModel {
  const state = pressStateOf(key);
  const blackXyz = srgbToXyz(state.blackRel);
  const toPcs = { stretched: toXyz(state, true), exact: toXyz(state, false) };
  const fromPcs: Record<RenderingIntent, ColorFunction> = {
    perceptual: xyz => pressRgbToCmyk(state, saturateRgb(xyzToSrgb(xyz), SATURATION.perceptual)),
    saturation: xyz => pressRgbToCmyk(state, saturateRgb(xyzToSrgb(xyz), SATURATION.saturation)),
    relative: xyz => pressRgbToCmyk(state, xyzToSrgb(xyz), false),
    absolute: xyz => pressRgbToCmyk(state, xyzToSrgb(xyz), false),
  };
  return {
    key: `press:${key}`,
    name: state.model.label,
    colorSpace: 'CMYK',
    channels: 4,
    deviceClass: 'prtr',
    version: 2,
    press: key,
    costly: true,
    mediaWhite: srgbToXyz(state.paper),
    toPcs: intent => (reachesBlack(intent) ? toPcs.stretched : toPcs.exact),
    fromPcs: intent => fromPcs[intent],
    blackPoint: intent =>
      reachesBlack(intent) ? [0, 0, 0] : (D50_WHITE.map(white => white * blackXyz[1]) as unknown as Triple),
  };
}

/** Whether an intent maps the darkest printable color to black. */
const reachesBlack = (intent: RenderingIntent): boolean => intent === 'perceptual' || intent === 'saturation';

function toXyz(state: PressState, stretch: boolean): ColorFunction {
  const { blackRel } = state;
  return cmyk => {
    const rgb = inkReflectance(state, cmyk);
    return srgbToXyz(stretch ? rgb.map((value, t) => withoutBlack(value, blackRel[t])) : rgb);
  };
}
