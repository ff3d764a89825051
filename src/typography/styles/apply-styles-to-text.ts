import type { TextNode } from '../../core/document/node';
import type { CharAttrs, ParaAttrs, ResolvedStyle, StyleAttrs } from '../../core/document/text-types';
import { normalizeParas, paraAttrsAt, paragraphRanges } from '../../engines/type/layout/paragraphs';
import { normalizeRuns, type TextPatch } from '../../engines/type/layout/restyle-text';
import { statedSizes } from '../../engines/type/layout/seen-sizes';
import {
  CHAR_KEYS,
  PARA_KEYS,
  RUN_KEYS,
  styledRanges,
  valuesEqual,
} from '../../engines/type/layout/styled-ranges';
import {
  CHAR_STYLE_KEYS,
  effectiveCharAttrs,
  PARA_STYLE_KEYS,
  resolveParaStyle,
  type StyleLists,
} from './text-styles';

/** Which style a paragraph or a stretch of characters is to have; null is Normal. */
export interface StyleTarget {
  id: string | null;
  /** Drop what was overridden. */
  clear?: boolean;
  /** Change the name of the style only, and no attribute. */
  keep?: boolean;
}

export interface Restyling {
  oldLists: StyleLists;
  /** The styles as they will be, when they change. */
  newLists?: StyleLists;
  /** The new style of a paragraph; null leaves it the one that it has. */
  paraTarget?(index: number, id: string | null): StyleTarget | null;
  charTarget?(start: number, end: number, id: string | null, paragraph: number): StyleTarget | null;
  /** Offsets where `charTarget` begins to answer something else. */
  cuts?: readonly number[];
}

/** A stretch of one style within one paragraph, whose last piece holds the line feed that ends it. */
export interface StyledPiece {
  start: number;
  end: number;
  style: ResolvedStyle;
  paragraph: number;
}

interface Paragraph {
  from: string | null;
  to: string | null;
  clear: boolean;
  attrs: ParaAttrs;
}

/**
 * The patch that gives a text other styles, or the same ones under another definition; null when nothing changes.
 * Attributes that were no override follow the styles, the others stay unless they are to be cleared.
 */
export function applyStylesToText(node: TextNode, restyling: Restyling): TextPatch | null {
  const paragraphs = paragraphRanges(node.text).map((_, index) => restyleParagraph(node, index, restyling));
  const pieces = styledPieces(node, restyling.cuts).map(piece => ({
    ...piece,
    style: restyleCharacters(node, piece, paragraphs[piece.paragraph], restyling),
    before: piece.style,
  }));
  const parasChange = paragraphs.some(({ attrs }, index) => attrs !== paraAttrsAt(node, index));
  const charsChange = pieces.some(({ style, before }) => style !== before);
  if (!parasChange && !charsChange) return null;
  return {
    ...(parasChange &&
      storedParagraphs(
        node,
        paragraphs.map(({ attrs }) => attrs),
      )),
    ...(charsChange && storedCharacters(node, pieces)),
  };
}

/** The stretches of one style, cut where paragraphs end and at some further offsets; one for an empty text. */
export function styledPieces(node: TextNode, cuts: readonly number[] = []): StyledPiece[] {
  const starts = paragraphRanges(node.text).map(({ start }) => start);
  const edges = [...new Set([...starts, ...cuts])].sort((a, b) => a - b);
  const pieces: StyledPiece[] = [];
  let paragraph = 0;
  let next = 0;
  for (const { start, end, style } of styledRanges(node)) {
    let from = start;
    do {
      while (edges[next] <= from) next++;
      while (starts[paragraph + 1] <= from) paragraph++;
      const to = Math.min(end, edges[next] ?? end);
      pieces.push({ start: from, end: to, style, paragraph });
      from = to;
    } while (from < end);
  }
  return pieces;
}

function restyleParagraph(node: TextNode, index: number, restyling: Restyling): Paragraph {
  const { oldLists, newLists = oldLists, paraTarget } = restyling;
  const old = paraAttrsAt(node, index);
  const from = old.paraStyle;
  const target = paraTarget?.(index, from);
  if (target?.keep) return { from, to: from, clear: false, attrs: { ...old, paraStyle: target.id } };
  const to = target ? target.id : from;
  const clear = !!target?.clear;
  const styles = [
    statedSizes(node, old, resolveParaStyle(oldLists.para, from)),
    statedSizes(node, old, resolveParaStyle(newLists.para, to)),
  ] as const;
  const attrs = followed(old, styles, PARA_STYLE_KEYS, clear);
  return { from, to, clear, attrs: attrs.paraStyle === to ? attrs : { ...attrs, paraStyle: to } };
}

function restyleCharacters(
  node: TextNode,
  { start, end, style, paragraph: index }: StyledPiece,
  paragraph: Paragraph,
  { oldLists, newLists = oldLists, charTarget }: Restyling,
): ResolvedStyle {
  const from = style.charStyle;
  const target = charTarget?.(start, end, from, index);
  const to = target ? target.id : from;
  const tagged = style.charStyle === to ? style : { ...style, charStyle: to };
  if (target?.keep) return tagged;
  const clear = target ? !!target.clear : paragraph.clear;
  const styles = [
    statedSizes(node, style, effectiveCharAttrs(oldLists, paragraph.from, from)),
    statedSizes(node, style, effectiveCharAttrs(newLists, paragraph.to, to)),
  ] as const;
  return followed(tagged, styles, CHAR_STYLE_KEYS, clear);
}

/** The values after their style has changed from the first to the second one; the same record when none differs. */
function followed<T extends ParaAttrs | ResolvedStyle>(
  values: T,
  [old, now]: readonly [StyleAttrs, StyleAttrs],
  keys: readonly (keyof StyleAttrs)[],
  clear: boolean,
): T {
  const own = values as StyleAttrs;
  let changed: StyleAttrs | null = null;
  for (const key of clear ? keys : differingKeys(old, now, keys)) {
    if (valuesEqual(own[key], now[key]) || !(clear || valuesEqual(own[key], old[key]))) continue;
    changed ??= {};
    (changed as Record<string, unknown>)[key] = now[key];
  }
  return changed ? { ...values, ...changed } : values;
}

/** Most texts wear styles that a change doesn't reach, which is found out once for each pair of styles. */
const differing = new WeakMap<StyleAttrs, WeakMap<StyleAttrs, (keyof StyleAttrs)[]>>();

function differingKeys(old: StyleAttrs, now: StyleAttrs, keys: readonly (keyof StyleAttrs)[]) {
  if (old === now) return [];
  let known = differing.get(old);
  if (!known) differing.set(old, (known = new WeakMap()));
  let found = known.get(now);
  if (!found) known.set(now, (found = keys.filter(key => !valuesEqual(old[key], now[key]))));
  return found;
}

function storedParagraphs(node: TextNode, all: readonly ParaAttrs[]): TextPatch {
  if (all.every(attrs => sameValues(attrs, all[0], PARA_KEYS))) return { para: all[0], paras: undefined };
  return { paras: normalizeParas([...all], node, all.length) };
}

function storedCharacters(node: TextNode, pieces: readonly StyledPiece[]): TextPatch {
  const [{ style }] = pieces;
  if (pieces.every(piece => sameValues(piece.style, style, RUN_KEYS))) {
    const { fill, stroke, strokeWidth, ...char } = style;
    return { char: sharedRecord(char), fill, stroke, strokeWidth, runs: undefined };
  }
  const runs = pieces.map(({ start, end, style }) => ({ ...style, len: end - start }));
  return { runs: normalizeRuns(runs, node) };
}

/** Texts that look the same share one record, since what was measured is found by it. */
function sharedRecord(char: CharAttrs): CharAttrs {
  const known = recent.find(each => sameValues(each, char, CHAR_KEYS));
  if (!known) recent = [char, ...recent.slice(0, 20)];
  return known ?? char;
}

let recent: CharAttrs[] = [];

function sameValues<T>(a: T, b: T, keys: readonly (keyof T)[]): boolean {
  return a === b || keys.every(key => valuesEqual(a[key], b[key]));
}
