/*
 * Selects texts by comparing them with the first selected one, or by their kind. For a comparison,
 * each text is turned into a set of string keys, one per styled range of its story, and a single
 * common key makes it a match. Both ways end in the same helper, which filters the candidates and
 * replaces the selection.
 */
import { UserError } from '../../base/user-error';
import type { TextNode } from '../../core/document/node';
import type { ResolvedStyle } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';
import { paintKey, selectSameCandidates } from '../../editing/operations/select-same';
import { seenSizes } from '../../engines/type/layout/seen-sizes';
import { baseStyle, styledRanges } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { selectedTextNodes } from '../../type/attributes/type-targets';
import { endEditing } from '../../type/editing/end-editing';
import { storyHead } from '../../type/stories/story-frames';
import type { TextCriterion } from './select-text-commands';

/**
 * Each entry lists the values that must all be equal for a match. The order within an entry
 * matters, since the lists are compared as strings.
 */
const SAME_KEYS: Readonly<Record<TextCriterion, (style: ResolvedStyle) => unknown[]>> = {
  text: style => [...face(style), style.fontSize, ...paints(style)],
  fontFamily: ({ fontFamily }) => [fontFamily],
  fontStyle: face,
  fontSize: style => [...face(style), style.fontSize],
  size: ({ fontSize }) => [fontSize],
  textFill: ({ fill }) => [paintKey(fill)],
  textStroke: ({ stroke }) => [paintKey(stroke)],
  textFillStroke: paints,
};

function face({ fontFamily, fontWeight, fontStyle }: ResolvedStyle): unknown[] {
  return [fontFamily, fontWeight, fontStyle];
}

function paints({ fill, stroke }: ResolvedStyle): unknown[] {
  return [paintKey(fill), paintKey(stroke)];
}

/** Selects all texts that share an attribute with the first selected text. One matching range is enough. */
export function selectSameText(app: App, editor: Editor, criterion: TextCriterion): void {
  endEditing(app);
  const [reference] = selectedTextNodes(editor);
  if (!reference) throw new UserError('Select a type object to match.');
  const keysOf = (text: TextNode): string[] => {
    const head = storyHead(editor.doc, text);
    // A story without text has no ranges to compare, so its base style stands in.
    const styles = head.text ? styledRanges(head).map(({ style }) => style) : [baseStyle(head)];
    // Arrays in a set are compared by identity, so they are turned into strings. By size, a story
    // with ranges of 12 and 18 gives "[12]" and "[18]", and matches any text that has one of them.
    return styles.map(style => JSON.stringify(SAME_KEYS[criterion](seenSizes(head, style))));
  };
  const wanted = new Set(keysOf(reference));
  selectTexts(editor, text => keysOf(text).some(key => wanted.has(key)));
}

export function selectTypeKind(app: App, editor: Editor, kind: 'point' | 'area'): void {
  endEditing(app);
  // A text without a kind counts as point type.
  selectTexts(editor, text => (text.kind ?? 'point') === kind);
}

function selectTexts(editor: Editor, test: (text: TextNode) => boolean): void {
  const found = selectSameCandidates(editor).filter(node => node.type === 'text' && test(node));
  editor.select(found.map(({ id }) => id));
}
