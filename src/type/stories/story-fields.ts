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

/** The fields of a text node that make up what it says and how it looks, whatever its frame. */
const STORY_KEYS = ['text', 'runs', 'paras', 'char', 'para', 'fill', 'stroke', 'strokeWidth'] as const;

export type StoryFields = Pick<TextNode, (typeof STORY_KEYS)[number]>;

/** A copy of the node's story; fields that it lacks are there but undefined, so that they replace others. */
export function storyFields(node: StoryFields): StoryFields {
  return Object.fromEntries(STORY_KEYS.map(key => [key, node[key]])) as unknown as StoryFields;
}

/** What every frame after the head holds. */
export function emptyStoryFields(): Pick<StoryFields, 'text' | 'runs' | 'paras'> {
  return { text: '', runs: undefined, paras: undefined };
}

/** The story of `a` followed by that of `b` as a paragraph of its own. It is based on `a`; `b` keeps its look. */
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

/** The part [start, end) of a node's story. */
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

/** Runs that say everything, so that they look the same on any base. */
function resolvedRuns(node: TextNode, from = 0, to = node.text.length): TextRun[] {
  return styledRanges(node).flatMap(({ start, end, style }) => {
    const len = Math.min(end, to) - Math.max(start, from);
    return len > 0 ? [{ ...style, len }] : [];
  });
}
