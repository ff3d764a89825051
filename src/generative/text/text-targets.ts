import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import type { App } from '../../shell/app/app';
import { activeTypeSession, selectedTextNodes, typeTargets } from '../../type/attributes/type-targets';
import { isThreaded, storyHead } from '../../type/stories/story-frames';

/** A range of a text that the service should process. */
export interface TextTarget {
  doc: Document;
  id: string;
  start: number;
  end: number;
  /** The text at the time of the request. If it has changed since then, the answer is discarded. */
  text: string;
}

/**
 * Returns the selected characters of the text being edited, or all of it if none are selected. Without an
 * edited text, returns all selected texts; linked frames are represented by the first one.
 */
export function textTargets(app: App): TextTarget[] {
  const { editor } = app;
  if (!editor) return [];
  const { doc } = editor;
  const target = ({ id, text }: TextNode, start = 0, end = text.length): TextTarget => ({
    doc,
    id,
    start,
    end,
    text: text.slice(start, end),
  });
  const session = activeTypeSession(app);
  if (session) {
    const { node, range } = session;
    if (!node) return [];
    return [range.end > range.start ? target(node, range.start, range.end) : target(node)];
  }
  return selectedTextNodes(editor)
    .filter(node => storyHead(doc, node) === node)
    .map(node => target(node));
}

export function writtenTargets(app: App): TextTarget[] {
  return textTargets(app).filter(({ text }) => text.trim());
}

export function hasTextTargets(app: App): boolean {
  return writtenTargets(app).length > 0;
}

/** Returns the selected texts that can be fitted to their frames: area type that isn't linked. */
export function fitTargets(app: App): TextNode[] {
  return typeTargets(app).filter(node => node.kind === 'area' && !!node.text.trim() && !isThreaded(node));
}
