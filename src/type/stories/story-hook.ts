import { wrap } from '../../base/plug';
import type { TextNode } from '../../core/document/node';
import type { App } from '../../shell/app/app';
import { docOfNode } from '../attributes/type-targets';
import { TextEngineHooks } from '../engine/hooks';
import { applyStyleToText } from '../engine/restyle-text';
import { NODE_STYLE_KEYS } from '../engine/styled-ranges';
import { storyFrames } from './story-frames';

/** Lets the engine set stories through the threads of open documents. */
export function installStoryHook(app: App): void {
  const story = (node: TextNode): TextNode[] | null => {
    const doc = docOfNode(app, node);
    const own = doc?.get(node.source ?? node.id);
    if (!doc || own?.type !== 'text') return null;
    const frames = storyFrames(doc, own).filter(({ kind }) => kind === 'area');
    const index = frames.indexOf(own);
    if (frames.length < 2 || index < 0) return null;
    if (index > 0) frames[0] = headFor(node, own, frames[0]);
    frames[index] = node;
    return frames;
  };
  app.own(wrap(TextEngineHooks, 'story', () => story));
}

const heads = new WeakMap<TextNode, { head: TextNode; painted: TextNode }>();

/**
 * The head that a frame is set with. Where a frame is drawn with several fills and strokes, a copy stands for each,
 * whose paints the story takes in that copy.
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
