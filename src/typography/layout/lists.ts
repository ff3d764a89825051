import type { TextNode } from '../../core/document/node';
import type { ListSpec, TabStop } from '../../core/document/text-types';
import { lineIndent } from '../../engines/type/layout/compose-line';
import { listMarkerMetrics, listNumbers } from '../../engines/type/layout/list-markers';
import {
  paraAttrsAt,
  paragraphIndexAt,
  paragraphRanges,
  styleParaRange,
  touchedParagraphs,
} from '../../engines/type/layout/paragraphs';
import { replaceText, type TextPatch } from '../../engines/type/layout/restyle-text';
import { MIXED, runOverridesAt } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { getParaAttrs, setParaAttrs } from '../../type/attributes/type-attributes';
import { activeTypeSession, selectedStoryHeads } from '../../type/attributes/type-targets';

/** The indent of text in a new list, in points. */
export const LIST_INDENT = 18;

export const NUMBER_FORMATS = [
  { value: '1', label: '1, 2, 3' },
  { value: '01', label: '01, 02, 03' },
  { value: 'a', label: 'a, b, c' },
  { value: 'A', label: 'A, B, C' },
  { value: 'i', label: 'i, ii, iii' },
  { value: 'I', label: 'I, II, III' },
] as const satisfies readonly { value: ListSpec['format']; label: string }[];

/** Turns a kind of list on for the targeted paragraphs, or off if all of them have it. */
export function toggleList(app: App, kind: ListSpec['kind']): void {
  const attrs = getParaAttrs(app);
  if (!attrs) return;
  const { list, indentLeft, indentFirst } = attrs;
  const current = list === MIXED ? null : list;
  const name = kind === 'bullet' ? 'Bullets' : 'Numbers';
  if (current?.kind === kind) {
    setParaAttrs(app, { list: null }, { label: `Remove ${name}` });
    return;
  }
  const made: ListSpec =
    kind === 'bullet'
      ? { kind, bullet: current?.bullet ?? '•' }
      : { kind, format: current?.format ?? '1', suffix: current?.suffix ?? '.' };
  const hanging = { indentLeft: LIST_INDENT, indentFirst: -LIST_INDENT };
  const isFlush = !indentLeft && !indentFirst;
  setParaAttrs(app, { list: made, ...(isFlush && hanging) }, { label: `Apply ${name}` });
}

/** Converts the list markers of the targeted paragraphs to text. */
export function convertLists(app: App): void {
  const { editor } = app;
  if (!editor) return;
  const { doc } = editor;
  const session = activeTypeSession(app);
  const edited = session?.node;
  doc.transact('Convert Bullets and Numbering to Text', () => {
    if (session && edited) {
      doc.update(edited.id, listToText(edited, ...touchedParagraphs(edited, session.range)));
    } else {
      for (const head of selectedStoryHeads(editor))
        doc.update(head.id, listToText(head, 0, Number.POSITIVE_INFINITY));
    }
  });
  if (!session?.node || !edited) return;
  // Keeps the caret between the same characters.
  const [before, after] = [paragraphRanges(edited.text), paragraphRanges(session.node.text)];
  const moved = (offset: number): number => {
    const index = paragraphIndexAt(edited.text, offset);
    return after[index].end - (before[index].end - offset);
  };
  session.setSelection(moved(session.anchor), moved(session.caret));
}

/**
 * Returns the patch that converts markers of the paragraphs from `first` to `last` to text, each followed by
 * a tab. The remaining text doesn't move, even if a marker is wider than the indent.
 */
export function listToText(node: TextNode, first: number, last: number): TextPatch {
  const markers = listMarkerMetrics(node, node.text) ?? [];
  const ranges = paragraphRanges(node.text);
  let changed = node;
  for (let index = Math.min(last, markers.length - 1); index >= first; index--) {
    const marker = markers[index];
    if (!marker) continue;
    const { start } = ranges[index];
    const { altGlyph: _, ...style } = runOverridesAt(changed, start);
    changed = { ...changed, ...replaceText(changed, start, start, `${marker.str}\t`, style) };
    const attrs = paraAttrsAt(changed, index);
    const tabs = withTab(attrs.tabs, lineIndent(attrs, true, marker));
    changed = { ...changed, ...styleParaRange(changed, index, index, { list: null, tabs }) };
  }
  // Otherwise, the following list would restart its numbering.
  const number = listNumbers(node, node.text)[last + 1] ?? null;
  const { list } = paraAttrsAt(changed, last + 1);
  if (number !== null && list && number !== (list.start ?? 1))
    changed = {
      ...changed,
      ...styleParaRange(changed, last + 1, last + 1, { list: { ...list, start: number } }),
    };
  const { text, runs, paras, para } = changed;
  return { text, runs, paras, para };
}

/** Returns tab stops with one added at the start of the text. */
function withTab(tabs: readonly TabStop[] | null | undefined, pos: number): TabStop[] | null {
  const kept = (tabs ?? []).filter(each => Math.abs(each.pos - pos) > 0.01);
  if (pos > 0) kept.push({ pos, align: 'left' });
  return kept.length ? kept.sort((a, b) => a.pos - b.pos) : null;
}
