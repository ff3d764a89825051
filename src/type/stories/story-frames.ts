import type { DocumentView } from '../../core/document/document-view';
import type { Node, TextNode } from '../../core/document/node';

declare module '../../core/document/node' {
  interface NodeBase {
    /** The view in which a threaded frame finds the others, where that paints them otherwise. No document has it. */
    threadIn?: DocumentView;
  }
}

/**
 * One story can flow through several area frames. They are linked both ways by `threadPrev` and `threadNext`;
 * a link that the other frame doesn't return counts for nothing. The first frame, the head, holds the whole story.
 */

/** Whether a node names another frame of a thread. */
export function isThreaded(node: Node | null | undefined): node is TextNode {
  return node?.type === 'text' && !!(node.threadPrev || node.threadNext);
}

/** The frame that holds the story shown in a text node: the node itself when it stands alone. */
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

/** The frames of a text node's thread from the head on. */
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
