import type { TextNode } from '../../core/document/node';
import type { CharAttrs, ParaAttrs, ResolvedStyle, StyleAttrs } from '../../core/document/text-types';
import {
  normalizeParas,
  paraAttrsAt,
  paragraphRanges,
  touchedParagraphs,
} from '../../engines/type/layout/paragraphs';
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
  effectiveCharStyleAttrs,
  PARA_STYLE_KEYS,
  resolveParaStyle,
  type StyleKind,
  type StyleLists,
} from './text-styles';

/** The new style of a paragraph or character range. Null is Normal. */
export interface StyleTarget {
  id: string | null;
  /** Whether overrides are removed. */
  clear?: boolean;
  /** Whether only the style name changes and all attributes are kept. */
  keep?: boolean;
}

/** Gives text another style of one kind. */
export interface StyleChange {
  kind: StyleKind;
  /** Returns the new style for text with the style `id`, or null to keep that one. */
  target(id: string | null): StyleTarget | null;
  /** The part of the text that changes. Without it, all of the text does. */
  range?: { start: number; end: number };
}

export interface Restyling {
  oldLists: StyleLists;
  /** The new style definitions, if they change. */
  newLists?: StyleLists;
  change?: StyleChange;
}

/** A range with a single style within one paragraph. The last range of a paragraph includes its line feed. */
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
 * Returns the patch that applies other styles or changed definitions to a text, or null if nothing changes.
 * Overrides are kept unless they are cleared.
 */
export function applyStylesToText(node: TextNode, restyling: Restyling): TextPatch | null {
  const { kind, target, range = { start: 0, end: node.text.length } } = restyling.change ?? {};
  const [first, last] = restyling.change?.range
    ? touchedParagraphs(node, range)
    : [0, Number.POSITIVE_INFINITY];
  const paragraphs = paragraphRanges(node.text).map((_, index) => {
    const isTarget = kind === 'para' && index >= first && index <= last;
    const { paraStyle } = paraAttrsAt(node, index);
    return restyleParagraph(node, index, restyling, isTarget ? target!(paraStyle) : null);
  });
  const pieces = styledRangesByParagraph(node, [range.start, range.end]).map(piece => {
    const { start, end, style: before, paragraph } = piece;
    const isTarget = kind === 'char' && start >= range.start && end <= range.end;
    const wanted = isTarget ? target!(before.charStyle) : null;
    const style = restyleCharacters(node, before, paragraphs[paragraph], restyling, wanted);
    return { ...piece, style, before };
  });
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

/** Returns the ranges with a single style, split at paragraphs and at `cuts`. An empty text has one range. */
export function styledRangesByParagraph(node: TextNode, cuts: readonly number[] = []): StyledPiece[] {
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

function restyleParagraph(
  node: TextNode,
  index: number,
  { oldLists, newLists = oldLists }: Restyling,
  target: StyleTarget | null,
): Paragraph {
  const old = paraAttrsAt(node, index);
  const from = old.paraStyle;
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
  style: ResolvedStyle,
  paragraph: Paragraph,
  { oldLists, newLists = oldLists }: Restyling,
  target: StyleTarget | null,
): ResolvedStyle {
  const from = style.charStyle;
  const to = target ? target.id : from;
  const tagged = style.charStyle === to ? style : { ...style, charStyle: to };
  if (target?.keep) return tagged;
  const clear = target ? !!target.clear : paragraph.clear;
  const styles = [
    statedSizes(node, style, effectiveCharStyleAttrs(oldLists, paragraph.from, from)),
    statedSizes(node, style, effectiveCharStyleAttrs(newLists, paragraph.to, to)),
  ] as const;
  return followed(tagged, styles, CHAR_STYLE_KEYS, clear);
}

/**
 * Updates values after their style has changed from `old` to `now`. Returns the same record if nothing
 * differs.
 */
function followed<T extends ParaAttrs | ResolvedStyle>(
  values: T,
  [old, now]: readonly [StyleAttrs, StyleAttrs],
  keys: readonly (keyof StyleAttrs)[],
  clear: boolean,
): T {
  const own = values as StyleAttrs;
  let changed: StyleAttrs | null = null;
  for (const key of keys) {
    const follows = clear || (!valuesEqual(old[key], now[key]) && valuesEqual(own[key], old[key]));
    if (!follows || valuesEqual(own[key], now[key])) continue;
    changed ??= {};
    (changed as Record<string, unknown>)[key] = now[key];
  }
  return changed ? { ...values, ...changed } : values;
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

/** Returns the same record for equal attributes, since text measurements are cached by record. */
function sharedRecord(char: CharAttrs): CharAttrs {
  const known = recent.find(each => sameValues(each, char, CHAR_KEYS));
  if (!known) recent = [char, ...recent.slice(0, 20)];
  return known ?? char;
}

let recent: CharAttrs[] = [];

function sameValues<T>(a: T, b: T, keys: readonly (keyof T)[]): boolean {
  return a === b || keys.every(key => valuesEqual(a[key], b[key]));
}
