import type { ResolvedStyle } from '../../../core/document/text-types';
import { isGlueSpace, isSpaceChar } from './characters';
import { meterOf } from './font-meter';
import { TextEngineHooks } from './hooks';
import { type CharMetrics, COVERED, UNSHAPED } from './layout-types';
import { heightScale, widthInPoints } from './measure-text';

/** Code points that are upright in vertical text, from Unicode's Vertical_Orientation (U and Tu). */
const UPRIGHT = (
  'a7 a9 ae b1 bc-be d7 f7 2ea-2eb 1100-11ff 1401-167f 18b0-18ff 2016 2020-2021 2030-2031 ' +
  '203b-203c 2042 2047-2049 2051 2065 20dd-20e0 20e2-20e4 2100-2101 2103-2109 210f 2113-2114 ' +
  '2116-2117 211e-2123 2125 2127 2129 212e 2135-213f 2145-214a 214c-214d 214f-2189 218c-218f ' +
  '221e 2234-2235 2300-2307 230c-231f 2324-2328 232b 237d-239a 23be-23cd 23cf 23d1-23db ' +
  '23e2-2422 2424-24ff 25a0-2619 2620-2767 2776-2793 2b12-2b2f 2b50-2b59 2b97 2bb8-2bd1 ' +
  '2bd3-2beb 2bf0-2bff 2e50-2e51 2e80-3007 3012-3013 3020-302f 3031-309f 30a1-30fb 30fd-a4cf ' +
  'a960-a97f ac00-d7ff e000-faff fe10-fe1f fe30-fe48 fe50-fe57 fe5f-fe62 fe67-fe6f ff01-ff07 ' +
  'ff0a-ff0c ff0e-ff19 ff1f-ff3a ff3c ff3e ff40-ff5a ffe0-ffe2 ffe4-ffe7 fff0-fff8 fffc-fffd ' +
  '10980-1099f 11580-115ff 11a00-11abf 13000-1467f 16fe0-1b2ff 1cf00-1d1ff 1d2e0-1d37f ' +
  '1d800-1daaf 1f000-1f7ff 1f900-1faff 20000-3fffd'
)
  .split(' ')
  .map(range => range.split('-').map(code => Number.parseInt(code, 16)))
  .map(([first, last = first]) => ({ first, last }));

/** Brackets, dashes, leaders, connected scripts, and the like, which are never upright. */
const ALWAYS_TURNED =
  /^[\p{Script=Arabic}\p{Script=Syriac}\p{Ps}\p{Pe}\p{Pd}\u2025\u2026\u30a0\u30fc\uff1a\uff1b\uff5c]/u;

function standsUpright(character: string): boolean {
  const code = character.codePointAt(0)!;
  if (code < 0xa7) return false;
  const range = UPRIGHT.findLast(({ first }) => first <= code);
  return !!range && code <= range.last;
}

/** Whether a character is upright in vertical text although Unicode's rules would rotate it. */
export function isRaised(character: string): boolean {
  return !standsUpright(character) && !ALWAYS_TURNED.test(character) && !isSpaceChar(character);
}

/**
 * Applies vertical forms to a range: those of the font, or a quarter turn for characters that lie on their
 * side.
 */
export function applyVerticalForms(
  chars: CharMetrics,
  start: number,
  end: number,
  style: ResolvedStyle,
): void {
  const { disp, adv, gw, kern, size } = chars;
  const height = style.fontSize * heightScale(style);
  for (let i = start; i < end; i++) {
    const character = disp[i];
    if (!character || character === '\n' || chars.glyph?.[i] === COVERED) continue;
    const glyph = TextEngineHooks.verticalGlyph?.(style, character, chars.glyph?.[i] ?? UNSHAPED) ?? null;
    if (glyph !== null) {
      chars.glyph ??= new Int32Array(chars.text.length).fill(UNSHAPED);
      chars.glyph[i] = glyph;
      continue;
    }
    const lies = style.verticalRoman ? !standsUpright(character) : ALWAYS_TURNED.test(character);
    if (!lies) continue;
    adv[i] += gw[i] - height;
    if (isSpaceChar(character) || isGlueSpace(character)) continue;
    chars.rot ??= new Uint8Array(chars.text.length);
    chars.rot[i] = 1;
    const follows = i > 0 && chars.rot[i - 1] === 1 && size[i] === size[i - 1];
    if (
      !follows ||
      meterOf(chars.sty[i - 1]) !== meterOf(style) ||
      (chars.glyph?.[i] ?? UNSHAPED) !== UNSHAPED
    )
      continue;
    kern[i] = widthInPoints(meterOf(style).pairKerning(disp[i - 1], character), style, size[i]);
  }
}

/**
 * Returns how far a comma or full stop is moved in vertical text if the font has no vertical form, in em. The
 * move is from the lower left of its square to the upper right.
 */
export function movedInColumn(character: string): number {
  return '\u3001\u3002\uff0c\uff0e'.includes(character) ? 0.6 : 0;
}
