import { escapeMarkup } from '../../base/escape-markup';
import { isRecord } from '../../base/is-record';
import { createText } from '../../core/document/create-node';
import type { Node, TextNode } from '../../core/document/node';
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../../core/document/node-defaults';
import type { Paint } from '../../core/document/paint-types';
import { applyMatrix, matrixScaleFactor, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { layoutText } from '../../engines/type/layout/layout';
import { replaceText } from '../../engines/type/layout/restyle-text';
import { checkText } from '../../files/format/check-text';
import type { Markup } from '../export-hooks';
import { type OutputTextRun, outputTextRuns } from '../text-runs';

/** What makes a text of its letters again, beside the matrix of its element. */
const NOTED = [
  ...['text', 'kind', 'x', 'y', 'width', 'height', 'char', 'para', 'runs', 'paras', 'vertical'],
  ...['areaPath', 'areaOptions', 'pathAnchors', 'pathClosed', 'pathOptions'],
  ...['fill', 'stroke', 'strokeWidth', 'strokeCap', 'strokeJoin', 'miterLimit', 'dash', 'dashOffset'],
] as const satisfies readonly (keyof TextNode)[];

/** These name things of the document that the file doesn't have. */
const ELSEWHERE = new Set(['swatchId', 'tint', 'charStyle', 'paraStyle']);

/**
 * Not all programs can set letters along a line or turn them, so that a file has each at its place. This attribute lets the
 * importer make one text of them again.
 */
export function textNote(given: TextNode): Markup {
  const { overflow, visibleEnd, wrapDeps } = layoutText(given);
  if (given.threadPrev || given.threadNext || wrapDeps || !paintsOf(given).every(isHeldByFiles)) return '';
  // A file doesn't tell what isn't seen.
  const node = overflow ? { ...given, ...replaceText(given, visibleEnd, given.text.length) } : given;
  const note = Object.fromEntries(NOTED.map(key => [key, node[key]]));
  Object.assign(note, {
    char: differing(node.char, CHAR_DEFAULTS),
    para: differing(node.para, TEXT_PARA_DEFAULTS),
  });
  const text = JSON.stringify(note, (key, value) => {
    if (ELSEWHERE.has(key)) return undefined;
    return typeof value === 'number' ? Math.round(value * 1e4) / 1e4 : value;
  });
  return ` data-text="${escapeMarkup(text)}"`;
}

/** The text that a note tells of, or null where its letters have changed since: then they count. */
export function notedText(note: unknown, letters: readonly Node[], transform: Matrix): TextNode | null {
  if (!isRecord(note)) return null;
  const [char, para] = [
    { ...CHAR_DEFAULTS, ...(note.char as object) },
    { ...TEXT_PARA_DEFAULTS, ...(note.para as object) },
  ];
  const known = Object.fromEntries(NOTED.filter(key => key in note).map(key => [key, note[key]]));
  const text = checkText({ ...createText('', 0, 0), ...known, char, para, transform }) as TextNode | null;
  if (!text || !paintsOf(text).every(isHeldByFiles)) return null;
  const { runs, bars, tabBars } = outputTextRuns(text, { byWord: true, byColumn: true });
  const texts = letters.filter(node => node.type === 'text');
  const isWhole = plain(texts.map(each => each.text)) === plain(runs.map(run => run.text));
  if (!isWhole || letters.length - texts.length > bars.length + tabBars.length) return null;
  return texts.every(letter => runs.some(run => isWrittenAs(letter, run, transform))) ? text : null;
}

function isWrittenAs(
  letter: TextNode,
  { text, style, size, m, shift }: OutputTextRun,
  place: Matrix,
): boolean {
  if (letter.text[0] !== text[0] || letter.char.fontFamily !== style.fontFamily) return false;
  const [from, to] = [letter.transform, multiplyMatrix(place, m)];
  const [here, there] = [applyMatrix(from, letter.x, letter.y), applyMatrix(to, 0, 0)];
  const [given, wanted] = [letter.char.fontSize * matrixScaleFactor(from), size * matrixScaleFactor(to)];
  return (
    Math.abs(given - wanted) < 0.02 * wanted &&
    Math.hypot(here.x - there.x, here.y - there.y) < 0.05 * wanted + Math.abs(shift) &&
    isAlike(letter.fill, style.fill) &&
    isAlike(letter.stroke, style.stroke)
  );
}

function isAlike(a: Paint | null | undefined, b: Paint | null | undefined): boolean {
  if (a?.type !== 'solid' || b?.type !== 'solid') return a?.type === b?.type;
  return a.color.toLowerCase() === b.color.toLowerCase();
}

/** The letters, whatever order they are written in. */
const plain = (texts: readonly string[]) => [...texts.join('').replace(/\s/g, '')].sort().join('');

function paintsOf({ fill, stroke, runs = [] }: TextNode): (Paint | null | undefined)[] {
  return [fill, stroke, ...runs.flatMap(run => [run.fill, run.stroke])];
}

/** Other paints need records of their document. */
function isHeldByFiles(paint: Paint | null | undefined): boolean {
  return !paint || paint.type === 'solid' || paint.type === 'linear' || paint.type === 'radial';
}

function differing<T extends object>(attributes: T, defaults: T): Partial<T> {
  const entries = Object.entries(attributes).filter(([key, value]) => value !== defaults[key as keyof T]);
  return Object.fromEntries(entries) as Partial<T>;
}
