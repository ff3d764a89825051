import { createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Node, PathNode, TextNode } from '../../core/document/node';
import { enclosesArea } from '../../core/geometry/curves';
import { placeAbove } from '../../editing/gestures/placement';
import { hasUprightSides } from '../../engines/type/layout/area-shape';
import type { App } from '../../shell/app/app';
import { editMeasured } from '../commands/edit-measured';
import { frameFromPath } from '../tools/new-type';
import { breakThread, releaseFrames, removeThreading, threadFrames } from './edit-threads';
import { storyHead } from './story-frames';
import { isAreaText } from './thread-commands';

/** The operations of the thread commands and the thread tool. Each is one undo step. */

/** Whether a path can become a frame. */
export const isClosedShape = (node: Node | null | undefined): node is PathNode =>
  node?.type === 'path' && node.closed && enclosesArea(node.anchors);

/** Threads text through the selected frames and closed paths, in the order in which they were selected. */
export function threadText(app: App): void {
  const { editor } = app;
  if (!editor) return;
  const { doc } = editor;
  const top = new Set(editor.topSelection());
  const chosen = [...editor.selection].flatMap(id => (top.has(id) && doc.get(id)) || []);
  const candidates = chosen.filter(node => isAreaText(node) || isClosedShape(node));
  const first = candidates.find(isAreaText);
  if (!first || candidates.length < 2) {
    app.notify('Select area type and at least one more area type object or closed path.');
    return;
  }
  doc.transact('Thread Text', () => {
    const look = storyHead(doc, first);
    const frames = candidates.map(node => (isAreaText(node) ? node.id : areaTextFromPath(doc, node, look)));
    const texts = frames.map(id => doc.get(id) as TextNode);
    editor.select(threadFrames(doc, texts));
  });
}

export function releaseThreads(doc: Document, ids: readonly string[]): void {
  doc.transact('Release Thread', () => releaseFrames(doc, ids));
}

export function removeThreads(doc: Document, ids: readonly string[]): Promise<void> {
  return editMeasured(doc, ids, () => doc.transact('Remove Threading', () => removeThreading(doc, ids)));
}

/** Splits a thread before the frame with this index. */
export function splitThread(doc: Document, id: string, index: number): Promise<void> {
  return editMeasured(doc, [id], () => doc.transact('Break Thread', () => breakThread(doc, id, index)));
}

/** Replaces a closed path with an empty frame that has the style of a story. Returns its id. */
export function areaTextFromPath(doc: Document, path: PathNode, like: TextNode): string {
  const { x, y, ...frame } = frameFromPath(path, !!like.vertical, hasUprightSides);
  const place = placeAbove(doc, path.id, new Set([path.id]))!;
  const { id } = doc.insert(createText('', x, y, { ...lookOf(like), ...frame }), place.parentId, place.index);
  doc.remove(path.id);
  return id;
}

/** Returns the attributes that a new frame gets from a story. */
export function lookOf(story: TextNode): Partial<TextNode> {
  const { char, para, fill, stroke, strokeWidth, vertical, overprintFill, overprintStroke } = story;
  const inks = { ...(overprintFill && { overprintFill }), ...(overprintStroke && { overprintStroke }) };
  return { char, para, fill, stroke, strokeWidth, ...(vertical && { vertical }), ...inks };
}
