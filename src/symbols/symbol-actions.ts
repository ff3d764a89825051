/*
 * Carries out the symbol commands on a document, from making and placing symbols to replacing,
 * unlinking, deleting and sorting them. The actions read the selection or the ids they are given
 * and change the document inside a named `doc.transact` call; `placeOnTarget` leaves that call to
 * its caller. Whatever must be awaited, such as a dialog or `readyToExpand`, comes before the
 * transaction, so the callbacks inside it stay synchronous. The ids that come out of a transaction
 * then become the new selection or the symbols chosen in the panel.
 */
import { changedMembers } from '../base/changed-members';
import { UserError } from '../base/user-error';
import type { Node } from '../core/document/node';
import {
  isInstance,
  isSymbolSet,
  type SymbolDefinition,
  type SymbolInstance,
} from '../core/document/symbol-records';
import type { Editor } from '../core/editor/editor';
import type { Point, Rect } from '../core/geometry/types';
import { readyToExpand } from '../geometry/commands/expand-appearance';
import type { App } from '../shell/app/app';
import { defaultSlice9 } from './model/nine-slice';
import { REGISTRATION_CODES, registrationPoint, symbolBounds } from './model/symbol-bounds';
import { refuseInItself } from './model/symbol-dependencies';
import {
  getSymbol,
  instancesElsewhere,
  symbolDefinitions,
  symbolEditingStack,
  symbolInstances,
  updateSymbolDefinition,
} from './model/symbol-store';
import {
  breakInstanceLink,
  centeredAt,
  placeInstance,
  replaceSymbolPatch,
  resetInstanceTransform,
} from './place-instance';
import {
  deleteSymbolDialog,
  type SliceInsets,
  type SymbolOptionsResult,
  symbolOptionsDialog,
} from './symbol-dialogs';
import {
  deleteSymbols,
  duplicateSymbol,
  isInside,
  newSymbolFromSelection,
  redefineSymbol,
  sortSymbolsByName,
} from './symbol-operations';
import { selectedInstances, setPanelSymbols, symbolArtSelection } from './symbol-selection';

export { editSymbol, exitSymbolEditing } from './editing/edit-symbol';

/** Creates a symbol from the selected artwork. Opens the options first, unless `direct` is set. */
export async function newSymbol(
  app: App,
  editor: Editor,
  { direct = false, name = null }: { direct?: boolean; name?: string | null } = {},
): Promise<void> {
  const { doc } = editor;
  const art = symbolArtSelection(editor);
  if (!art.length) throw new UserError('Select artwork to make a symbol.');
  // The default number comes from the count of symbols, not from their names: with two symbols it
  // is "New Symbol 3", with none plain "New Symbol".
  const number = symbolDefinitions(doc).length + 1;
  let values = {
    name: name ?? (number > 1 ? `New Symbol ${number}` : 'New Symbol'),
    kind: app.prefs.get('symbolKind'),
    registration: app.prefs.get('symbolRegistration'),
    slice9: false,
    insets: null as SliceInsets | null,
    pixelAlign: false,
  };
  if (!direct) {
    const chosen = await symbolOptionsDialog(app, { title: 'New Symbol', values });
    if (!chosen) return;
    app.prefs.set('symbolKind', chosen.kind);
    // A null registration stands for a custom point, which the preference can't hold. The stored
    // code then stays as it was, and the new symbol gets 'cc'.
    if (chosen.registration) app.prefs.set('symbolRegistration', chosen.registration);
    values = { ...chosen, registration: chosen.registration ?? 'cc' };
  }
  const made = doc.transact('New Symbol', () => newSymbolFromSelection(doc, art, values));
  // If no symbol was made, the selection and the panel stay as they were.
  if (!made) return;
  editor.select([made.instance!.id]);
  setPanelSymbols(editor, [made.def.id]);
}

/**
 * Places and selects an instance of a symbol. Without a point for its registration point, centers it in the
 * view.
 */
export function placeSymbol(editor: Editor, id: string | null, point?: Point | null): SymbolInstance | null {
  const { doc } = editor;
  // Checked before the transaction opens, so a locked or hidden layer is reported without starting
  // a change.
  if (!editor.canDrawInTarget()) throw new UserError('Unlock or show the layer to place the symbol.');
  const instance = doc.transact('Place Symbol Instance', () => {
    const definition = getSymbol(doc, id);
    if (!definition) throw new UserError('Choose a symbol in the Symbols panel first.');
    return placeOnTarget(editor, definition, point);
  });
  if (instance) editor.select([instance.id]);
  return instance;
}

/** Like `placeSymbol`, but must run inside a transaction. */
export function placeOnTarget(
  editor: Editor,
  definition: SymbolDefinition,
  point?: Point | null,
): SymbolInstance | null {
  const { doc, view } = editor;
  const target = editor.drawTarget();
  // A null result tells the caller that nothing was placed; `placeSymbol` then leaves the
  // selection alone.
  if (!target) return null;
  // `x` and `y` say where the registration point goes, not a corner of the artwork. `target.index`
  // sets the position among the children of the target parent.
  const { x, y } = point ?? centeredAt(doc, definition, view.center);
  return placeInstance(doc, definition.id, target.parentId, x, y, target.index);
}

/** Makes the selected instances show another symbol. */
export function replaceSymbol(editor: Editor, id: string | null): void {
  const { doc } = editor;
  doc.transact('Replace Symbol', () => {
    // Instances that already show the symbol are left out, so they get no needless update and
    // aren't checked below.
    const instances = selectedInstances(editor).filter(({ symbol }) => symbol !== id);
    if (!id || !getSymbol(doc, id)) return;
    for (const instance of instances) doc.update(instance.id, replaceSymbolPatch(doc, instance, id)!);
    // Must come after the updates: the nodes are read from the document again, so the check is
    // handed instances that already point to the new symbol.
    refuseInItself(
      doc,
      instances.map(instance => doc.get(instance.id)!),
    );
  });
}

/** Converts the selected instances, and those in selected symbol sets, to plain artwork. */
export async function breakLinkToSymbol(editor: Editor): Promise<void> {
  const { doc } = editor;
  const ids = editor.topSelection().filter(id => isInstance(doc.get(id)) || isSymbolSet(doc.get(id)));
  // Awaited before the transaction, whose callback can't wait. The ids are collected first, so the
  // same nodes are prepared and then converted.
  await readyToExpand(doc, ids);
  const broken = doc.transact('Break Link to Symbol', () =>
    ids.flatMap(id => {
      const node = doc.get(id);
      // An instance is replaced by whatever artwork `breakInstanceLink` returns, and that
      // artwork's id is selected. Without a result, the empty array makes `flatMap` drop the
      // entry.
      if (!isSymbolSet(node)) return breakInstanceLink(doc, id)?.id ?? [];
      for (const child of node.children) breakInstanceLink(doc, child);
      // A set keeps its node and id: its children are unlinked one by one, then `live` is cleared.
      // Returning the same id keeps it selected.
      doc.update(id, { live: undefined });
      return id;
    }),
  );
  editor.select(broken);
}

/** Removes rotation, scale and shear from the selected instances. */
export function resetTransformations(editor: Editor): void {
  const { doc } = editor;
  doc.transact('Reset Transformation', () => {
    for (const instance of selectedInstances(editor)) {
      const patch = resetInstanceTransform(doc, instance);
      // No patch means that there is nothing to write for this instance.
      if (patch) doc.update(instance.id, patch);
    }
  });
}

export function duplicateSymbols(editor: Editor, ids: readonly string[]): void {
  const { doc } = editor;
  const copies = doc.transact('Duplicate Symbol', () =>
    ids.flatMap(id => duplicateSymbol(doc, id)?.id ?? []),
  );
  setPanelSymbols(editor, copies);
}

/** Asks what to do with the instances of symbols, then deletes the symbols. */
export async function askToDeleteSymbols(app: App, editor: Editor, ids: readonly string[]): Promise<void> {
  const { doc } = editor;
  // Ids that match no symbol drop out here. If none is left, no dialog opens.
  const symbols = ids.flatMap(id => getSymbol(doc, id) ?? []);
  if (!symbols.length) return;
  // Looks at the whole editing stack, not just its last entry, so a symbol stays protected while
  // another one is edited on top of it.
  if (symbolEditingStack(doc).some(({ id }) => ids.includes(id)))
    throw new UserError('Finish editing the symbol before deleting it.');
  const leaving = new Set(ids);
  // Instances inside a symbol that is itself being deleted don't count, because they go with it.
  // If A contains an instance of B and both are deleted, that instance raises no question.
  const instances = symbolInstances(doc).filter(
    ({ id, symbol }) => leaving.has(symbol) && !isInside(doc, id, leaving),
  );
  const names = symbols.map(({ name }) => name);
  // The count also takes in `instancesElsewhere`, so the dialog can appear even when `instances`
  // is empty.
  const count = instances.length + instancesElsewhere(doc).filter(({ symbol }) => leaving.has(symbol)).length;
  // With instances, the user chooses between 'expand' and 'delete'. Without any, a plain
  // confirmation is enough, and a yes becomes 'expand' because `deleteSymbols` needs some choice.
  // Canceling either dialog gives a falsy value and ends the action.
  const choice = count
    ? await deleteSymbolDialog(app, { names, count })
    : (await confirmDeletion(app, names)) && 'expand';
  if (!choice) return;
  if (choice === 'expand')
    await readyToExpand(
      doc,
      instances.map(({ id }) => id),
    );
  doc.transact('Delete Symbol', () => deleteSymbols(doc, ids, { instances: choice }));
  setPanelSymbols(editor, []);
}

/** Opens the options of a symbol. */
export async function symbolOptions(app: App, editor: Editor, id: string | null): Promise<void> {
  const { doc } = editor;
  const definition = getSymbol(doc, id);
  if (!definition) return;
  const { kind, reg, slice9, pixelAlign } = definition.symbolDef;
  const bounds = symbolBounds(doc, definition);
  const values = {
    name: definition.name,
    kind,
    pixelAlign,
    slice9: !!slice9,
    registration: bounds ? registrationCodeOf(bounds, reg) : ('cc' as const),
    insets: bounds && slice9 && insetsOf(bounds, slice9),
  };
  const chosen = await symbolOptionsDialog(app, { bounds, values });
  if (!chosen) return;
  const { insets } = chosen;
  // Compared with the values the dialog opened with, so that options the user left alone aren't
  // written back.
  const changed = changedMembers<SymbolOptionsResult>(values, chosen);
  const named = { name: chosen.name, kind: chosen.kind, pixelAlign: chosen.pixelAlign };
  // Turns the answer into the stored rectangle. Guides that are off give null; without bounds
  // nothing can be computed, so the stored rectangle stays; otherwise the insets are converted, or
  // the default is used when there are none.
  const slices = (): Rect | null => {
    if (!chosen.slice9) return null;
    if (!bounds) return slice9;
    return insets ? insetRect(bounds, insets) : defaultSlice9(bounds);
  };
  // Only changed members go into the patch. A custom registration point is shown as null, and null
  // is falsy here, so the stored `reg` survives until the user picks one of the codes.
  doc.transact('Symbol Options', () =>
    updateSymbolDefinition(doc, definition.id, {
      ...changedMembers({ name: definition.name, kind, pixelAlign }, named),
      ...(('slice9' in changed || 'insets' in changed) && { slice9: slices() }),
      ...(changed.registration && bounds && { reg: registrationPoint(bounds, changed.registration) }),
    }),
  );
}

/** Replaces a symbol's artwork with a copy of the selected artwork. */
export function redefineBySelection(editor: Editor, id: string | null): void {
  const { doc } = editor;
  if (id) doc.transact('Redefine Symbol', () => redefineSymbol(doc, id, symbolArtSelection(editor)));
}

export function sortSymbols({ doc }: Editor): void {
  doc.transact('Sort Symbols', () => sortSymbolsByName(doc));
}

/** Removes the recoloring of the selected instances. */
export function resetSymbolColors(editor: Editor): void {
  const { doc } = editor;
  // Filtering first avoids opening a transaction when no selected instance is recolored.
  const changed = selectedInstances(editor).filter(isRecolored);
  if (!changed.length) return;
  doc.transact('Reset Symbol Colors', () => {
    for (const { id } of changed) doc.update(id, { overrides: undefined, tint: undefined, style: undefined });
  });
}

/**
 * Tests the same three members that `resetSymbolColors` clears, so an instance no longer counts as
 * recolored after a reset.
 */
export function isRecolored(node: Node): boolean {
  return isInstance(node) && !!(node.overrides || node.tint || node.style);
}

async function confirmDeletion(app: App, names: readonly string[]): Promise<boolean> {
  const message = names.length === 1 ? `Delete the symbol "${names[0]}"?` : `Delete ${names.length} symbols?`;
  return (
    (await app.dialogs.confirm({ title: 'Delete Symbol', message, okLabel: 'Delete', danger: true })) === true
  );
}

/**
 * Finds the code whose point matches the stored one, or null for a custom point. The tolerance
 * grows with the artwork: at 200 by 50 it is 0.0002, and it never falls below 0.000001.
 */
function registrationCodeOf(bounds: Rect, { x, y }: Point) {
  const near = Math.max(1e-6, Math.max(bounds.w, bounds.h) * 1e-6);
  return (
    REGISTRATION_CODES.find(code => {
      const point = registrationPoint(bounds, code);
      return Math.abs(point.x - x) <= near && Math.abs(point.y - y) <= near;
    }) ?? null
  );
}

/**
 * Measures the guides inward from each edge. Artwork at x 0 with width 90 and a slice at x 30 with
 * width 40 gives left 30 and right 0 + 90 - 30 - 40 = 20.
 */
function insetsOf(art: Rect, slice: Rect): SliceInsets {
  return {
    left: slice.x - art.x,
    top: slice.y - art.y,
    right: art.x + art.w - slice.x - slice.w,
    bottom: art.y + art.h - slice.y - slice.h,
  };
}

/**
 * The reverse of `insetsOf`: width 90 with left 30 and right 20 gives x 30 and width 40. The
 * dialog lets insets exceed the size by a rounding error, so the size is held at zero or more.
 */
function insetRect({ x, y, w, h }: Rect, { left, top, right, bottom }: SliceInsets): Rect {
  return {
    x: x + left,
    y: y + top,
    w: Math.max(0, w - left - right),
    h: Math.max(0, h - top - bottom),
  };
}
