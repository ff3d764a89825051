import { UserError } from '../../base/user-error';
import { idsBounds } from '../../core/bounds/node-bounds';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Rect } from '../../core/geometry/types';
import { placeAbove } from '../../editing/gestures/placement';
import type { FitMode } from './traced-art';

/** The position for new art, and the rectangle into which it is fitted. */
export interface GenerationTarget {
  rect: Rect;
  mode: FitMode;
  parentId: string;
  index: number;
}

/** Replaces the artboard in documents without one. */
export const PLAIN_PAGE: Rect = { x: 0, y: 0, w: 612, h: 792 };

/** Objects thinner than this have no room for art, in points. */
const THINNEST = 0.5;
/** The size of a single subject, relative to the artboard's shorter side. */
const SUBJECT_SHARE = 0.6;

/** Fits new art to the given objects and places it above them, or else at the center of the artboard. */
export function generationTarget(
  editor: Editor,
  contentType = 'subject',
  ids: readonly string[] = editor.topSelection(),
): GenerationTarget {
  return targetAbove(editor, ids) ?? targetOnArtboard(editor, contentType);
}

function targetAbove({ doc }: Editor, ids: readonly string[]): GenerationTarget | null {
  const present = doc.sortByPaintOrder(ids.filter(id => doc.has(id)));
  const rect = idsBounds(doc, present);
  const top = doc.get(present.at(-1) ?? '');
  const parent = doc.get(top?.parent ?? '');
  if (!rect || rect.w <= THINNEST || rect.h <= THINNEST || !top || !parent) return null;
  if (parent.type === 'compound' || doc.isLocked(parent.id) || doc.isHidden(parent.id)) return null;
  // Art inserted into a blend or a repeat would become part of it.
  const isMadeOfChildren = (node: Node) => !!node.live && !!node.children;
  const outermost = doc.ancestors(top.id).filter(isMadeOfChildren).at(-1) ?? top;
  const place = placeAbove(doc, outermost.id);
  return place && { rect, mode: 'contain', ...place };
}

function targetOnArtboard(editor: Editor, contentType: string): GenerationTarget {
  const place = editor.canDrawInTarget() && editor.drawTarget();
  if (!place) throw new UserError('The target layer is locked or hidden.');
  const { x, y, w, h } = editor.artboard() ?? PLAIN_PAGE;
  const side = SUBJECT_SHARE * Math.min(w, h);
  const square = { x: x + (w - side) / 2, y: y + (h - side) / 2, w: side, h: side };
  return { rect: contentType === 'scene' ? { x, y, w, h } : square, mode: 'contain', ...place };
}
