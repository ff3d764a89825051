import { isEqual } from '../base/equal';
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
 * Files of other formats hold texts as letters, lines or words, each at its place, since not all programs can set them
 * otherwise. A note beside them lets the importer make one text of them again.
 */

/** What makes a text of its letters again, beside the matrix of its place. */
const NOTED = [
  ...['text', 'kind', 'x', 'y', 'width', 'height', 'char', 'para', 'runs', 'paras', 'vertical'],
  ...['areaPath', 'areaOptions', 'pathAnchors', 'pathClosed', 'pathOptions'],
  ...['fill', 'stroke', 'strokeWidth', 'strokeCap', 'strokeJoin', 'miterLimit', 'dash', 'dashOffset'],
] as const satisfies readonly (keyof TextNode)[];

/** These name things of the document that the file doesn't have. */
const ELSEWHERE = new Set(['swatchId', 'tint', 'charStyle', 'paraStyle']);

/** Gives a threaded frame as a text of its own, which holds what the frame shows. */
export const threads: { frameAlone: ((frames: readonly TextNode[], index: number) => TextNode) | null } = {
  frameAlone: null,
};

/** Which paints a file can hold. */
type IsHeld = (paint: AnyPaint) => boolean;

/**
 * The fields of a text that a file can hold, without those that are as usual; null where these aren't all that it needs, and for
 * one that has more words than are seen, which files don't tell.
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
  const noted = NOTED.filter(key => !isEqual(node[key], bare[key])).map(key => [key, node[key]]);
  return {
    ...Object.fromEntries(noted),
    text: node.text,
    char: differing(node.char, CHAR_DEFAULTS) as TextNode['char'],
    para: differing(node.para, TEXT_PARA_DEFAULTS) as TextNode['para'],
  };
}

/** Whether a text breaks its lines as before: what followed may have led to others, and had the last one justified. */
function hasSuchLines(node: TextNode, before: readonly TextLine[]): boolean {
  const { lines } = layoutText(node);
  const isSame = ({ start, justified }: TextLine, i: number) =>
    start - before[0].start === lines[i].start - lines[0].start && justified === lines[i].justified;
  return lines.length === before.length && before.every(isSame);
}

/** A note as it stands in a file; `inFile` may put something else in the place of its values. */
export function noteText(note: object, inFile = (value: unknown): unknown => value): string {
  return JSON.stringify(note, (key, value) => {
    if (ELSEWHERE.has(key)) return undefined;
    return typeof value === 'number' ? Math.round(value * 1e4) / 1e4 : inFile(value);
  });
}

/** The text that a note tells of; null where it makes none. */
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

/** Whether a paint needs no records of its document. */
export function isPlainPaint(paint: AnyPaint): boolean {
  return !paint || paint.type === 'solid' || paint.type === 'linear' || paint.type === 'radial';
}

function differing<T extends object>(attributes: T, defaults: T): Partial<T> {
  const entries = Object.entries(attributes).filter(([key, value]) => value !== defaults[key as keyof T]);
  return Object.fromEntries(entries) as Partial<T>;
}
