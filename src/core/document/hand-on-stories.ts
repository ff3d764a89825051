import type { NodeStates } from './history';
import { ownNamesOf, setNames } from './letter-names';
import type { Node, TextNode } from './node';
import { contentOf } from './text-content';

type Frames = { get(id: string): Node | undefined };

/**
 * The first of several linked frames holds their story. Where a step brings that frame back, or takes it away again, it comes
 * with the story as it is by then: collaborators may have written in it since. `next` has what becomes of the nodes of `doc`.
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

/** The first frame behind one that comes back that has been there all the time. */
const firstBehind = (doc: Frames, next: Frames, frame: TextNode): string =>
  lastOf(frame.id, id => (id !== frame.id && doc.get(id) ? undefined : linkOf(next, id, 'threadNext')));

/** Where a way ends that leads from one id to the next; in a circle it ends before it comes back. */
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
