import { isRecord } from '../../../base/is-record';
import { transformNode } from '../../../core/bounds/transform-nodes';
import type { Node, TextNode } from '../../../core/document/node';
import type { Paint, SolidPaint } from '../../../core/document/paint-types';
import { applyMatrix, matrixScaleFactor } from '../../../core/geometry/matrix';
import type { Matrix, Point } from '../../../core/geometry/types';
import { layoutText } from '../../../engines/type/layout/layout';
import { isAppearance } from '../../../files/format/check-nodes';
import { textOfNote } from '../../text-notes';
import { textOfPattern } from '../letter-pattern';
import { middleOf, type PdfTextNote, type ShownColor } from '../text-marks';
import type { PdfContentInterpreter } from './content-interpreter';
import type { PdfGraphicsState } from './graphics-state';

/** Letters shown in an available font, and where they start in the document. */
export interface ShownLetters extends Point {
  text: string;
}

/** A text object of this program that is being read. */
export interface NotedText {
  note: string;
  ctm: Matrix;
  /** The letters of the surrounding text, for example if this one is in a pattern that fills it. */
  outer: ShownLetters[] | null;
}

/** How far the letters may have moved, in points. */
const NEAR = 0.1;

/**
 * Starts reading content that was written as one text object. Collects its parts in a group until
 * `endNotedText`.
 */
export function beginNotedText(
  it: PdfContentInterpreter,
  { ctm, wraps }: PdfGraphicsState,
  note: string,
): NotedText {
  it.flushText();
  const outer = it.text.shown;
  it.text.shown = [];
  it.out.beginGroup(wraps);
  return { note, ctm, outer };
}

/** Replaces the parts with the original text, unless another program has changed them. */
export function endNotedText(it: PdfContentInterpreter, noted: NotedText): void {
  it.flushText();
  const shown = it.text.shown ?? [];
  it.text.shown = noted.outer;
  const id = it.out.endGroup();
  if (!id) return;
  const { nodes } = it.out;
  const parts = leavesOf(nodes, id);
  const text = wholeText(it, noted, shown, parts);
  if (!text) return;
  for (const part of parts) nodes.delete(part.id);
  const whole: TextNode = { ...text, id };
  nodes.set(id, whole);
  it.text.whole.push(whole);
}

/** Lets the frame grow if the text doesn't fit, since another version of the font may be wider. */
export function withRoomForAll(node: TextNode): TextNode {
  if (node.kind !== 'area' || !layoutText(node).overflow) return node;
  return { ...node, areaOptions: { ...node.areaOptions, autoSize: true } };
}

function leavesOf(nodes: ReadonlyMap<string, Node>, id: string): Node[] {
  const node = nodes.get(id);
  if (!node) return [];
  return node.type === 'group' ? node.children.flatMap(child => leavesOf(nodes, child)) : [node];
}

function wholeText(
  { colors, out }: PdfContentInterpreter,
  { note, ctm }: NotedText,
  shown: readonly ShownLetters[],
  parts: readonly Node[],
): TextNode | null {
  const paints = solidPaints(parts);
  const told = parsed(note, ({ shown: i, opacity }) =>
    paints[i] ? colors.alike(paints[i], { opacity }) : null,
  );
  if (!told || !shown.length || paints.length !== told.colors) return null;
  const { text: pattern, order, middle, transform = [1, 0, 0, 1, 0, 0] } = told;
  const text = textOfPattern(
    { pattern, order },
    shown.map(letters => letters.text),
  );
  const [here, there] = [middleOf(shown), applyMatrix(ctm, middle.x, middle.y)];
  const isInPlace = Math.hypot(here.x - there.x, here.y - there.y) < NEAR * matrixScaleFactor(ctm);
  const whole =
    isInPlace &&
    text !== null &&
    textOfNote({ ...told, text }, transform, paint => paint?.type !== 'pattern');
  if (!whole) return null;
  const { opacity = 1, blendMode = 'normal', overprintFill, overprintStroke, appearance } = told;
  const own = { ...whole, opacity, blendMode, overprintFill, overprintStroke };
  if (isAppearance(appearance)) own.appearance = appearance;
  const placed = transformNode(out.view, own, ctm, { scaleText: true, scaleStrokes: true }).get(own.id);
  return { ...own, ...placed } as TextNode;
}

/**
 * Parses a note and looks up its colors. Returns null if it is invalid. Other fields are checked together
 * with the text.
 */
function parsed(note: string, paintOf: (color: ShownColor) => Paint | null): PdfTextNote | null {
  try {
    const told = JSON.parse(note, (_, value) =>
      isRecord(value) && typeof value.shown === 'number' ? paintOf(value as unknown as ShownColor) : value,
    );
    const { text, order, middle } = told;
    const isSound = typeof text === 'string' && (order === undefined || Array.isArray(order));
    return isSound && Number.isFinite(middle.x + middle.y) ? told : null;
  } catch {
    return null;
  }
}

/** Returns the distinct solid paints of the parts, in drawing order. */
function solidPaints(parts: readonly Node[]): SolidPaint[] {
  const paints = new Map<string, SolidPaint>();
  for (const { fill, stroke } of parts as readonly { fill?: Paint | null; stroke?: Paint | null }[])
    for (const paint of [fill, stroke]) {
      if (paint?.type !== 'solid') continue;
      const key = JSON.stringify({ ...paint, opacity: undefined });
      if (!paints.has(key)) paints.set(key, paint);
    }
  return [...paints.values()];
}
