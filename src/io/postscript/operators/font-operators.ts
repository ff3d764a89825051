/*
 * Defines, finds, scales and selects fonts, which are dictionaries that travel over the operand
 * stack. Selecting stores the dictionary in the graphics state. The width operators are meant for
 * glyph procedures, and leave their result on the glyph that is being drawn.
 */
import { scaleMatrix } from '../../../core/geometry/matrix';
import { composeFont } from '../composed-fonts';
import type { PostScriptInterpreter } from '../interpreter';
import { readMatrix } from '../matrices';
import { PsArray, PsDict, PsError, PsName, type PsOperators } from '../objects';
import { findFont, fontOf, transformedFont } from '../ps-fonts';
import { currentFont } from '../show-text';

function takeFont(ps: PostScriptInterpreter, operator: string): PsDict {
  const font = ps.pop();
  if (!(font instanceof PsDict)) throw new PsError('invalidfont', operator);
  return font;
}

function defineFont(ps: PostScriptInterpreter): void {
  const [font, key] = [ps.pop(), ps.pop()];
  if (font instanceof PsDict) {
    // A font without a name takes its key as one, whatever type the key has.
    if (font.get('FontName') === undefined)
      font.set('FontName', key instanceof PsName ? key : ps.names.intern(String(PsDict.key(key))));
    // An identity that was copied from another font is wrong. Composite fonts keep it, since it contains
    // their encoding.
    if (font.get('FontType') !== 0) font.map.delete('FID');
    ps.fonts.set(key, font);
    fontOf(ps, font);
  }
  // The operand goes back even if it isn't a dictionary, since programs expect a result to pop.
  ps.push(font);
}

const pushCurrent = (ps: PostScriptInterpreter) => ps.push(currentFont(ps));

/**
 * Stores the width that the procedure of a glyph states first. It is in the first two of `count` operands.
 */
function glyphWidth(ps: PostScriptInterpreter, count: number, isUncolored: boolean): void {
  const values = ps.nums(count);
  // Outside a glyph the operands are just popped. The glyph is replaced by a copy, not changed in
  // place.
  if (ps.glyph) ps.glyph = { ...ps.glyph, width: [values[0], values[1]], isUncolored };
}

export const FONT_OPERATORS: PsOperators = {
  findfont: ps => ps.push(findFont(ps, ps.pop())),
  definefont: defineFont,
  composefont: composeFont,
  undefinefont: ps => void ps.pop(),
  scalefont(ps) {
    const size = ps.num();
    ps.push(transformedFont(takeFont(ps, 'scalefont'), scaleMatrix(size)));
  },
  makefont(ps) {
    const matrix = readMatrix(ps.pop());
    ps.push(transformedFont(takeFont(ps, 'makefont'), matrix));
  },
  setfont(ps) {
    ps.gs.fontDict = takeFont(ps, 'setfont');
  },
  currentfont: pushCurrent,
  rootfont: pushCurrent,
  selectfont(ps) {
    const size = ps.pop();
    // The operand is either a matrix or a plain size, so 12 works like [12 0 0 12 0 0].
    const matrix = size instanceof PsArray ? readMatrix(size) : scaleMatrix(Number(size));
    ps.gs.fontDict = transformedFont(findFont(ps, ps.pop()), matrix);
  },
  // The four operands after the width are the bounding box, which isn't used. Such glyphs take the
  // current color, unlike those that start with setcharwidth.
  setcachedevice: ps => glyphWidth(ps, 6, true),
  setcachedevice2: ps => glyphWidth(ps, 10, true),
  setcharwidth: ps => glyphWidth(ps, 2, false),
};
