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

/** Changes threads without losing text. All functions must run inside a transaction. */

const UNLINKED = { threadPrev: undefined, threadNext: undefined };

/** Links frames to one thread and joins their stories in order. Returns the ids of all its frames. */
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

/**
 * Adds the frames of another story after a frame, or before it with `before`. Its text is added at the same
 * end of the frame's story.
 */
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
 * Removes frames from their threads and empties them. The story continues in the remaining frames. If there
 * are none, the first frame keeps it.
 */
export function releaseFrames(doc: Document, ids: readonly string[]): void {
  for (const frames of threadsOf(doc, ids)) {
    const [head] = frames;
    const story = storyFields(head);
    const remaining = frames.filter(({ id }) => !ids.includes(id));
    for (const [k, { id }] of frames.entries()) {
      if (!ids.includes(id)) continue;
      const keepsStory = k === 0 && !remaining.length;
      doc.update(id, { ...UNLINKED, ...(!keepsStory && emptyStoryFields()) });
    }
    if (remaining.length) relink(doc, idsOf(remaining), story);
  }
}

/** Makes every frame of these threads a separate text with its visible part of the story. */
export function removeThreading(doc: Document, ids: readonly string[]): void {
  for (const frames of threadsOf(doc, ids)) {
    const starts = frameStarts(frames);
    const parts = frames.map((_, k) => shownStory(frames, starts, k, k));
    for (const [k, { id }] of frames.entries()) doc.update(id, { ...parts[k], ...UNLINKED });
  }
}

/** Returns a frame as it would be without its thread. */
export function frameAlone(frames: readonly TextNode[], index: number): TextNode {
  return { ...frames[index], ...shownStory(frames, frameStarts(frames), index, index), ...UNLINKED };
}

/** Splits a thread before the frame with this index. Both parts keep their visible text. */
export function breakThread(doc: Document, id: string, index: number): void {
  const frames = framesOf(doc, id);
  if (index <= 0 || index >= frames.length) return;
  const starts = frameStarts(frames);
  const first = shownStory(frames, starts, 0, index - 1);
  const second = shownStory(frames, starts, index, frames.length - 1);
  relink(doc, idsOf(frames.slice(0, index)), first);
  relink(doc, idsOf(frames.slice(index)), second);
}

/** Call this before a text is converted to other artwork. All frames keep their visible text. */
export function cutOutOfThreads(doc: Document, id: string): void {
  for (const frame of withDescendants(doc, [id])) {
    const place = idsOf(framesOf(doc, frame)).indexOf(frame);
    breakThread(doc, frame, place + 1);
    breakThread(doc, frame, place);
  }
}

/** Call this before nodes are deleted. The remaining frames are linked again and keep the story. */
export function healThreads(doc: Document, ids: readonly string[]): void {
  const leaving = withDescendants(doc, ids);
  for (const frames of threadsOf(doc, leaving)) {
    const remaining = frames.filter(({ id }) => !leaving.has(id));
    if (remaining.length) relink(doc, idsOf(remaining), storyFields(frames[0]));
  }
}

/**
 * Call this before nodes are moved out of the layers, such as into a symbol. The remaining frames keep the
 * story, and the moved ones their visible text.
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

/** If only some frames of a thread are copied, the copies contain only their visible text. */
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
 * Returns the part of a story in the frames `first` to `last`. The last frame also has the hidden text.
 * Paragraph breaks between frames aren't included.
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

/** Adjusts a story that starts within a paragraph: removes first-line indent, space before, and marker. */
function withoutBeginning(node: TextNode): StoryFields {
  const { list } = paraAttrsAt(node, 0);
  const changes = { indentFirst: 0, spaceBefore: 0, ...(list && { list: null }) };
  return { ...storyFields(node), ...styleParaRange(node, 0, 0, changes) };
}

/** Adjusts a story that ends within a justified paragraph: its last line is justified as well. */
function withFullLastLine(node: TextNode): StoryFields {
  const last = paragraphRanges(node.text).length - 1;
  const isJustified = paraAttrsAt(node, last).align.startsWith('justify');
  const changes = isJustified && styleParaRange(node, last, last, { align: 'justify-all' });
  return { ...storyFields(node), ...changes };
}

/** Adds a hyphen if the story ends within a word. */
function withHyphen(node: TextNode): StoryFields {
  const { length } = node.text;
  const from = node.text.endsWith(SOFT_HYPHEN) ? length - 1 : length;
  return { ...storyFields(node), ...replaceText(node, from, length, '-') };
}

/** Returns the threads of these frames, without duplicates. */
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

/** Links frames in this order. The first one gets the story. */
function relink(doc: Document, ids: readonly string[], story: StoryFields): void {
  ids.forEach((id, k) => {
    const fields = k ? emptyStoryFields() : story;
    doc.update(id, { ...fields, threadPrev: ids[k - 1], threadNext: ids[k + 1] });
  });
}

/** Returns the offset of the first character in each frame. */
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
