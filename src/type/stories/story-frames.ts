import type { DocumentView } from '../../core/document/document-view';
import type { Node, TextNode } from '../../core/document/node';

declare module '../../core/document/node' {
  interface NodeBase {
    /**
     * The document view with the other frames of a thread, if it paints them differently. Never stored in a
     * document.
     */
    threadIn?: DocumentView;
  }
}

/**
 * A story can continue through several area frames, linked by `threadPrev` and `threadNext`. Links that the
 * other frame doesn't return are ignored. The first frame, the head, contains the whole story.
 */

/** Whether a node is linked to another frame. */
export function isThreaded(node: Node | null | undefined): node is TextNode {
  return node?.type === 'text' && !!(node.threadPrev || node.threadNext);
}

/** Returns the first frame of a text's thread, or the text itself if it isn't threaded. */
export function storyHead(doc: DocumentView, node: TextNode): TextNode;
export function storyHead(doc: DocumentView, node: TextNode | null | undefined): TextNode | null;
export function storyHead(doc: DocumentView, node: TextNode | null | undefined): TextNode | null {
  if (!node) return null;
  let head = node;
  for (const seen = new Set([node.id]); ; seen.add(head.id)) {
    const before = linkedFrame(doc, head, 'threadPrev', 'threadNext');
    if (!before || seen.has(before.id)) return head;
    head = before;
  }
}

/** Returns all frames of a text's thread, starting with the first. */
export function storyFrames(doc: DocumentView, node: TextNode | null | undefined): TextNode[] {
  const frames: TextNode[] = [];
  const seen = new Set<string>();
  for (let frame = storyHead(doc, node); frame && !seen.has(frame.id); ) {
    frames.push(frame);
    seen.add(frame.id);
    frame = linkedFrame(doc, frame, 'threadNext', 'threadPrev');
  }
  return frames;
}

type Link = 'threadPrev' | 'threadNext';

function linkedFrame(doc: DocumentView, frame: TextNode, link: Link, back: Link): TextNode | null {
  const id = frame[link];
  const other = id ? doc.get(id) : undefined;
  return other?.type === 'text' && other[back] === frame.id ? other : null;
}
