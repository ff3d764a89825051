import type { NodeStates } from './history';
import { ownNamesOf, setNames } from './letter-names';
import type { Node, TextNode } from './node';
import { contentOf } from './text-content';

type Frames = { get(id: string): Node | undefined };

/**
 * The first of several linked text frames holds the text of all. When a step restores or removes that frame,
 * this moves the current text along, since collaborators may have edited it. `next` has the new records of
 * all nodes of `doc` that change.
 */
export function handOnStories(doc: Frames, next: NodeStates): void {
  for (const [id, frame] of next) {
    if (frame?.type !== 'text' || frame.threadPrev) continue;
    const holder = doc.get(
      doc.get(id) ? lastOf(id, each => linkOf(doc, each, 'threadPrev')) : firstBehind(doc, next, frame),
    );
    if (holder?.type !== 'text' || holder.id === id || holder.threadPrev || !next.has(holder.id)) continue;
    const left = next.get(holder.id);
    if (left?.type === 'text' && !left.threadPrev) continue;
    next.set(id, withWordsOf(frame, holder));
    if (left) next.set(left.id, withWordsOf(left as TextNode, { text: '' }));
  }
}

/** Returns the first frame after a restored one that is already in the document. */
const firstBehind = (doc: Frames, next: Frames, frame: TextNode): string =>
  lastOf(frame.id, id => (id !== frame.id && doc.get(id) ? undefined : linkOf(next, id, 'threadNext')));

/** Follows links from one id to the next and returns the last id. Stops before an id repeats. */
function lastOf(from: string, nextOf: (id: string) => string | undefined): string {
  const passed = new Set([from]);
  for (let id = nextOf(from); id && !passed.has(id); id = nextOf(id)) passed.add(id);
  return [...passed].at(-1)!;
}

function linkOf(frames: Frames, id: string, link: 'threadPrev' | 'threadNext'): string | undefined {
  const frame = frames.get(id);
  return frame?.type === 'text' ? frame[link] : undefined;
}

function withWordsOf(frame: TextNode, words: Node | { text: string }): TextNode {
  const { text: _, runs: __, paras: ___, ...others } = frame;
  const now = { ...others, ...contentOf(words) } as TextNode;
  setNames(now, ownNamesOf(words));
  return now;
}
