import { deepEqual } from '../base/equal';
import { isRecord } from '../base/is-record';
import { createText } from '../core/document/create-node';
import type { TextNode } from '../core/document/node';
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../core/document/node-defaults';
import type { Paint } from '../core/document/paint-types';
import type { Matrix } from '../core/geometry/types';
import { TextEngineHooks } from '../engines/type/layout/hooks';
import { layoutText } from '../engines/type/layout/layout';
import type { TextLine } from '../engines/type/layout/layout-types';
import { checkNode } from '../files/format/check-nodes';

/**
 * Exported files hold text as separately placed letters, words or lines, since other programs can't reproduce
 * the layout. A note beside them, as JSON, lets the importer restore the original text.
 */

/** The fields that restore a text. The transform is read from the file itself. */
const NOTED = [
  'text',
  'kind',
  'x',
  'y',
  'width',
  'height',
  'char',
  'para',
  'runs',
  'paras',
  'vertical',
  'areaPath',
  'areaOptions',
  'pathAnchors',
  'pathClosed',
  'pathOptions',
  'fill',
  'stroke',
  'strokeWidth',
  'strokeCap',
  'strokeJoin',
  'miterLimit',
  'dash',
  'dashOffset',
] as const satisfies readonly (keyof TextNode)[];

/** Fields that refer to records of the document, which the file doesn't have. */
const ELSEWHERE = new Set(['swatchId', 'tint', 'charStyle', 'paraStyle']);

/** Returns a threaded frame as an independent text with what the frame shows. */
export const threads: { frameAlone: ((frames: readonly TextNode[], index: number) => TextNode) | null } = {
  frameAlone: null,
};

/** Returns whether a file can hold a paint. */
type IsHeld = (paint: AnyPaint) => boolean;

/**
 * Returns the fields of a text that differ from the defaults. Returns null if these aren't enough to restore
 * it, and for text with overset words, which exported files must not reveal.
 */
export function textNote(
  node: TextNode,
  isHeld: IsHeld = isPlainPaint,
): (Partial<TextNode> & { text: string }) | null {
  const { lines, story, overflow } = layoutText(node);
  if (story) {
    const alone = threads.frameAlone?.(story.frames, story.index);
    return alone && hasSuchLines(alone, lines) ? textNote(alone, isHeld) : null;
  }
  const isWrapped = node.kind === 'area' && !!TextEngineHooks.wraps?.(node)?.list.length;
  if (overflow || isWrapped || !paintsOf(node).every(isHeld)) return null;
  const bare = createText('', 0, 0);
  const noted = NOTED.filter(key => !deepEqual(node[key], bare[key])).map(key => [key, node[key]]);
  return {
    ...Object.fromEntries(noted),
    text: node.text,
    char: differing(node.char, CHAR_DEFAULTS) as TextNode['char'],
    para: differing(node.para, TEXT_PARA_DEFAULTS) as TextNode['para'],
  };
}

/**
 * Returns whether a text still breaks and justifies its lines as before. Text that was cut off behind them
 * may have changed both.
 */
function hasSuchLines(node: TextNode, before: readonly TextLine[]): boolean {
  const { lines } = layoutText(node);
  const isSame = ({ start, justified }: TextLine, i: number) =>
    start - before[0].start === lines[i].start - lines[0].start && justified === lines[i].justified;
  return lines.length === before.length && before.every(isSame);
}

/** Returns a note as JSON. `inFile` may replace its values. */
export function noteText(note: object, inFile = (value: unknown): unknown => value): string {
  return JSON.stringify(note, (key, value) => {
    if (ELSEWHERE.has(key)) return undefined;
    return typeof value === 'number' ? Math.round(value * 1e4) / 1e4 : inFile(value);
  });
}

/** Returns the text that a note describes; null for an invalid note. */
export function textOfNote(note: unknown, transform: Matrix, isHeld: IsHeld = isPlainPaint): TextNode | null {
  if (!isRecord(note)) return null;
  const [char, para] = [
    { ...CHAR_DEFAULTS, ...(note.char as object) },
    { ...TEXT_PARA_DEFAULTS, ...(note.para as object) },
  ];
  const known = Object.fromEntries(NOTED.filter(key => key in note).map(key => [key, note[key]]));
  const text = checkNode({ ...createText('', 0, 0), ...known, char, para, transform }) as TextNode | null;
  return text && paintsOf(text).every(isHeld) ? text : null;
}

function paintsOf({ fill, stroke, runs = [] }: TextNode): AnyPaint[] {
  return [fill, stroke, ...runs.flatMap(run => [run.fill, run.stroke])];
}

export type AnyPaint = Paint | null | undefined;

/** Returns whether a paint refers to no other records of its document. */
function isPlainPaint(paint: AnyPaint): boolean {
  return !paint || paint.type === 'solid' || paint.type === 'linear' || paint.type === 'radial';
}

function differing<T extends object>(attributes: T, defaults: T): Partial<T> {
  const entries = Object.entries(attributes).filter(([key, value]) => value !== defaults[key as keyof T]);
  return Object.fromEntries(entries) as Partial<T>;
}
