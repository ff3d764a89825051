import { MappedDocument } from '../core/document/derived-document';
import type { Document } from '../core/document/document';
import type { DocumentView } from '../core/document/document-view';
import type { Effect, Node, NodePatch } from '../core/document/node';
import type { Editor } from '../core/editor/editor';
import {
  describeEffect,
  EFFECT_TYPES,
  type EffectDialogOptions,
  type EffectPlace,
  makeEffect,
  normalizeEffect,
} from '../core/live/effect-types';
import { liveGeneratorOf } from '../core/live/live-kinds';
import { hasPathEffectType } from '../core/live/path-effect-registry';
import type { App } from '../shell/app/app';
import { previewChoice } from '../shell/ui/preview-choice';
import { effectsAt, effectsPatch, newEffectPlaces } from './appearance/effect-places';
import { tellMissingOutlines } from './tell-missing-outlines';

/** Adds an effect to the selected objects. Returns false if there are none. */
export function applyEffect(app: App, type: string, params: Readonly<Record<string, unknown>> = {}): boolean {
  const effect = makeEffect(type, params);
  return !!effect && addEffect(app, describeEffect(effect), effect);
}

/** Applies an earlier effect again with the same random seed. */
export function applyLastEffect(app: App, given: Effect | undefined): boolean {
  const effect = normalizeEffect(given);
  return !!effect && addEffect(app, `Apply ${describeEffect(effect)}`, effect);
}

/** Stores the effect for the commands that repeat it. */
function rememberLastEffect(app: App, { hidden: _, ...effect }: Effect): void {
  app.lastEffect = effect;
}

/** The context of a dialog that edits an effect. */
export interface EffectChoice {
  readonly editor: Editor;
  /** The objects that the effect applies to. */
  readonly targets: readonly Node[];
  /** The effect being edited. Undefined for a new one. */
  readonly edited: Effect | undefined;
  /** Returns the objects with an effect, independent of the canvas. Null returns the original objects. */
  view(effect: Effect | null): { doc: DocumentView; ids: readonly string[] };
  /** Previews an effect on the canvas. Null removes the preview. */
  show(effect: Effect | null): void;
  /** Sets an additional change that is previewed, kept and reverted together with the effect. */
  alongside(change: () => void): void;
  /** Stores the values as the defaults of the next dialog of this type. */
  remember(effect: Effect): void;
}

/**
 * Calls `ask` to choose an effect, and adds it or replaces the edited one in one undo step. Returns whether
 * an effect was chosen. Does nothing while the document has an open transaction.
 */
export async function chooseEffect(
  app: App,
  type: string,
  { edit }: EffectDialogOptions,
  ask: (choice: EffectChoice) => Promise<Effect | null | undefined>,
): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const { doc } = editor;
  // Happens when a command is given while a dialog is loading. The error also stops running actions.
  if (doc.tx) {
    app.notify('Finish the change that is under way first.', { error: true });
    return false;
  }
  const places = edit ? placeOfEffect(doc, edit) : newPlacesOf(app, editor, type);
  if (!places.targets.length) return false;

  let more: (() => void) | null = null;
  const put = (effect: Effect | null): void => {
    more?.();
    if (effect) putEffect(doc, places, effect);
  };
  const choice: Omit<EffectChoice, 'show'> = {
    editor,
    targets: places.targets,
    edited: edit && effectsAt(places.targets[0], edit.item)[edit.index],
    view: effect => viewWith(doc, places, effect),
    alongside(change) {
      more = change;
    },
    remember(effect) {
      app.lastEffects ??= new Map();
      app.lastEffects.set(type, effect);
    },
  };
  const { label } = EFFECT_TYPES.get(type)!;
  const chosen = await previewChoice<Effect>(doc, label, put, show => ask({ ...choice, show }));
  if (chosen) rememberLastEffect(app, chosen);
  return !!chosen;
}

function addEffect(app: App, label: string, effect: Effect): boolean {
  const { editor } = app;
  if (!editor) return false;
  const places = newPlacesOf(app, editor, effect.type);
  if (!places.targets.length) return false;
  editor.doc.transact(label, () => putEffect(editor.doc, places, effect));
  rememberLastEffect(app, effect);
  return true;
}

/** Returns where a new effect is added. Notifies the user of objects on which it has no effect. */
function newPlacesOf(app: App, editor: Editor, type: string): EffectPlaces {
  const { targets, item } = newEffectPlaces(editor);
  const isAble = (node: Node) => !hasPathEffectType(type) || hasOutlines(editor.doc, node);
  const able = targets.filter(isAble);
  if (!targets.length) app.notify('Select an object to apply the effect to.');
  else if (able.length < targets.length)
    app.notify(`${EFFECT_TYPES.get(type)!.label} reshapes outlines, which pictures and meshes don't have.`);
  if (hasPathEffectType(type))
    void tellMissingOutlines(
      app,
      editor.doc,
      able.map(({ id }) => id),
    );
  return { targets: able, item, index: null };
}

/** Whether a node has any outlines that path effects can change. */
function hasOutlines(doc: DocumentView, node: Node): boolean {
  if (node.type === 'image') return false;
  const kind = liveGeneratorOf(node);
  if (kind?.exportSelf) return false;
  if (node.type !== 'group') return true;
  return node.children.some(id => doc.has(id) && hasOutlines(doc, doc.get(id)!));
}

interface EffectPlaces {
  targets: readonly Node[];
  /** The index of the appearance item with the effects, or null for the whole objects. */
  item: number | null;
  /** The index of the effect to replace, or null to add one. */
  index: number | null;
}

function placeOfEffect(doc: Document, { id, item = null, index }: EffectPlace): EffectPlaces {
  const node = doc.get(id);
  return { targets: node && effectsAt(node, item)[index] ? [node] : [], item, index };
}

function putEffect(doc: Document, places: EffectPlaces, effect: Effect): void {
  for (const { id } of places.targets) doc.update(id, patchWith(doc.get(id)!, places, effect));
}

/** A replaced effect stays hidden if it was. */
function patchWith(node: Node, { item, index }: EffectPlaces, effect: Effect): NodePatch {
  const effects = [...effectsAt(node, item)];
  const isOnly = EFFECT_TYPES.get(effect.type)?.isOnly;
  const old = index ?? (isOnly ? effects.findIndex(({ type }) => type === effect.type) : -1);
  if (old < 0) effects.push(effect);
  else effects[old] = index !== null && effects[old].hidden ? { ...effect, hidden: true } : effect;
  return effectsPatch(node, item, effects);
}

/** Returns a view in which the objects have the given effect and are otherwise in their original state. */
function viewWith(doc: Document, places: EffectPlaces, effect: Effect | null) {
  const nodes = new Map(
    places.targets.map(node => [
      node.id,
      (effect ? { ...node, ...patchWith(node, places, effect) } : node) as Node,
    ]),
  );
  const ids = doc.sortByPaintOrder([...nodes.keys()]);
  return { doc: new MappedDocument(doc, node => nodes.get(node.id) ?? node), ids };
}
