import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import {
  type MixedParaAttrs,
  paraAttrsAt,
  paragraphRanges,
  paraStyleOverRange,
  touchedParagraphs,
} from '../../engines/type/layout/paragraphs';
import { seenSizes } from '../../engines/type/layout/seen-sizes';
import { type MixedStyle, styleOverRange } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import {
  activeTypeSession,
  ensureTypeDefaults,
  selectedStoryHeads,
  type TypeDefaults,
} from '../../type/attributes/type-targets';
import type { TypeSession } from '../../type/editing/type-session';
import { rewriteTexts } from '../proofing/texts/document-texts';
import { applyStylesToText, type StyleChange } from './apply-styles-to-text';
import { documentStyles, type StyleLists } from './text-styles';

/**
 * The text that style commands apply to: the edited range, or else the selected stories, or else new type.
 */
export type StyleTargets =
  | { mode: 'session'; session: TypeSession; node: TextNode; start: number; end: number }
  | { mode: 'objects'; nodes: readonly TextNode[] }
  | { mode: 'defaults'; defaults: TypeDefaults };

export function styleTargets(app: App): StyleTargets {
  const session = activeTypeSession(app);
  if (session?.node) return { mode: 'session', session, node: session.node, ...session.range };
  const nodes = !session && app.editor ? selectedStoryHeads(app.editor) : [];
  return nodes.length ? { mode: 'objects', nodes } : { mode: 'defaults', defaults: ensureTypeDefaults(app) };
}

export interface CurrentAttrs {
  char: MixedStyle;
  para: MixedParaAttrs;
  /** The style of the first paragraph. */
  paraId: string | null;
}

/** Returns the attributes of the targeted text. If several texts are selected, those of the first one. */
export function currentTextAttrs(app: App): CurrentAttrs {
  const targets = styleTargets(app);
  if (targets.mode === 'defaults') {
    const { char, para, fill, stroke, strokeWidth } = targets.defaults;
    return { char: { ...char, fill, stroke, strokeWidth }, para, paraId: para.paraStyle };
  }
  if (targets.mode === 'objects') {
    const [node] = targets.nodes;
    const last = paragraphRanges(node.text).length - 1;
    return {
      char: seenSizes(node, styleOverRange(node, 0, node.text.length)),
      para: seenSizes(node, paraStyleOverRange(node, 0, last)),
      paraId: paraAttrsAt(node, 0).paraStyle,
    };
  }
  const { session, node, start, end } = targets;
  const [first, last] = touchedParagraphs(node, targets);
  const char = { ...styleOverRange(node, start, end), ...(start === end && session.pending) };
  return {
    char: seenSizes(node, char),
    para: seenSizes(node, paraStyleOverRange(node, first, last)),
    paraId: paraAttrsAt(node, first).paraStyle,
  };
}

/** Gives the targeted text other styles. Must run inside a transaction. */
export function restyleTargets(
  doc: Document,
  targets: StyleTargets,
  change: Pick<StyleChange, 'kind' | 'target'>,
): void {
  if (targets.mode === 'defaults') return;
  const oldLists = documentStyles(doc);
  const isPart = targets.mode === 'session';
  for (const node of isPart ? [targets.node] : targets.nodes) {
    const range = isPart ? { start: targets.start, end: targets.end } : undefined;
    const patch = applyStylesToText(node, { oldLists, change: { ...change, range } });
    if (patch) doc.update(node.id, patch);
  }
}

/** Updates all text of the document after styles have changed. Must run inside a transaction. */
export function restyleDocument(
  doc: Document,
  oldLists: StyleLists,
  newLists: StyleLists,
  change?: StyleChange,
): void {
  rewriteTexts(doc, ({ node }) => applyStylesToText(node, { oldLists, newLists, change }));
}

/** Notifies an open editing session that its text was reformatted. */
export function tellSession(app: App): void {
  activeTypeSession(app)?.changed();
}
