/*
 * Rewrites the per-unit measures of a paragraph in place. `adv` is how far the pen moves over a
 * unit, `kern` shifts the start of a unit, and `gw` is the glyph's share of the width.
 * `lineOffsets` later sums `kern` and `adv` into positions. Changes build on the current values,
 * so spacing applied twice to the same measures compounds. Optional arrays such as `tcy`, `gs`,
 * and `kin` are only created when a setting needs them.
 */
import type { ParaAttrs } from '../../../core/document/text-types';
import { isControlChar, isGlueSpace, isSpaceChar, isWordSpace } from './characters';
import { applyMojikumi, unkernMarks } from './east-asian';
import { meterOf } from './font-meter';
import { TextEngineHooks } from './hooks';
import type { CharMetrics, TateChuYoko } from './layout-types';
import { heightScale, spaceWidth, widthInPoints } from './measure-text';
import { justificationSettings } from './settings';

/** Sets runs of tate-chu-yoko characters horizontally within one em of the column. */
export function applyTateChuYoko(chars: CharMetrics): void {
  const { text, sty, adv } = chars;
  const belongs = (i: number) =>
    i < text.length &&
    sty[i]?.tcy &&
    adv[i] !== 0 &&
    !isSpaceChar(text[i]) &&
    !isGlueSpace(text[i]) &&
    !isControlChar(text[i]);
  for (let i = 0; i < text.length; i++) {
    if (!belongs(i)) continue;
    const start = i;
    let width = 0;
    const offsets: number[] = [];
    // Continuing units of a cluster may have no advance and fail `belongs`, so `joined` keeps them
    // in the run.
    for (; belongs(i) || (i > start && chars.joined?.[i]); i++) {
      offsets.push(width);
      width += chars.gw[i];
    }
    chars.tcy ??= new Array<TateChuYoko | null>(text.length).fill(null);
    for (let k = start; k < i; k++) {
      chars.tcy[k] = { s: start, w: width, off: offsets[k - start] };
      if (chars.rot) chars.rot[k] = 0;
      chars.kern[k] = 0;
      if (k === start) continue;
      chars.adv[k] = 0;
      chars.manual[k] = 0;
    }
    const style = sty[start];
    // The first unit carries the advance of the whole run and the others get 0. At 12 points with
    // a height scale of 1 and tracking of 50, that is 12.6, however many characters there are.
    adv[start] = style.fontSize * (heightScale(style) + style.tracking / 1000);
  }
}

/** Applies manual and optical kerning, whole-point widths, and the desired spacing of the paragraph. */
export function applyKerningModes(chars: CharMetrics, attrs: ParaAttrs): void {
  const { text, sty, adv, kern } = chars;
  for (let i = 0; i < text.length; i++) {
    const style = sty[i];
    if (style.kernMode === 'metrics' && style.fractionalWidths !== false) continue;
    if (i > 0 && style.kernMode !== 'metrics') {
      if (style.kernMode === 'none') kern[i] = 0;
      else kern[i] = opticalKern(chars, i) ?? kern[i];
    }
    // Rounds after the kerning is chosen, so that optical values become whole points, too. Desired
    // spacing comes later and can make widths fractional again.
    if (style.fractionalWidths === false && adv[i]) {
      adv[i] = Math.round(adv[i]);
      kern[i] = Math.round(kern[i]);
    }
  }
  if (hasDesiredSpacing(attrs)) applyDesiredSpacing(chars, attrs);
}

function opticalKern(chars: CharMetrics, i: number): number | null {
  const { text, sty, adv, disp } = chars;
  const style = sty[i];
  const isAlike = meterOf(sty[i - 1]) === meterOf(style) && chars.size[i - 1] === chars.size[i];
  // Returning null keeps the kerning that the unit already has.
  if (!isAlike || !(adv[i] > 0) || !(adv[i - 1] > 0)) return null;
  if (isControlChar(text[i]) || isControlChar(text[i - 1])) return null;
  const kern = TextEngineHooks.opticalKern?.(style, disp[i - 1], disp[i]);
  return kern == null ? null : widthInPoints(kern, style, chars.size[i]);
}

export function hasDesiredSpacing(attrs: ParaAttrs): boolean {
  const { wordDesired, letterDesired, glyphDesired } = justificationSettings(attrs);
  return wordDesired !== 100 || letterDesired !== 0 || glyphDesired !== 100;
}

/** Applies the desired spacing of a paragraph with its own justification settings. */
function applyDesiredSpacing(chars: CharMetrics, attrs: ParaAttrs): void {
  const settings = justificationSettings(attrs);
  const word = settings.wordDesired / 100;
  const letter = settings.letterDesired / 100;
  const glyph = settings.glyphDesired / 100;
  const { text, sty, adv, gw } = chars;
  for (let i = 0; i < text.length; i++) {
    if (!adv[i] || isControlChar(text[i])) continue;
    if (isWordSpace(text[i])) {
      adv[i] *= word;
      continue;
    }
    if (glyph !== 1) {
      chars.gs ??= new Float64Array(text.length).fill(1);
      chars.gs[i] = glyph;
      // Must precede the change of `gw`. Only the glyph's share grows: with `gw` 10, `adv` 10.5,
      // and a factor of 1.02, `adv` becomes 10.7.
      adv[i] += gw[i] * (glyph - 1);
      gw[i] *= glyph;
    }
    if (letter !== 0) adv[i] += spaceWidth(sty[i], chars.size[i]) * letter;
  }
}

export function applyEastAsianSpacing(chars: CharMetrics, attrs: ParaAttrs): void {
  const { text, sty, adv, kern, size, vertical } = chars;
  const isSpaced = attrs.mojikumi === 'basic';
  if (isSpaced) unkernMarks(text, kern);
  for (let i = 0; i < text.length; i++) {
    const { tsume, akiBefore, akiAfter } = sty[i];
    if ((!tsume && !akiBefore && !akiAfter) || !adv[i] || isControlChar(text[i])) continue;
    // Tsume trims the left bearing through `kern` and the right one through `adv`. At 50, bearings
    // of 1 and 2 points take 0.5 and 1 off. `lineOffsets` skips the kerning of a line's first
    // unit, so the left part has no effect there.
    if (tsume > 0 && !vertical) {
      const [left, right] = meterOf(sty[i]).sideBearings(chars.disp[i]);
      const share = Math.min(100, tsume) / 100;
      kern[i] -= share * widthInPoints(left, sty[i], size[i]);
      adv[i] -= share * widthInPoints(right, sty[i], size[i]);
    }
    if (akiBefore) kern[i] += akiBefore * size[i];
    if (akiAfter) adv[i] += akiAfter * size[i];
  }
  const end = text.endsWith('\n') ? text.length - 1 : text.length;
  if (attrs.kinsoku === 'soft' || attrs.kinsoku === 'hard') {
    // There is one entry per boundary, hence the extra one. For "ab\n", entries 0 to 2 are set and
    // the one after the line feed stays 0.
    chars.kin = new Uint8Array(text.length + 1).fill(attrs.kinsoku === 'soft' ? 1 : 2, 0, end + 1);
  }
  if (isSpaced) applyMojikumi(text, 0, end, adv, kern, size);
}
