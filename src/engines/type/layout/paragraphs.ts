import { getOrMake } from '../../../base/get-or-make';
import type { TextNode } from '../../../core/document/node';
import { PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { Mixed } from '../../../core/document/paint-types';
import type { ParaAttrs, ParagraphOverrides, TextAlign } from '../../../core/document/text-types';
import { MIXED, PARA_KEYS, valuesEqual } from './styled-ranges';

export type MixedParaAttrs = { [K in keyof ParaAttrs]: ParaAttrs[K] | Mixed };

/** Returns where a line is placed that doesn't fill its column. */
export function sideOf(align: TextAlign): 'left' | 'center' | 'right' {
  if (align === 'center' || align === 'justify-center') return 'center';
  return align === 'right' || align === 'justify-right' ? 'right' : 'left';
}

/** Returns start and end of every paragraph, without the line feeds between them. */
export function paragraphRanges(text: string): { start: number; end: number }[] {
  const ranges: { start: number; end: number }[] = [];
  let start = 0;
  for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', start)) {
    ranges.push({ start, end });
    start = end + 1;
  }
  ranges.push({ start, end: text.length });
  return ranges;
}

/** Returns the index of the paragraph at an offset. A line feed belongs to the paragraph that it ends. */
export function paragraphIndexAt(text: string, offset: number): number {
  let index = 0;
  for (let at = text.indexOf('\n'); at >= 0 && at < offset; at = text.indexOf('\n', at + 1)) index++;
  return index;
}

/**
 * Returns the first and last paragraph in a range. A line feed at its end belongs to the paragraph that it
 * ends.
 */
export function touchedParagraphs(
  { text }: TextNode,
  { start, end }: { start: number; end: number },
): [first: number, last: number] {
  return [paragraphIndexAt(text, start), paragraphIndexAt(text, end > start ? end - 1 : end)];
}

/**
 * Returns the part of a range that new text replaces. Keeps a line feed at its end, so that the next
 * paragraph isn't joined.
 */
export function replacedRange(
  text: string,
  { start, end }: { start: number; end: number },
  insert: string,
): { start: number; end: number } {
  const endsParagraph = end - start > 1 && text[end - 1] === '\n' && !insert.endsWith('\n');
  return { start, end: endsParagraph ? end - 1 : end };
}

/**
 * Returns all attributes of a paragraph. Equal paragraphs share the record, which is also a cache key. Never
 * change it.
 */
export function paraAttrsAt(node: TextNode, index: number): ParaAttrs {
  const own = node.paras?.[index];
  const para = node.para ?? NO_ATTRS;
  let shared = attrsOfPara.get(para);
  if (!shared || shared.size > 500) attrsOfPara.set(para, (shared = new Map()));
  const key = own ? JSON.stringify(own) : '';
  return getOrMake(shared, key, () => ({ ...PARA_DEFAULTS, ...para, ...own }));
}

/** Returns the attributes of the paragraphs `first` to `last`, with `MIXED` where they differ. */
export function paraStyleOverRange(node: TextNode, first: number, last: number): MixedParaAttrs {
  const combined: MixedParaAttrs = { ...paraAttrsAt(node, first) };
  for (let index = first + 1; index <= last; index++) {
    const attrs = paraAttrsAt(node, index);
    for (const key of PARA_KEYS) {
      if (combined[key] !== MIXED && !valuesEqual(combined[key], attrs[key])) {
        (combined as Record<string, unknown>)[key] = MIXED;
      }
    }
  }
  return combined;
}

/** Returns a patch that applies `patch` to the paragraphs `first` to `last`. */
export function styleParaRange(
  node: TextNode,
  first: number,
  last: number,
  patch: Partial<ParaAttrs>,
): { para?: ParaAttrs; paras?: ParagraphOverrides } {
  const count = paragraphRanges(node.text).length;
  if (first <= 0 && last >= count - 1) {
    const para = { ...node.para, ...patch };
    if (!node.paras) return { para };
    const dropped = Object.fromEntries(Object.keys(patch).map(key => [key, undefined]));
    const rest = node.paras.map(own => own && { ...own, ...dropped });
    return { para, paras: normalizeParas(rest, { ...node, para }, count) };
  }
  const list = Array.from({ length: count }, (_, index) => {
    const own = node.paras?.[index] ?? null;
    return index >= first && index <= last ? { ...own, ...patch } : own;
  });
  return { paras: normalizeParas(list, node, count) };
}

/** Returns a patch that changes each of the paragraphs `first` to `last` based on its present attributes. */
export function changeParaRange(
  node: TextNode,
  first: number,
  last: number,
  change: (attrs: ParaAttrs) => Partial<ParaAttrs>,
): { para?: ParaAttrs; paras?: ParagraphOverrides } {
  if (first === last) return styleParaRange(node, first, last, change(paraAttrsAt(node, first)));
  const list = paragraphRanges(node.text).map((_, index) => {
    const own = node.paras?.[index] ?? null;
    return index >= first && index <= last ? { ...own, ...change(paraAttrsAt(node, index)) } : own;
  });
  return { paras: normalizeParas(list, node, list.length) };
}

/**
 * Normalizes overrides for storage: one entry per paragraph, with only the values that differ from the node's
 * own.
 */
export function normalizeParas(
  list: ParagraphOverrides | undefined,
  node: TextNode,
  count: number,
): ParagraphOverrides | undefined {
  if (!list) return undefined;
  const base: ParaAttrs = { ...PARA_DEFAULTS, ...node.para };
  const result = Array.from({ length: count }, (_, index) => {
    const own = list[index];
    if (!own) return null;
    const kept = PARA_KEYS.filter(key => own[key] !== undefined && !valuesEqual(own[key], base[key]));
    return kept.length ? Object.fromEntries(kept.map(key => [key, own[key]])) : null;
  });
  return result.some(Boolean) ? result : undefined;
}

const NO_ATTRS: Partial<ParaAttrs> = {};
const attrsOfPara = new WeakMap<object, Map<string, ParaAttrs>>();
