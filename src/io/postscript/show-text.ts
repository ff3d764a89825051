import {
  applyLinear,
  applyMatrix,
  invertMatrix,
  multiplyMatrix,
  translateMatrix,
} from '../../core/geometry/matrix';
import type { Matrix, Point, Subpath } from '../../core/geometry/types';
import type { PdfGlyph } from '../../engines/pdf/fonts/pdf-font';
import type { Work } from '../pdf/read/operators';
import { glyphSubpaths } from '../pdf/read/text-drawing';
import { ANCHOR, NO_OUTLINES, type PathText, quadrangle } from './graphics-state';
import type { PostScriptInterpreter } from './interpreter';
import { type PsDict, PsError, type PsObject } from './objects';
import { userPoint } from './operators/path-operators';
import {
  findFont,
  fontOf,
  fontParts,
  matrixOf,
  PsFont,
  prepareFont,
  type ShownFont,
  sizeMatrix,
  transformedFont,
} from './ps-fonts';

/** Additional distances between letters, in user space. */
export interface Spacing {
  /** Added to each letter. */
  each?: Point;
  /** `extra` is added to letters with this code. */
  code?: number;
  extra?: Point;
  /** The distances between letters, in place of their widths. */
  steps?: readonly Point[];
}

const NOWHERE: Point = { x: 0, y: 0 };

/** The text rendering modes of the PDF interpreter. */
const MODES = { fill: 0, stroke: 1, clip: 7 } as const;

interface Showing extends Spacing {
  mode?: keyof typeof MODES;
  /** The number of letters before this part. */
  before: number;
}

const USUAL_SIZE = 12;
/** The estimated memory of a letter, in bytes. */
const LETTER = 50;

export const currentFont = (ps: PostScriptInterpreter): PsDict =>
  ps.gs.fontDict ??
  transformedFont(findFont(ps, ps.names.intern('Helvetica')), [USUAL_SIZE, 0, 0, USUAL_SIZE, 0, 0]);

/** Shows a string at the pen position, and moves the pen to its end. */
export function* showText(
  ps: PostScriptInterpreter,
  string: string,
  spacing: Spacing & { mode?: keyof typeof MODES } = {},
): Work {
  ps.lastFill = null;
  let before = 0;
  ps.allocate(LETTER * string.length);
  for (const { dict, text } of fontParts(currentFont(ps), string)) {
    yield* prepareFont(dict);
    const font = fontOf(ps, dict);
    if (font instanceof PsFont && font.isDrawn) yield* measureLetters(ps, dict, font, text);
    const isText = !font.isDrawn || (font.isReplaceable && font.decode(text).every(({ unicode }) => unicode));
    const showing = { ...spacing, before };
    if (isText || !(font instanceof PsFont)) yield* showPart(ps, dict, font, text, showing);
    else yield* drawPart(ps, dict, font, text, showing);
    before += font.letters(text).length;
  }
}

/** Returns how far a string would move the pen, in user space. */
export function* textWidth(ps: PostScriptInterpreter, string: string): Work<Point> {
  const sum = { x: 0, y: 0 };
  ps.charge(string.length);
  for (const { dict, text } of fontParts(currentFont(ps), string)) {
    yield* prepareFont(dict);
    const font = fontOf(ps, dict);
    if (font instanceof PsFont && font.isDrawn) yield* measureLetters(ps, dict, font, text);
    for (const glyph of font.decode(text)) {
      const step = stepOf(dict, font, glyph);
      sum.x += step.x;
      sum.y += step.y;
    }
  }
  return sum;
}

/** Returns the distance from a letter to the next one, in user space. */
function stepOf(dict: PsDict, font: ShownFont, { code, width, advance }: PdfGlyph): Point {
  const drawn = font.drawnWidths.get(code);
  if (drawn) return applyLinear(matrixOf(dict), drawn[0], drawn[1]);
  const [x, y] = font.vertical ? [0, advance ?? -1] : [width, 0];
  return applyLinear(sizeMatrix(dict, font), x, y);
}

function spaced(
  step: Point,
  i: number,
  code: number,
  { each, extra, steps, before, ...rest }: Showing,
): Point {
  const given = steps ? (steps[before + i] ?? NOWHERE) : step;
  const more = rest.code === code && extra ? extra : NOWHERE;
  return { x: given.x + (each?.x ?? 0) + more.x, y: given.y + (each?.y ?? 0) + more.y };
}

function* showPart(
  ps: PostScriptInterpreter,
  dict: PsDict,
  font: ShownFont,
  text: string,
  showing: Showing,
): Work {
  const { gs, it } = ps;
  const start = userPoint(ps, 'show');
  const size = sizeMatrix(dict, font);
  const toText = invertMatrix([size[0], size[1], size[2], size[3], 0, 0]);
  const place = multiplyMatrix(translateMatrix(start.x, start.y), size);
  const state = gs.elsewhere(gs.ctm);
  // Equal distances between all letters become the tracking of the text.
  const each = showing.each && !showing.steps ? applyLinear(toText, showing.each.x, showing.each.y) : NOWHERE;
  const tracking = Math.abs(each.y) < NEAR ? each.x : 0;
  Object.assign(state, {
    font,
    size: 1,
    th: 1,
    tc: tracking,
    tw: 0,
    rise: 0,
    tr: MODES[showing.mode ?? 'fill'],
  });

  const run = ps.painting(state);
  let pen = { x: 0, y: 0 };
  let origin = pen;
  let items: (string | number)[] = [];
  const flush = function* (): Work {
    if (!ps.isSilent && items.length) {
      it.text.tm = multiplyMatrix(place, translateMatrix(origin.x, origin.y));
      yield* it.text.showText(run, items);
    }
    items = [];
    origin = pen;
  };
  const letters = font.letters(text);
  for (const [i, glyph] of font.decode(text).entries()) {
    const { code, width } = glyph;
    const user = spaced(stepOf(dict, font, glyph), i, code, showing);
    const step = applyLinear(toText, user.x, user.y);
    items.push(letters[i]);
    pen = { x: pen.x + step.x, y: pen.y + step.y };
    const gap = step.x - width - tracking;
    if (Math.abs(step.y) > NEAR) yield* flush();
    else if (Math.abs(gap) > NEAR) items.push(-1000 * gap);
  }
  yield* flush();
  const end = applyMatrix(place, pen.x, pen.y);
  gs.path.moveTo(gs.ctm, end.x, end.y);
}

/** Smaller distances are invisible, in shares of the type size. */
const NEAR = 1e-5;

/** Draws letters that are procedures, as a group named after the text. */
function* drawPart(
  ps: PostScriptInterpreter,
  dict: PsDict,
  font: PsFont,
  text: string,
  showing: Showing,
): Work {
  const { gs, it } = ps;
  let pen = userPoint(ps, 'show');
  const name = font
    .decode(text)
    .map(({ unicode }) => unicode)
    .join('')
    .trim();
  if (!ps.isSilent) {
    it.flushText();
    it.out.beginGroup(gs.wraps, { name });
  }
  for (const [i, glyph] of font.decode(text).entries()) {
    const { code } = glyph;
    if (!ps.isSilent) yield* drawGlyph(ps, dict, font, code, translateMatrix(pen.x, pen.y));
    const step = spaced(stepOf(dict, font, glyph), i, code, showing);
    pen = { x: pen.x + step.x, y: pen.y + step.y };
  }
  if (!ps.isSilent) {
    it.flushText();
    it.out.endGroup();
  }
  gs.path.moveTo(gs.ctm, pen.x, pen.y);
}

/** Runs the procedure of a glyph and stores its width. */
function* drawGlyph(
  ps: PostScriptInterpreter,
  dict: PsDict,
  font: PsFont,
  code: number,
  place: Matrix,
): Work {
  const { gs, gstack, glyph } = ps;
  const byName = dict.get('BuildGlyph');
  const procedure = byName ?? dict.get('BuildChar');
  if (procedure === undefined) return;
  ps.gs = gs.clone();
  ps.gs.path.take();
  ps.gs.ctm = multiplyMatrix(gs.ctm, multiplyMatrix(place, matrixOf(dict)));
  ps.gstack = [];
  ps.glyph = { width: [0, 0], isUncolored: false, key: `${font.number}|${code}` };
  const height = ps.os.length;
  try {
    ps.push(dict);
    ps.push(byName === undefined ? code : ps.names.intern(font.nameOf(code)));
    yield* ps.call(procedure);
    font.drawnWidths.set(code, ps.glyph.width);
  } finally {
    Object.assign(ps, { gs, gstack, glyph });
    ps.os.length = Math.min(ps.os.length, height);
    ps.lastFill = null;
  }
}

function* measureLetters(ps: PostScriptInterpreter, dict: PsDict, font: PsFont, text: string): Work {
  ps.measuring++;
  try {
    for (const letter of new Set(text)) {
      const code = letter.charCodeAt(0);
      if (!font.drawnWidths.has(code)) yield* drawGlyph(ps, dict, font, code, [1, 0, 0, 1, 0, 0]);
    }
  } finally {
    ps.measuring--;
  }
}

// Text as part of a path

/** How far letters extend up and down, in shares of the type size. */
const HEIGHTS = { tall: 0.72, small: 0.53, deep: -0.21 };

/**
 * Adds a text to the path, as outlines or, if its font has none, as a box. It is only shown as type when the
 * path is painted, since programs may just measure it.
 */
export function* addTextToPath(ps: PostScriptInterpreter, text: string): Work {
  const { path, ctm } = ps.gs;
  const at = path.point;
  if (!at) throw new PsError('nocurrentpoint', 'charpath');
  const start = userPoint(ps);
  const width = yield* textWidth(ps, text);
  const font = currentFont(ps);
  if (text.trim()) {
    const outlines = outlinesOf(ps, font, text, multiplyMatrix(ctm, translateMatrix(start.x, start.y)));
    const parts = outlines ?? [boxOf(ps, font, text, start, width)];
    ps.allocate(ANCHOR * parts.reduce((sum, { anchors }) => sum + anchors.length, 0));
    path.addText({ text, font, at: { x: at.x, y: at.y }, parts, hasOutlines: !!outlines });
  }
  path.moveTo(ctm, start.x + width.x, start.y + width.y);
}

/** Returns the outlines of letters in document points; null if a font has none. */
function outlinesOf(ps: PostScriptInterpreter, dict: PsDict, text: string, place: Matrix): Subpath[] | null {
  const subpaths: Subpath[] = [];
  let pen = NOWHERE;
  for (const part of fontParts(dict, text)) {
    const font = fontOf(ps, part.dict);
    if (font.isDrawn || !font.hasOutlines) return null;
    const size = sizeMatrix(part.dict, font);
    for (const glyph of font.decode(part.text)) {
      const matrix = multiplyMatrix(place, multiplyMatrix(translateMatrix(pen.x, pen.y), size));
      glyphSubpaths(subpaths, font.glyphOutline(glyph), matrix);
      const step = stepOf(part.dict, font, glyph);
      pen = { x: pen.x + step.x, y: pen.y + step.y };
    }
  }
  return subpaths;
}

/** Estimates the area that a text covers, without its font. */
function boxOf(ps: PostScriptInterpreter, font: PsDict, text: string, start: Point, width: Point): Subpath {
  const size = font.get('FontType') === 0 ? matrixOf(font) : sizeMatrix(font, fontOf(ps, font));
  const low = /[gjpqy,;()[\]{}|]/.test(text) ? HEIGHTS.deep : 0;
  const high = /[^acegm-su-z.,_:;]/.test(text) ? HEIGHTS.tall : HEIGHTS.small;
  const corner = (along: number, up: number): Point => {
    const rise = applyLinear(size, 0, up);
    return applyMatrix(ps.gs.ctm, start.x + along * width.x + rise.x, start.y + along * width.y + rise.y);
  };
  return quadrangle([corner(0, low), corner(1, low), corner(1, high), corner(0, high)]);
}

export function* paintTexts(ps: PostScriptInterpreter, texts: readonly PathText[], strokes: boolean): Work {
  yield* eachText(ps, texts, strokes ? 'stroke' : 'fill');
  ps.gs.path.take();
}

function* eachText(ps: PostScriptInterpreter, texts: readonly PathText[], mode: keyof typeof MODES): Work {
  const { gs } = ps;
  const { fontDict } = gs;
  for (const { text, font, at } of texts) {
    gs.path.jumpTo(at);
    gs.fontDict = font;
    yield* showText(ps, text, { mode });
  }
  gs.fontDict = fontDict;
}

/** Clips with the letters of texts in the path. */
export function* clipByTexts(ps: PostScriptInterpreter): Work {
  const { gs, it } = ps;
  const { path } = gs;
  const outer = path.clone();
  it.text.begin();
  yield* eachText(ps, path.texts, 'clip');
  gs.clipPath = outer.subpaths;
  yield* it.text.end(gs);
  const clip = gs.wraps.at(-1);
  if (clip?.type === 'clip' && clip.text) ps.warn(NO_OUTLINES);
  gs.path = outer;
}

/** Calls a procedure for each letter of a string, with its code and the distance to the next letter. */
export function* forEachLetter(ps: PostScriptInterpreter, procedure: PsObject, text: string): Work {
  for (const { dict, text: part } of fontParts(currentFont(ps), text)) {
    yield* prepareFont(dict);
    const font = fontOf(ps, dict);
    if (font instanceof PsFont && font.isDrawn) yield* measureLetters(ps, dict, font, part);
    const outer = ps.gs.fontDict;
    ps.gs.fontDict = dict;
    for (const glyph of font.decode(part)) {
      const step = stepOf(dict, font, glyph);
      for (const value of [glyph.code, step.x, step.y]) ps.push(value);
      yield* ps.call(procedure);
    }
    ps.gs.fontDict = outer;
  }
}

/** Shows a string. Between two letters, calls a procedure with the codes of both. */
export function* showWithProcedure(ps: PostScriptInterpreter, procedure: PsObject, text: string): Work {
  for (const [i, letter] of Array.from(text).entries()) {
    if (i) {
      ps.push(text.charCodeAt(i - 1));
      ps.push(text.charCodeAt(i));
      yield* ps.call(procedure);
    }
    yield* showText(ps, letter);
  }
}
