/*
 * Implements the operators that set and report colors, color spaces and patterns. PostScript has a
 * single current color, so each change stores one shared value as both fill and stroke of the
 * graphics state. Beside it, the state keeps the space as a PDF value and as the program's own
 * object, which must change together with the color space. Patterns pass through `makepattern`,
 * which records their placement, and are then prepared as PDF tiles when they are set. Inside
 * uncolored glyphs and patterns, setting a color has no effect.
 */
import { getOrMake } from '../../../base/get-or-make';
import { identityMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { hsvToRgb, rgbToHsv } from '../../../engines/paint/color';
import {
  type DeviceFamily,
  deviceColorSpace,
  PATTERN_SPACE,
  parseColorSpace,
} from '../../../engines/pdf/objects/color-spaces';
import { PdfDict, PdfName, PdfStream } from '../../../engines/pdf/objects/values';
import type { StateColor } from '../../pdf/read/graphics-state';
import type { Work } from '../../pdf/read/operators';
import { preparePattern } from '../../pdf/read/patterns';
import { REPEAT_TAG } from '../../pdf/text-marks';
import type { PostScriptInterpreter } from '../interpreter';
import { numbersIn, readMatrix } from '../matrices';
import { PsArray, PsDict, PsError, PsName, type PsObject, type PsOperators, type Rest } from '../objects';
import { colorSpaceValue, psToPdfObject } from '../pdf-values';

const NAMES = { gray: 'DeviceGray', rgb: 'DeviceRGB', cmyk: 'DeviceCMYK' } as const;

/** Whether color operators are ignored, since an uncolored glyph has the color of its text. */
const keepsColor = (ps: PostScriptInterpreter) => !!ps.glyph?.isUncolored;

function setDevice(ps: PostScriptInterpreter, family: DeviceFamily, comps: number[]): void {
  if (keepsColor(ps)) return;
  const { gs } = ps;
  gs.fill = gs.stroke = { space: deviceColorSpace(ps.it.doc, family), comps, pattern: null };
  gs.spaceValue = PdfName.get(NAMES[family]);
  // Clears the object of an earlier `setcolorspace`, so that `currentSpace` derives its answer
  // from the device space instead.
  gs.spaceObject = null;
}

function setSpace(ps: PostScriptInterpreter): void {
  const object = ps.pop();
  // Tested only after the operand is popped, so that the stack ends up the same whether or not the
  // color is ignored.
  if (keepsColor(ps)) return;
  const { gs, it } = ps;
  const value = colorSpaceValue(ps, object);
  const space = parseColorSpace(it.doc, value);
  gs.fill = gs.stroke = { space, comps: space.initial, pattern: null };
  gs.spaceValue = value;
  gs.spaceObject = object;
}

function setColor(ps: PostScriptInterpreter): Rest {
  const { gs } = ps;
  const { space } = gs.fill;
  // Returns the generator unfinished, as work that remains, because drawing the tile runs a
  // procedure of the program.
  if (space.kind === 'pattern') return setPattern(ps);
  const comps = ps.nums(space.n);
  if (!keepsColor(ps)) gs.fill = gs.stroke = { space, comps, pattern: null };
  return undefined;
}

/** Sets a pattern. If it is uncolored, its color precedes it on the stack. */
function* setPattern(ps: PostScriptInterpreter): Work {
  const { gs, it } = ps;
  const dict = ps.pop();
  const base = gs.fill.space.base ?? null;
  const isUncolored = dict instanceof PsDict && dict.get('PaintType') === 2;
  // The color lies below the pattern on the stack, so it can be read only after the dictionary is
  // popped, and only if the space has a base that tells the number of components.
  const comps = isUncolored && base ? ps.nums(base.n) : [];
  if (!(dict instanceof PsDict) || keepsColor(ps)) return;
  const space = gs.fill.space.kind === 'pattern' ? gs.fill.space : PATTERN_SPACE;
  const made = dict.get('Implementation');
  const placed = made instanceof PsArray ? (made.list().map(each => numbersIn(each)) as Matrix[]) : [];
  // Uses the matrices that `makePattern` stored. A dictionary without them gets the identity and
  // the base matrix of the page.
  const [own = identityMatrix(), ctm = ps.base] = placed;
  const pattern = getOrMake(patterns, dict, () => patternValue(ps, dict));
  // The stored transformation applies here, not the current one, so later changes of the
  // coordinate system don't move the pattern.
  const chosen = { pattern, comps, space: base, base: multiplyMatrix(ctm, own) };
  yield* preparePattern(it, chosen, false, function* (tile) {
    const { gs: outer, gstack, glyph } = ps;
    // An empty stack keeps the pattern's procedure from restoring graphics states that were saved
    // outside it.
    ps.gstack = [];
    ps.glyph = isUncolored ? { width: [0, 0], isUncolored } : null;
    ps.gs = Object.assign(ps.newState(tile.ctm), tile);
    try {
      ps.push(dict);
      yield* ps.call(dict.get('PaintProc') ?? null);
    } finally {
      // Runs even if the procedure throws, so that the surrounding state, its stack and the glyph
      // return together.
      Object.assign(ps, { gs: outer, gstack, glyph });
    }
  });
  gs.fill = gs.stroke = { space, comps, pattern: chosen };
}

/** The PDF values of patterns. Each pattern keeps its value, so that its tile is drawn only once. */
const patterns = new WeakMap<PsDict, PdfDict | PdfStream>();

function patternValue(ps: PostScriptInterpreter, dict: PsDict): PdfDict | PdfStream {
  const value = new PdfDict();
  const isShading = dict.get('PatternType') === 2;
  const keys = isShading
    ? ['PatternType', 'Shading']
    : ['PatternType', 'PaintType', 'BBox', 'XStep', 'YStep', REPEAT_TAG];
  for (const key of keys) value.set(key, psToPdfObject(ps, dict.get(key) ?? null));
  // The stream has no content of its own, since the tile is drawn by `PaintProc` in `setPattern`.
  return isShading ? value : new PdfStream(value, new Uint8Array());
}

function makePattern(ps: PostScriptInterpreter): void {
  const [matrix, dict] = [readMatrix(ps.pop()), ps.pop()];
  if (!(dict instanceof PsDict)) throw new PsError('typecheck', 'makepattern');
  // Leaves the given dictionary unchanged, so that it can serve for several patterns with
  // different matrices. Each copy is also a separate key in `patterns`.
  const copy = new PsDict(dict.map);
  copy.set('Implementation', new PsArray([new PsArray([...matrix]), new PsArray([...ps.gs.ctm])]));
  ps.push(copy);
}

function colorRGB({ space, comps }: StateColor): number[] {
  return space.toRGB(comps.length ? comps : space.initial).slice(0, 3);
}

function inksOf(ps: PostScriptInterpreter): readonly number[] {
  const { space, comps } = ps.gs.fill;
  if (space.kind === 'cmyk') return comps;
  const rgb = colorRGB(ps.gs.fill);
  // Black takes the part that the three inks share. RGB 0.2, 0.4, 0.8 has k = 0.2 and gives the
  // inks 0.75, 0.5, 0 and 0.2. Pure black has k = 1, where the division would be by zero, so the
  // other inks are 0.
  const k = 1 - Math.max(...rgb);
  return [...rgb.map(channel => (k < 1 ? (1 - channel - k) / (1 - k) : 0)), k];
}

function currentSpace({ gs }: PostScriptInterpreter): PsObject {
  if (gs.spaceObject instanceof PsArray) return gs.spaceObject;
  const { kind } = gs.fill.space;
  const name = kind === 'cmyk' || kind === 'rgb' ? NAMES[kind] : NAMES.gray;
  // The answer is an array even if the program set the space by its name alone.
  return new PsArray([gs.spaceObject ?? new PsName(name)]);
}

export const COLOR_OPERATORS: PsOperators = {
  setgray: ps => setDevice(ps, 'gray', ps.nums(1)),
  setrgbcolor: ps => setDevice(ps, 'rgb', ps.nums(3)),
  setcmykcolor: ps => setDevice(ps, 'cmyk', ps.nums(4)),
  sethsbcolor(ps) {
    const [h, s, v] = ps.nums(3);
    // Operands range from 0 to 1, but the conversion takes degrees and percentages: 0.5 1 1
    // becomes 180, 100, 100, which is RGB 0, 1, 1 after the division by 255.
    const { r, g, b } = hsvToRgb({ h: 360 * h, s: 100 * s, v: 100 * v });
    setDevice(
      ps,
      'rgb',
      [r, g, b].map(channel => channel / 255),
    );
  },
  currentgray(ps) {
    const [r, g, b] = colorRGB(ps.gs.fill);
    // Weighs the channels by brightness; the weights add up to 1, so white stays 1, while pure
    // green gives 0.59.
    ps.push(0.3 * r + 0.59 * g + 0.11 * b);
  },
  currentrgbcolor(ps) {
    for (const channel of colorRGB(ps.gs.fill)) ps.push(channel);
  },
  currentcmykcolor(ps) {
    for (const ink of inksOf(ps)) ps.push(ink);
  },
  currenthsbcolor(ps) {
    const [r, g, b] = colorRGB(ps.gs.fill).map(channel => 255 * channel);
    const { h, s, v } = rgbToHsv({ r, g, b });
    for (const part of [h / 360, s / 100, v / 100]) ps.push(part);
  },
  setcolorspace: setSpace,
  currentcolorspace: ps => ps.push(currentSpace(ps)),
  setcolor: setColor,
  currentcolor(ps) {
    for (const component of ps.gs.fill.comps) ps.push(component);
  },
  makepattern: makePattern,
  setpattern: setPattern,
};
