/*
 * Builds the commands that select similar texts or all texts of a kind, one for each entry of the
 * two label tables. The selection code is imported when a command first runs, so building the
 * menus doesn't need it.
 */
import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor, onEditor } from '../../shell/commands/conditions';
import { selectedTextNodes } from '../../type/attributes/type-targets';

const selecting = loadOnce(() => import('./select-same-text'));

/** The attributes that can be compared. */
const CRITERIA = {
  text: 'Text',
  fontFamily: 'Font Family',
  fontStyle: 'Font Family and Style',
  fontSize: 'Font Family, Style and Size',
  size: 'Font Size',
  textFill: 'Text Fill Color',
  textStroke: 'Text Stroke Color',
  textFillStroke: 'Text Fill & Stroke Color',
} as const;
/**
 * The comparison table in the selection module is typed by these keys, so a new criterion needs an
 * entry there to compile.
 */
export type TextCriterion = keyof typeof CRITERIA;

const KINDS = { point: 'Point Type Objects', area: 'Area Type Objects' } as const;

/**
 * Matching needs a selected text as its reference, whereas selecting by kind only needs an editor.
 */
const hasSelectedText = ({ editor }: App): boolean => !!editor && selectedTextNodes(editor).length > 0;

/** Commands that select texts by appearance and by threading. */
export const SELECT_TEXT_COMMANDS: readonly Command[] = [
  ...Object.entries(CRITERIA).map(
    ([criterion, label]): Command => ({
      id: `select.same.${criterion}`,
      label,
      enabled: hasSelectedText,
      run: onEditor(async (editor, app) =>
        (await selecting()).selectSameText(app, editor, criterion as TextCriterion),
      ),
    }),
  ),
  ...Object.entries(KINDS).map(
    ([kind, label]): Command => ({
      id: `select.object.${kind}Type`,
      label,
      enabled: hasEditor,
      run: onEditor(async (editor, app) =>
        (await selecting()).selectTypeKind(app, editor, kind as keyof typeof KINDS),
      ),
    }),
  ),
];
