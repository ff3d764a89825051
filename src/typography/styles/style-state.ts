import type { DocumentView } from '../../core/document/document-view';
import { textNodes } from '../../core/document/document-view';
import type { TextNode } from '../../core/document/node';
import type { Mixed } from '../../core/document/paint-types';
import type { ParaAttrs, StyleAttrs } from '../../core/document/text-types';
import { paraAttrsAt, paragraphRanges, touchedParagraphs } from '../../engines/type/layout/paragraphs';
import { statedSizes } from '../../engines/type/layout/seen-sizes';
import {
  continuedCharacter,
  MIXED,
  styledRanges,
  valuesEqual,
} from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { type StyledPiece, styledRangesByParagraph } from './apply-styles-to-text';
import { styleTargets } from './style-targets';
import {
  CHAR_STYLE_KEYS,
  documentStyles,
  effectiveCharStyleAttrs,
  findStyle,
  NORMAL,
  PARA_STYLE_KEYS,
  resolveParaStyle,
  type StyleKind,
  type StyleLists,
} from './text-styles';

/** The style of the targeted text, and whether the text has overrides. */
export interface StyleState {
  /** `MIXED` for several styles, or null without a document. */
  id: string | Mixed | null;
  override: boolean;
  mode: 'none' | 'defaults' | 'session' | 'objects';
}

type Found = Pick<StyleState, 'id' | 'override'>;

export function styleState(app: App, kind: StyleKind): StyleState {
  if (!app.editor) return { id: null, override: false, mode: 'none' };
  const lists = documentStyles(app.editor.doc);
  const targets = styleTargets(app);
  const { mode } = targets;
  if (targets.mode === 'defaults') {
    const { char, para } = targets.defaults;
    const id = kind === 'char' ? char.charStyle : para.paraStyle;
    return { id: knownId(lists, kind, id), override: false, mode };
  }
  if (targets.mode === 'objects') {
    const found = app.editor.memo(`text-style:${kind}`, () =>
      combined(targets.nodes.map(node => stateOfParagraphs(lists, kind, node))),
    );
    return { ...found, mode };
  }
  const { session, node, start, end } = targets;
  if (kind === 'para')
    return { ...stateOfParagraphs(lists, kind, node, touchedParagraphs(node, targets)), mode };
  if (start < end) {
    const inside = styledRangesByParagraph(node).filter(piece => piece.end > start && piece.start < end);
    return { ...combined(inside.map(piece => runStyleState(lists, node, piece))), mode };
  }
  const { pending } = session;
  if (pending?.charStyle !== undefined)
    return { id: knownId(lists, 'char', pending.charStyle), override: false, mode };
  const at = continuedCharacter(node.text, start);
  const piece = styledRangesByParagraph(node).find(each => each.end > at) ?? styledRangesByParagraph(node)[0];
  return { ...runStyleState(lists, node, piece), mode };
}

/** Returns the state of a range of paragraphs, by default all. */
function stateOfParagraphs(
  lists: StyleLists,
  kind: StyleKind,
  node: TextNode,
  [first, last]: readonly [number, number] = [0, paragraphRanges(node.text).length - 1],
): Found {
  const pieces = styledRangesByParagraph(node).filter(
    ({ paragraph }) => paragraph >= first && paragraph <= last,
  );
  const characters = pieces.map(piece => runStyleState(lists, node, piece));
  if (kind === 'char') return combined(characters);
  const paragraphs: Found[] = [];
  for (let index = first; index <= last; index++)
    paragraphs.push(stateOfParagraph(lists, node, paraAttrsAt(node, index)));
  const { id, override } = combined(paragraphs);
  return { id, override: override || characters.some(each => each.override) };
}

function stateOfParagraph(lists: StyleLists, node: TextNode, attrs: ParaAttrs): Found {
  const id = knownId(lists, 'para', attrs.paraStyle);
  const stated = statedSizes(node, attrs, resolveParaStyle(lists.para, id));
  return { id, override: differs(attrs, stated, PARA_STYLE_KEYS) };
}

/**
 * Returns the character style of a range, and whether the range differs from its character and paragraph
 * styles.
 */
function runStyleState(lists: StyleLists, node: TextNode, { style, paragraph }: StyledPiece): Found {
  const id = knownId(lists, 'char', style.charStyle);
  const stated = effectiveCharStyleAttrs(lists, paraAttrsAt(node, paragraph).paraStyle, id);
  return { id, override: differs(style, statedSizes(node, style, stated), CHAR_STYLE_KEYS) };
}

function differs(values: StyleAttrs, style: StyleAttrs, keys: readonly (keyof StyleAttrs)[]): boolean {
  return keys.some(key => !valuesEqual(values[key], style[key]));
}

/** Unknown style ids count as Normal. */
function knownId(lists: StyleLists, kind: StyleKind, id: string | null): string {
  return id && findStyle(lists[kind], id) ? id : NORMAL;
}

function combined(all: readonly Found[]): Found {
  const id = all[0]?.id ?? NORMAL;
  return {
    id: all.every(each => each.id === id) ? id : MIXED,
    override: all.some(({ override }) => override),
  };
}

/** Returns the ids of all styles used by text. */
export function styleUsage(doc: DocumentView): Record<StyleKind, Set<string>> {
  const used = { char: new Set<string>(), para: new Set<string>() };
  for (const node of textNodes(doc)) {
    for (const { style } of styledRanges(node)) if (style.charStyle) used.char.add(style.charStyle);
    for (let index = paragraphRanges(node.text).length - 1; index >= 0; index--) {
      const { paraStyle } = paraAttrsAt(node, index);
      if (paraStyle) used.para.add(paraStyle);
    }
  }
  return used;
}

/** Returns the styles that no text uses, including those that only other styles are based on. */
export function unusedStyles(doc: DocumentView, kind: StyleKind): string[] {
  const used = styleUsage(doc)[kind];
  return documentStyles(doc)
    [kind].map(({ id }) => id)
    .filter(id => id !== NORMAL && !used.has(id));
}
