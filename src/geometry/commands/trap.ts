import { styleOf } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { NodePatch } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { StyledSubpaths } from '../../core/document/styled-outlines';
import { placeAbove } from '../../editing/gestures/placement';
import { groupItems, nodesFromSubpaths, transactionsEnded } from '../../editing/operations/results';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { loadGeometryEngine, runGeometrySync } from '../../engines/geometry/run-geometry';
import type { App } from '../../shell/app/app';
import { faceItems, mixOperands } from '../effects/mix-effects';
import { type RunOperation, trapItems } from '../effects/trap-items';
import { TRAP_DEFAULTS, type TrapOptions } from '../effects/trap-options';
import { withGeometryBusy } from '../geometry-busy';
import { selectedPathItems } from './edit-paths';
import { selectedClipGroups, unmaskedOperands } from './masked-operands';
import { type Operand, seenOperands } from './operands';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    trapOptions: TrapOptions;
  }
}
declarePreferences({ trapOptions: TRAP_DEFAULTS });

/** Asks for the trap options and traps the selected objects. Returns whether any of them touch. */
export async function runTrapCommand(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  if (selectedPathItems(editor).filter(({ fill }) => fill).length < 2) {
    app.notify('Select two or more filled objects to trap.');
    return false;
  }
  const options = { ...TRAP_DEFAULTS, ...app.prefs.get('trapOptions') };
  const answer = await app.dialogs.form<TrapOptions>({
    title: 'Pathfinder Trap',
    remember: chosen => app.prefs.set('trapOptions', { ...chosen, tint: chosen.tint / 100 }),
    fields: [
      {
        key: 'thickness',
        label: 'Thickness',
        type: 'length',
        value: options.thickness,
        min: 0.01,
        max: 5000,
        step: 0.05,
        digits: 5,
      },
      {
        key: 'tint',
        label: 'Tint reduction (%)',
        type: 'number',
        value: Math.round(options.tint * 100),
        min: 0,
        max: 100,
      },
      {
        key: 'reverse',
        label: 'Reverse traps (spread the darker color)',
        type: 'checkbox',
        value: options.reverse,
      },
    ],
  });
  if (!answer) return false;
  const chosen = { ...answer, tint: answer.tint / 100 };

  const { doc } = editor;
  await withGeometryBusy(app, 'Trap', loadGeometryEngine);
  const selected = new Set(editor.selection);
  const { operands } = await unmaskedOperands(doc, selected, await seenOperands(editor));
  await transactionsEnded(doc);
  if (app.editor !== editor) return false;
  const group = doc.transact('Trap', () => buildTraps(doc, selected, operands, chosen));
  if (group) editor.select([group]);
  else app.notify('The selected objects do not meet, so there is nothing to trap.');
  return !!group;
}

/**
 * Adds a group of overprinting strips along the borders between objects of different colors. Returns its id,
 * or null if no such objects touch. Must run inside a transaction.
 */
function buildTraps(
  doc: Document,
  selected: ReadonlySet<string>,
  operands: readonly Operand[],
  options: TrapOptions,
): string | null {
  const items = operands.map(
    ({ source, node, shape }): StyledSubpaths => ({
      style: styleOf(node),
      subpaths: [...shape.subpaths],
      fillRule: shape.evenodd ? 'evenodd' : 'nonzero',
      source: source.id,
    }),
  );
  const { shapes, owners } = mixOperands(items);
  const faces = shapes.length > 1 && runOrNull(GeomOp.DIVIDE, shapes);
  const traps = faces && trapItems(faceItems(faces, owners), options, runOrNull);
  const strips = (traps || []).flatMap(({ style, subpaths }) => {
    const { appearance, ...plain } = style as NodePatch;
    const look: NodePatch = { ...plain, effects: [], overprintFill: true };
    return nodesFromSubpaths(subpaths, {}, look) ?? [];
  });
  if (!strips.length) return null;
  const { node, descendants } = groupItems(strips, { name: 'Traps' });
  const { id } = operands.at(-1)!.source;
  // Place the group outside of clip groups, which would cut off the strips.
  const clipGroup = selectedClipGroups(doc, selected, id).at(-1);
  const { parentId, index } = placeAbove(doc, clipGroup?.id ?? id)!;
  return doc.insert(node, parentId, index, descendants).id;
}

const runOrNull: RunOperation = (op, shapes, params) => {
  try {
    return runGeometrySync(op, shapes, params);
  } catch {
    return null;
  }
};
