import type { Effect, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { normalizeEffect } from '../../core/live/effect-types';
import { changeInStep, isStepHeld, onStepEnd } from '../../editing/operations/held-step';
import { effectTargets } from '../../effects/appearance/effect-places';
import { tellMissingOutlines } from '../../effects/tell-missing-outlines';
import type { App } from '../../shell/app/app';
import { threeDSourceItems } from './source-items';
import { setThreeDDraft } from './threed-drafts';
import {
  canBeThreeD,
  findAnyThreeDEffect,
  switchThreeDKind,
  type ThreeDEffect,
  type ThreeDFields,
  threeDKindDefaults,
} from './threed-effect';
import { THREE_D_KINDS, type ThreeDKind } from './threed-presets';

/** Returns the selected objects that can have a 3D effect. */
export function threeDTargets(editor: Editor | null): Node[] {
  return editor ? effectTargets(editor).filter(canBeThreeD) : [];
}

/** Returns the selected objects that have a 3D effect, visible or hidden. */
export function threeDObjects(editor: Editor | null): Node[] {
  return threeDTargets(editor).filter(findAnyThreeDEffect);
}

/** Applies a 3D effect to the selected objects. Returns false if none of them supports it. */
export function applyThreeDKind(app: App, kind: ThreeDKind, params: Partial<ThreeDEffect> = {}): boolean {
  const { editor } = app;
  const targets = threeDTargets(editor);
  if (!editor || !targets.length) {
    app.notify('Select artwork to apply a 3D effect to.');
    return false;
  }
  const { doc } = editor;
  const able = withOutlines(app, editor, targets);
  if (!able.length) return false;
  const label = `3D ${THREE_D_KINDS.find(({ id }) => id === kind)!.label}`;
  doc.transact(label, () => {
    for (const node of able) {
      const before = findAnyThreeDEffect(node);
      const next = before ? switchThreeDKind(before, kind) : threeDKindDefaults(kind);
      putThreeD(editor, node, { ...next, ...params, kind, hidden: false });
    }
  });
  rememberThreeD(app, doc.get(able.at(-1)!.id));
  return true;
}

/** Returns the objects that have outlines, and notifies the user about artwork that doesn't. */
function withOutlines(app: App, { doc }: Editor, targets: readonly Node[]): Node[] {
  const sources = targets.map(node => ({ node, ...threeDSourceItems(doc, node) }));
  const leftOut = [...new Set(sources.flatMap(source => source.leftOut))].map(name =>
    name.replace(/^<(.*)>$/, '$1'),
  );
  const able = sources.filter(({ items, isPending }) => items.length || isPending);
  if (able.length < targets.length || leftOut.length) app.notify(whatIsMissing(able.length > 0, leftOut));
  const pending = able.filter(({ isPending }) => isPending).map(({ node }) => node.id);
  if (pending.length) void tellMissingOutlines(app, doc, pending);
  return able.map(({ node }) => node);
}

function whatIsMissing(hasOthers: boolean, leftOut: readonly string[]): string {
  if (!leftOut.length) return 'Give the artwork a fill or a stroke first: 3D objects are made of these.';
  const names = leftOut.join(', ');
  return hasOthers
    ? `3D objects are made of outlines. Left out: ${names}.`
    : `3D objects are made of outlines, which this artwork doesn't have: ${names}.`;
}

/**
 * Changes the settings of all selected 3D objects. `live` is true for changes during a drag, which become one
 * undo step, or the name of another interaction whose changes are combined.
 */
export function changeThreeD(app: App, change: Partial<ThreeDFields>, live: boolean | string = false): void {
  const { editor } = app;
  const targets = threeDObjects(editor);
  if (!editor || !targets.length) return;
  const ids = targets.map(({ id }) => id);
  if (live && isStepHeld()) draftUntilReleased(editor, ids);
  const key = live ? `threed-${ids.join()}${live === true ? '' : ` ${live}`}` : null;
  if (key && live !== true) editor.doc.continueStep(key);
  changeInStep(editor.doc, '3D Options', key, () => {
    for (const node of targets) putThreeD(editor, node, { ...findAnyThreeDEffect(node)!, ...change });
  });
  rememberThreeD(app, editor.doc.get(ids[0]));
}

let isDrafting = false;

/** Draws the objects in draft quality until the control is released. */
function draftUntilReleased({ doc }: Editor, ids: readonly string[]): void {
  if (isDrafting) return;
  isDrafting = true;
  setThreeDDraft(ids);
  onStepEnd(() => {
    isDrafting = false;
    setThreeDDraft([]);
    // New records trigger a redraw.
    doc.transact('3D Options', () => {
      for (const id of ids) {
        const node = doc.get(id);
        if (node?.effects) doc.update(id, { effects: [...node.effects] });
      }
    });
  });
}

/** Applies copied 3D settings to the selected objects. */
export function pasteThreeD(app: App, settings: ThreeDEffect): void {
  const { editor } = app;
  if (!editor) return;
  const able = withOutlines(app, editor, threeDTargets(editor));
  if (!able.length) return;
  editor.doc.transact('Paste 3D Settings', () => {
    for (const node of able)
      putThreeD(editor, node, { ...settings, hidden: findAnyThreeDEffect(node)?.hidden });
  });
}

export function removeThreeD(editor: Editor | null): void {
  editor?.doc.transact('Remove 3D', () => {
    for (const node of threeDObjects(editor))
      editor.doc.update(node.id, { effects: node.effects!.filter(({ type }) => type !== 'threeD') });
  });
}

/** Replaces the 3D effect of a node, or adds one after its other effects. */
function putThreeD({ doc }: Editor, node: Node, effect: ThreeDEffect): void {
  const sound = normalizeEffect(effect)!;
  const effects: Effect[] = [...(node.effects ?? [])];
  const index = effects.findIndex(({ type }) => type === 'threeD');
  effects.splice(index < 0 ? effects.length : index, index < 0 ? 0 : 1, sound);
  doc.update(node.id, { effects });
}

function rememberThreeD(app: App, node: Node | undefined): void {
  const effect = node && findAnyThreeDEffect(node);
  if (!effect) return;
  const { hidden: _, ...shown } = effect;
  app.lastEffect = shown as ThreeDEffect;
}
