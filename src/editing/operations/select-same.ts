import { roundTo } from '../../base/numbers';
import { UserError } from '../../base/user-error';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';

const CANDIDATES: ReadonlySet<string> = new Set(['path', 'compound', 'text', 'image']);

/**
 * Returns the visible, unlocked objects that can be compared, bottom to top. Compound paths count as one
 * object. In isolation mode, only the isolated contents are searched.
 */
export function selectSameCandidates({ doc, isolation }: Pick<Editor, 'doc' | 'isolation'>): Node[] {
  const candidates: Node[] = [];
  const start = isolation && doc.has(isolation) ? isolation : undefined;
  doc.walk(node => {
    if (node.id === start && node.children) return true;
    if (node.hidden || node.locked) return false;
    if (!CANDIDATES.has(node.type)) return true;
    candidates.push(node);
    return false;
  }, start);
  return candidates;
}

/** Returns the lowest selected object that isn't a group, or the compound path that it belongs to. */
export function firstSelectedObject(editor: Editor): Node | null {
  const { doc } = editor;
  const node = editor.selectedNodes().find(({ type }) => type !== 'group' && type !== 'layer');
  return node ? wholeObject(doc, node) : null;
}

/** Returns the compound path that a path belongs to, or the node itself. */
export function wholeObject(doc: DocumentView, node: Node): Node {
  const parent = node.type === 'path' && node.parent ? doc.get(node.parent) : undefined;
  return parent?.type === 'compound' ? parent : node;
}

/** Returns the object to compare others with. Throws if none is selected. */
export function objectToMatch(editor: Editor): Node {
  const object = firstSelectedObject(editor);
  if (!object) throw new UserError('Select an object to match.');
  return object;
}

/** Returns a string that is equal for paints that match. */
export function paintKey(paint: Paint | null | undefined): string {
  if (!paint) return 'none';
  if (paint.type === 'solid') return paint.color.toLowerCase();
  if (paint.type === 'pattern') return `pattern ${paint.id}`;
  return JSON.stringify([paint.type, 'stops' in paint ? paint.stops : paint.points]);
}

/** Returns a string that is equal for brushes that match. Values that vary with each stroke are ignored. */
function brushKey({ brush }: Node): string {
  return brush?.id ? JSON.stringify({ ...brush, seed: undefined, velocity: undefined }) : '';
}

/** Removes the rounding errors of scaling and of other programs. */
const plain = (value = 1) => roundTo(value, 6);

/** The properties that Select > Same compares. */
const SAME_KEYS = {
  fill: (node: Node) => paintKey(node.fill),
  stroke: (node: Node) => paintKey(node.stroke),
  fillStroke: (node: Node) => `${paintKey(node.fill)}|${paintKey(node.stroke)}`,
  strokeWeight: (node: Node) => (node.stroke ? plain(node.strokeWidth) : 'none'),
  opacity: (node: Node) => plain(node.opacity),
  blendMode: (node: Node) => node.blendMode ?? 'normal',
  appearance: appearanceKey,
  shape: (node: Node) => (node.type === 'path' && node.shape?.kind) || node.type,
};

export type SameCriterion = keyof typeof SAME_KEYS;

/** Compares only what is visible. The dashes of an unpainted stroke, for example, are ignored. */
function appearanceKey(node: Node): string {
  const { fill, stroke, opacity, blendMode = 'normal', effects = [], appearance = [] } = node;
  const { strokeWidth, dash = [], widthProfile, arrowStart, arrowEnd } = node;
  const ends = node.type === 'path' && !node.closed ? [arrowStart, arrowEnd] : [null, null];
  const line = stroke && [
    paintKey(stroke),
    plain(strokeWidth),
    dash.map(each => plain(each)),
    brushKey(node),
    widthProfile,
    ...ends,
  ];
  return JSON.stringify([paintKey(fill), line, plain(opacity), blendMode, effects, appearance]);
}

/** Selects all visible, unlocked objects that match the first selected one by a criterion. */
export function selectSame(editor: Editor, criterion: SameCriterion): void {
  const keyOf = SAME_KEYS[criterion];
  const key = keyOf(objectToMatch(editor));
  const same = selectSameCandidates(editor).filter(node => node.type !== 'image' && keyOf(node) === key);
  editor.select(same.map(node => node.id));
}
