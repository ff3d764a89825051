import { needsOf } from '../../core/document/definitions';
import { recordsNamedIn } from '../../core/document/named-records';
import type { Editor } from '../../core/editor/editor';
import { isRecord } from '../../files/format/check-values';
import { type CommandStep, isPlainJson } from './action-records';
import { placeIn, selectionBox, shareOf } from './step-transform';

/**
 * A command's argument as it can be given again on another drawing: without whatever names something of this one, so that
 * the command goes by the selection, and with places told by the selection.
 */
export function recordedArguments(
  editor: Editor | null,
  argument: unknown,
): Pick<CommandStep, 'args' | 'origin'> {
  if (argument === undefined || !isPlainJson(argument)) return { args: null };
  if (!editor) return { args: structuredClone(argument) };
  if (!isRecord(argument))
    return { args: namesSomething(editor, argument) ? null : structuredClone(argument) };
  const { origin, ...rest } = argument;
  const box = selectionBox(editor);
  const isPlace = isRecord(origin) && typeof origin.x === 'number' && typeof origin.y === 'number';
  const own = Object.entries(isPlace ? rest : argument).filter(
    ([, value]) => value !== undefined && !namesSomething(editor, value),
  );
  return {
    args: own.length ? structuredClone(Object.fromEntries(own)) : null,
    ...(isPlace && box && { origin: shareOf(box, origin as { x: number; y: number }) }),
  };
}

/** What the command gets when it is played on the selection of an editor. */
export function playedArguments(editor: Editor, { args, origin, needs }: CommandStep): unknown {
  const own = args === null ? undefined : structuredClone(args);
  if (needs) return { ...(own as object | undefined), needs: structuredClone(needs) };
  const box = origin && selectionBox(editor);
  return box ? { ...(own as object | undefined), origin: placeIn(box, origin) } : own;
}

function namesSomething({ doc }: Editor, value: unknown): boolean {
  if (recordsNamedIn(value, doc.nodes).size) return true;
  if (recordsNamedIn(value, new Map(doc.artboards.map(board => [board.id, board]))).size) return true;
  const { assets, source: _, ...definitions } = needsOf(doc, value);
  return Object.keys({ ...assets, ...definitions }).length > 0;
}
