import { wrap } from '../../base/plug';
import { type DocumentView, documentsElsewhere } from '../../core/document/document-view';
import type { TextNode } from '../../core/document/node';
import { TextEngineHooks } from '../../engines/type/layout/hooks';
import { applyStyleToText } from '../../engines/type/layout/restyle-text';
import { NODE_STYLE_KEYS } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { docOfNode, originalText } from '../attributes/type-targets';
import { isThreaded, storyFrames } from './story-frames';

/** Provides the text engine with the threads in open documents. */
export function installStoryHook(app: App): void {
  const storyHook = (node: TextNode): TextNode[] | null => {
    // Plates and pattern tiles have their own frames, which aren't in any open document.
    const doc = node.threadIn ?? docOfNode(app, node) ?? tileWith(app, node);
    const own = doc && originalText(doc, node);
    if (!own) return null;
    const frames = storyFrames(doc, own).filter(({ kind }) => kind === 'area');
    const index = frames.indexOf(own);
    if (frames.length < 2 || index < 0) return null;
    if (index > 0) frames[0] = headFor(node, own, frames[0]);
    frames[index] = node;
    return frames;
  };
  app.own(wrap(TextEngineHooks, 'story', () => storyHook));
}

/** Finds the artwork outside the layers, such as a pattern tile, that contains a frame. */
function tileWith({ editors }: App, node: TextNode): DocumentView | undefined {
  if (!isThreaded(node)) return undefined;
  const id = node.source ?? node.id;
  return editors.flatMap(({ doc }) => documentsElsewhere(doc)).find(tile => tile.has(id));
}

const heads = new WeakMap<TextNode, { head: TextNode; painted: TextNode }>();

/**
 * Returns the first frame for laying out a copy. Frames with several fills and strokes are drawn as several
 * copies, and the story gets the paints of each one.
 */
function headFor(copy: TextNode, frame: TextNode, head: TextNode): TextNode {
  const changed = NODE_STYLE_KEYS.filter(key => copy[key] !== frame[key]);
  if (copy.id === frame.id || !changed.length) return head;
  let known = heads.get(copy);
  if (known?.head !== head) {
    const paints = Object.fromEntries(changed.map(key => [key, copy[key]]));
    known = { head, painted: { ...head, ...applyStyleToText(head, paints) } as TextNode };
    heads.set(copy, known);
  }
  return known.painted;
}
