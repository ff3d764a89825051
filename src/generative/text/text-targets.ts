import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import type { App } from '../../shell/app/app';
import { activeTypeSession, selectedTextNodes, typeTargets } from '../../type/attributes/type-targets';
import { isThreaded, storyHead } from '../../type/stories/story-frames';

/** A stretch of a text that a service shall work on. */
export interface TextTarget {
  doc: Document;
  id: string;
  start: number;
  end: number;
  /** What stood there when the service was asked. Once somebody has changed it, the answer no longer fits. */
  text: string;
}

/** The selected characters of the edited text, or all of it; else the selected texts as a whole, threads by their first frame. */
export function textTargets(app: App): TextTarget[] {
  const { editor } = app;
  if (!editor) return [];
  const { doc } = editor;
  const target = ({ id, text }: TextNode, start = 0, end = text.length): TextTarget => ({
    ...{ doc, id, start, end, text: text.slice(start, end) },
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

/** The texts in frames of their own, which can be made to fill them. */
export function fitTargets(app: App): TextNode[] {
  return typeTargets(app).filter(node => node.kind === 'area' && !!node.text.trim() && !isThreaded(node));
}
