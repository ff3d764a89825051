/*
 * Defines the operators that show strings, measure them or add them to the current path. They only
 * take operands from the stack and leave the layout to `show-text`. Operands come off in the
 * reverse of the order in which a program writes them, so the sequence of pops in each operator
 * must not change.
 */
import type { Point } from '../../../core/geometry/types';
import type { Work } from '../../pdf/read/operators';
import type { PostScriptInterpreter } from '../interpreter';
import { numbersIn } from '../matrices';
import { type PsAction, PsError, PsName, type PsOperators, PsString } from '../objects';
import { fontOf, PsFont } from '../ps-fonts';
import {
  addTextToPath,
  currentFont,
  forEachLetter,
  type Spacing,
  showText,
  showWithProcedure,
  textWidth,
} from '../show-text';

function takeString(ps: PostScriptInterpreter): string {
  const string = ps.pop();
  if (!(string instanceof PsString)) throw new PsError('typecheck', 'show');
  return string.text();
}

function takePoint(ps: PostScriptInterpreter): Point {
  // `y` is on top: for `3 4`, the first call returns 4 and the second returns 3.
  const y = ps.num();
  return { x: ps.num(), y };
}

/**
 * Creates an operator that shows a string with given distances between letters. Each distance has `count`
 * numbers.
 */
const placed =
  (toPoint: (values: readonly number[]) => Point, count = 1): PsAction =>
  ps => {
    // The array lies above the string, so it is popped before `takeString` runs.
    const numbers = numbersIn(ps.pop());
    const steps: Point[] = [];
    // An incomplete group at the end is dropped. Five numbers with a `count` of 2 give two points.
    for (let i = 0; i + count <= numbers.length; i += count) steps.push(toPoint(numbers.slice(i, i + count)));
    return showText(ps, takeString(ps), { steps });
  };

const withProcedure =
  (show: typeof forEachLetter): PsAction =>
  ps => {
    // Here the string is on top and the procedure below it.
    const string = takeString(ps);
    return show(ps, ps.pop(), string);
  };

/** Shows a glyph by its name, with the code that it has in the font. */
function* showGlyph(ps: PostScriptInterpreter): Work {
  const name = ps.pop();
  if (!(name instanceof PsName)) throw new PsError('typecheck', 'glyphshow');
  const font = fontOf(ps, currentFont(ps));
  // `codeOf` may return 256 or more for a glyph outside the encoding. That still fits one UTF-16
  // unit, which `PsFont` maps back to the name. Composite fonts show nothing.
  if (font instanceof PsFont) yield* showText(ps, String.fromCharCode(font.codeOf(name.name)));
}

export const TEXT_OPERATORS: PsOperators = {
  show: ps => showText(ps, takeString(ps)),
  ashow(ps) {
    const string = takeString(ps);
    return showText(ps, string, { each: takePoint(ps) });
  },
  widthshow(ps) {
    const string = takeString(ps);
    const code = ps.int();
    return showText(ps, string, { code, extra: takePoint(ps) });
  },
  awidthshow(ps) {
    const string = takeString(ps);
    // Properties are evaluated from left to right, which gives the pops their order: `each`,
    // `code`, then `extra` below. Sorting them differently would mix up the operands.
    const spacing: Spacing = { each: takePoint(ps), code: ps.int() };
    return showText(ps, string, { ...spacing, extra: takePoint(ps) });
  },
  xshow: placed(([x]) => ({ x, y: 0 })),
  yshow: placed(([y]) => ({ x: 0, y })),
  xyshow: placed(([x, y]) => ({ x, y }), 2),
  kshow: withProcedure(showWithProcedure),
  cshow: withProcedure(forEachLetter),
  glyphshow: showGlyph,
  *stringwidth(ps) {
    const { x, y } = yield* textWidth(ps, takeString(ps));
    // `x` goes first so that `y` ends on top, the order that `takePoint` expects.
    ps.push(x);
    ps.push(y);
  },
  charpath(ps) {
    // Discards the operand above the string; the outlines are added in the same way whatever it
    // is.
    ps.pop();
    return addTextToPath(ps, takeString(ps));
  },
};
