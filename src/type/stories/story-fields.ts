import type { TextNode } from '../../core/document/node';
import type { TextRun } from '../../core/document/text-types';
import {
  normalizeParas,
  paraAttrsAt,
  paragraphIndexAt,
  paragraphRanges,
} from '../../engines/type/layout/paragraphs';
import { normalizeRuns } from '../../engines/type/layout/restyle-text';
import { styledRanges } from '../../engines/type/layout/styled-ranges';

/** Fields of a text node that belong to its story, not to its frame. */
const STORY_KEYS = ['text', 'runs', 'paras', 'char', 'para', 'fill', 'stroke', 'strokeWidth'] as const;

export type StoryFields = Pick<TextNode, (typeof STORY_KEYS)[number]>;

/** Copies the story of a node. Missing fields are set to undefined, so that they remove existing values. */
export function storyFields(node: StoryFields): StoryFields {
  return Object.fromEntries(STORY_KEYS.map(key => [key, node[key]])) as unknown as StoryFields;
}

/** Returns the story fields of every frame except the first. */
export function emptyStoryFields(): Pick<StoryFields, 'text' | 'runs' | 'paras'> {
  return { text: '', runs: undefined, paras: undefined };
}

/** Joins two stories with a paragraph break. The result is based on `a`; the text of `b` keeps its style. */
export function joinStories(a: TextNode, b: TextNode): StoryFields {
  if (!b.text) return storyFields(a);
  if (!a.text) return storyFields(b);
  const text = `${a.text}\n${b.text}`;
  const first = resolvedRuns(a);
  const runs = [...first, { ...first.at(-1)!, len: 1 }, ...resolvedRuns(b)];
  const paras = [
    ...paragraphRanges(a.text).map((_, index) => a.paras?.[index] ?? null),
    ...paragraphRanges(b.text).map((_, index) => paraAttrsAt(b, index)),
  ];
  const joined = { ...a, text };
  return {
    ...storyFields(a),
    text,
    runs: normalizeRuns(runs, joined),
    paras: normalizeParas(paras, joined, paras.length),
  };
}

/** Returns the part [start, end) of a node's story. */
export function sliceStory(node: TextNode, start: number, end: number): StoryFields {
  const from = Math.max(0, Math.min(start, node.text.length));
  const to = Math.max(from, Math.min(end, node.text.length));
  const text = node.text.slice(from, to);
  const paras = node.paras?.slice(paragraphIndexAt(node.text, from), paragraphIndexAt(node.text, to) + 1);
  return {
    ...storyFields(node),
    text,
    runs: normalizeRuns(resolvedRuns(node, from, to), { ...node, text }),
    paras: paras?.some(Boolean) ? paras : undefined,
  };
}

/** Returns runs with all attributes, so that they don't depend on the node's own. */
function resolvedRuns(node: TextNode, from = 0, to = node.text.length): TextRun[] {
  return styledRanges(node).flatMap(({ start, end, style }) => {
    const len = Math.min(end, to) - Math.max(start, from);
    return len > 0 ? [{ ...style, len }] : [];
  });
}
