import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import { makeEffect } from '../../core/live/effect-types';
import { collectStyledSubpaths } from '../../core/live/styled-subpaths';
import { dissolve } from '../../editing/operations/grouping';
import { gatherInto, selectedObjects } from '../../editing/operations/selected-objects';
import { isCompoundShape, modeEffect, selectedCompoundShapes } from './compound-shape';
import { expandAppearanceOf, readyToExpand, unwrapped } from './expand-appearance';
import { isShapeMode } from './pathfinder-kinds';

/**
 * Combines the selected objects in a compound shape. If only compound shapes are selected, changes their mode
 * instead. Returns the id of the last one created or changed.
 */
export function makeCompoundShape(editor: Editor, wanted: unknown = 'unite'): string | null {
  const kind = isShapeMode(wanted) ? wanted : 'unite';
  const { doc } = editor;
  const ids = selectedObjects(editor);
  if (!ids.length) return null;
  const shapes = selectedCompoundShapes(editor);
  if (shapes.length < ids.length) {
    const effects = [makeEffect('pathfinder', { kind })!];
    return doc.transact('Make Compound Shape', () => {
      const id = gatherInto(editor, createGroup([], { compoundShape: true, effects }), ids);
      editor.select([id]);
      return id;
    });
  }
  doc.transact('Compound Shape Mode', () => {
    for (const shape of shapes) {
      const mode = modeEffect(shape)!;
      if (mode.kind === kind) continue;
      const effects = shape.effects.map(effect => (effect === mode ? { ...mode, kind } : effect));
      doc.update(shape.id, { effects });
    }
  });
  return shapes.at(-1)!.id;
}

/** Replaces the selected compound shapes with their members and returns the members' ids. */
export function releaseCompoundShapes(editor: Editor): string[] {
  const shapes = selectedCompoundShapes(editor);
  if (!shapes.length) return [];
  return editor.doc.transact('Release Compound Shape', () => {
    const released = dissolve(
      editor.doc,
      shapes.map(({ id }) => id),
    );
    editor.select(released);
    return released;
  });
}

/** Replaces the selected compound shapes with plain paths and returns their ids. */
export async function expandCompoundShapes(editor: Editor): Promise<string[]> {
  const { doc } = editor;
  const selected = selectedCompoundShapes(editor).map(({ id }) => id);
  await readyToExpand(doc, selected);
  // Skip shapes with an empty result, because expanding them would delete their members.
  const ids = selected.filter(id => doc.has(id) && collectStyledSubpaths(doc, createGroup([id])).length);
  if (!ids.length) return [];
  return doc.transact('Expand Compound Shape', () => {
    const expanded = ids.map(id => {
      const top = unwrapped(doc, expandAppearanceOf(doc, id));
      if (top.type === 'group' && top.compoundShape) doc.update(top.id, { compoundShape: undefined });
      return top.id;
    });
    editor.select(expanded);
    return expanded;
  });
}

/**
 * Call this after replacing members of a compound shape. If only one member is left, the shape becomes a
 * plain group or just that member. Returns the id of the node that is there now.
 */
export function endSingleCompoundShape(doc: Document, id: string): string {
  const shape = doc.parentOf(id);
  if (!isCompoundShape(shape) || shape.children.length > 1) return id;
  const mode = modeEffect(shape);
  doc.update(shape.id, { compoundShape: undefined, effects: shape.effects.filter(each => each !== mode) });
  return unwrapped(doc, shape.id).id;
}
