import type { CopyHook } from '../../core/document/copy-subtrees';
import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import { SOFT_HYPHEN } from '../../engines/type/layout/characters';
import type { TextLayout } from '../../engines/type/layout/layout-types';
import { paraAttrsAt, paragraphRanges, styleParaRange } from '../../engines/type/layout/paragraphs';
import { replaceText } from '../../engines/type/layout/restyle-text';
import { layoutThread } from '../../engines/type/layout/thread-text';
import { emptyStoryFields, joinStories, type StoryFields, sliceStory, storyFields } from './story-fields';
import { isThreaded, storyFrames } from './story-frames';

/** Changes of threads that never lose text. All of them run inside a transaction that the caller has opened. */

const UNLINKED = { threadPrev: undefined, threadNext: undefined };

/** Makes one thread of several frames and joins their stories in order; answers the ids of all its frames. */
export function threadFrames(doc: Document, nodes: readonly TextNode[]): string[] {
  const frames = new Map<string, TextNode>();
  for (const { id } of nodes) for (const frame of framesOf(doc, id)) frames.set(frame.id, frame);
  const ids = [...frames.keys()];
  if (ids.length < 2) return ids;
  const [first, ...heads] = [...frames.values()].filter(
    ({ threadPrev }) => !threadPrev || !frames.has(threadPrev),
  );
  const story = heads.reduce((all, head) => ({ ...first, ...joinStories(all, head) }), first);
  relink(doc, ids, storyFields(story));
  return ids;
}

/** Puts the frames of another story behind a frame, or `before` it, and its text at that end of the frame's story. */
export function linkStory(doc: Document, frameId: string, otherId: string, { before = false } = {}): void {
  const own = framesOf(doc, frameId);
  const ids = own.map(({ id }) => id);
  const added = framesOf(doc, otherId).filter(({ id }) => !ids.includes(id));
  if (!own.length || !doc.has(otherId)) return;
  const [head] = own;
  const [other] = added;
  const at = ids.indexOf(frameId) + (before ? 0 : 1);
  const order = [...ids.slice(0, at), ...added.map(({ id }) => id), ...ids.slice(at)];
  const story = !other?.text
    ? storyFields(head)
    : before
      ? joinStories(other, head)
      : joinStories(head, other);
  relink(doc, order, story);
}

/**
 * Takes frames out of their threads and leaves them empty; the story goes on in the frames that remain. Where none
 * remains, the head keeps it.
 */
export function releaseFrames(doc: Document, ids: readonly string[]): void {
  for (const frames of threadsOf(doc, ids)) {
    const [head] = frames;
    const story = storyFields(head);
    const starts = frameStarts(frames);
    const remaining = frames.filter(({ id }) => !ids.includes(id));
    for (const [k, { id }] of frames.entries()) {
      if (!ids.includes(id)) continue;
      const keepsStory = k === 0 && !remaining.length;
      doc.update(id, { ...UNLINKED, ...(!keepsStory && emptyLikeStory(head, starts[k])) });
    }
    if (remaining.length) relink(doc, idsOf(remaining), story);
  }
}

/** What an empty frame holds in which text goes on as the story looks at an offset. */
function emptyLikeStory(head: TextNode, offset: number): StoryFields {
  const first = { ...head, ...sliceStory(head, offset, offset + 1) };
  const para = paraAttrsAt(first, 0);
  return { ...storyFields(first), ...replaceText(first, 0, first.text.length), para };
}

/** Makes every frame of the given frames' threads a text of its own that holds what the frame showed. */
export function removeThreading(doc: Document, ids: readonly string[]): void {
  for (const frames of threadsOf(doc, ids)) {
    const starts = frameStarts(frames);
    const parts = frames.map((_, k) => shownStory(frames, starts, k, k));
    for (const [k, { id }] of frames.entries()) doc.update(id, { ...parts[k], ...UNLINKED });
  }
}

/** A frame as it would be without its thread. */
export function frameAlone(frames: readonly TextNode[], index: number): TextNode {
  return { ...frames[index], ...shownStory(frames, frameStarts(frames), index, index), ...UNLINKED };
}

/**
 * Cuts a thread in two in front of its frame with this index, where the text goes on from one frame to the next. Both
 * halves show what they did.
 */
export function breakThread(doc: Document, id: string, index: number): void {
  const frames = framesOf(doc, id);
  if (index <= 0 || index >= frames.length) return;
  const starts = frameStarts(frames);
  const first = shownStory(frames, starts, 0, index - 1);
  const second = shownStory(frames, starts, index, frames.length - 1);
  relink(doc, idsOf(frames.slice(0, index)), first);
  relink(doc, idsOf(frames.slice(index)), second);
}

/** To be called before nodes become plain artwork: their frames hold what they show, and so do those that stay texts. */
export function cutOutOfThreads(doc: Document, id: string): void {
  for (const frame of withDescendants(doc, [id])) {
    const place = idsOf(framesOf(doc, frame)).indexOf(frame);
    breakThread(doc, frame, place + 1);
    breakThread(doc, frame, place);
  }
}

/** To be called before nodes are deleted: the frames that stay are linked again and keep the story. */
export function healThreads(doc: Document, ids: readonly string[]): void {
  const leaving = withDescendants(doc, ids);
  for (const frames of threadsOf(doc, leaving)) {
    const remaining = frames.filter(({ id }) => !leaving.has(id));
    if (remaining.length) relink(doc, idsOf(remaining), storyFields(frames[0]));
  }
}

/**
 * To be called before nodes leave the drawing without being deleted, as into a symbol: the frames that stay keep the
 * story, those that leave show the same as before.
 */
export function partThreads(doc: Document, ids: readonly string[]): void {
  const leaving = withDescendants(doc, ids);
  for (const frames of threadsOf(doc, leaving)) {
    const staying = frames.filter(({ id }) => !leaving.has(id));
    if (!staying.length) continue;
    const starts = frameStarts(frames);
    const parts = frames.flatMap((frame, first) => {
      if (!leaving.has(frame.id) || (first && leaving.has(frames[first - 1].id))) return [];
      const next = frames.findIndex(({ id }, k) => k > first && !leaving.has(id));
      const end = next < 0 ? frames.length : next;
      return { ids: idsOf(frames.slice(first, end)), story: shownStory(frames, starts, first, end - 1) };
    });
    relink(doc, idsOf(staying), storyFields(frames[0]));
    for (const part of parts) relink(doc, part.ids, part.story);
  }
}

/** In copies, frames that have lost others of their thread hold what they show, and nothing that stood elsewhere. */
export const threadCopies: CopyHook = {
  links: ['threadPrev', 'threadNext'],
  detach(doc, nodes) {
    return threadsOf(doc, nodes.keys()).flatMap(frames => {
      const isCopied = frames.map(({ id }) => nodes.has(id));
      if (isCopied.every(Boolean)) return [];
      const firsts = frames.flatMap((_, k) => (isCopied[k] && !isCopied[k - 1] ? k : []));
      const starts = firsts.length ? frameStarts(frames) : [];
      return firsts.map(first => {
        const next = isCopied.indexOf(false, first);
        const last = next < 0 ? frames.length - 1 : next - 1;
        return { ...frames[first], ...shownStory(frames, starts, first, last) };
      });
    });
  },
};

/**
 * The part of a thread's story that some of its frames show, the last one also what nobody sees. A paragraph break
 * between two frames belongs to neither.
 */
function shownStory(
  frames: readonly TextNode[],
  starts: readonly number[],
  first: number,
  last: number,
): StoryFields {
  const [head] = frames;
  const { text } = head;
  const isLast = last === frames.length - 1;
  let start = first ? starts[first] : 0;
  let end = isLast ? text.length : Math.max(start, starts[last + 1]);
  if (first && start < end && text[start] === '\n' && text[start - 1] !== '\n') start++;
  if (!isLast && start < end && text[end - 1] === '\n') end--;
  const story = sliceStory(head, start, end);
  const goesOn = start > 0 && start < end && text[start - 1] !== '\n';
  const isCut = start < end && end < text.length && text[end] !== '\n';
  const begun = goesOn ? withoutBeginning({ ...head, ...story }) : story;
  const whole = isCut ? withFullLastLine({ ...head, ...begun }) : begun;
  const isHyphenated = !isLast && !!layoutOf(frames, last)?.lines.at(-1)?.hyphen;
  return isHyphenated ? withHyphen({ ...head, ...whole }) : whole;
}

/** A story that begins within a paragraph: neither indent nor space nor list marker is shown there again. */
function withoutBeginning(node: TextNode): StoryFields {
  const { list } = paraAttrsAt(node, 0);
  const changes = { indentFirst: 0, spaceBefore: 0, ...(list && { list: null }) };
  return { ...storyFields(node), ...styleParaRange(node, 0, 0, changes) };
}

/** A story that ends within a paragraph: where that is justified, so is its last line. */
function withFullLastLine(node: TextNode): StoryFields {
  const last = paragraphRanges(node.text).length - 1;
  const isJustified = paraAttrsAt(node, last).align.startsWith('justify');
  const changes = isJustified && styleParaRange(node, last, last, { align: 'justify-all' });
  return { ...storyFields(node), ...changes };
}

/** The hyphen of a word that the story ends in, as a character. */
function withHyphen(node: TextNode): StoryFields {
  const { length } = node.text;
  const from = node.text.endsWith(SOFT_HYPHEN) ? length - 1 : length;
  return { ...storyFields(node), ...replaceText(node, from, length, '-') };
}

/** The threads that the given frames belong to, each once. */
function threadsOf(doc: Document, ids: Iterable<string>): TextNode[][] {
  const threads = new Map<string, TextNode[]>();
  for (const id of ids) {
    const node = doc.get(id);
    if (!isThreaded(node)) continue;
    const frames = storyFrames(doc, node);
    threads.set(frames[0].id, frames);
  }
  return [...threads.values()];
}

function framesOf(doc: Document, id: string): TextNode[] {
  const node = doc.get(id);
  return node?.type === 'text' ? storyFrames(doc, node) : [];
}

/** Links the frames in the given order; the first one gets the story. */
function relink(doc: Document, ids: readonly string[], story: StoryFields): void {
  ids.forEach((id, k) => {
    const fields = k ? emptyStoryFields() : story;
    doc.update(id, { ...fields, threadPrev: ids[k - 1], threadNext: ids[k + 1] });
  });
}

/** For each frame the offset of its first character in the story. */
function frameStarts(frames: readonly TextNode[]): number[] {
  return frames.map((_, index) => layoutOf(frames, index)?.story?.start ?? 0);
}

function layoutOf(frames: readonly TextNode[], index: number): TextLayout | undefined {
  const areas = frames.filter(({ kind }) => kind === 'area');
  const area = areas.indexOf(frames[index]);
  return areas.length > 1 && area >= 0 ? layoutThread(areas).layoutOf(area) : undefined;
}

const withDescendants = (doc: Document, ids: readonly string[]) =>
  new Set(ids.flatMap(id => [id, ...idsOf(doc.descendants(id))]));

const idsOf = (nodes: readonly { id: string }[]) => nodes.map(({ id }) => id);
