import { MappedDocument } from '../core/document/derived-document';
import type { Document } from '../core/document/document';
import type { DocumentView } from '../core/document/document-view';
import type { Effect, Node, NodePatch } from '../core/document/node';
import { PreviewTransaction } from '../core/document/preview-transaction';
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
import { oncePerFrame } from '../shell/ui/once-per-frame';
import { effectsAt, effectsPatch, newEffectPlaces } from './appearance/effect-places';
import { tellMissingOutlines } from './tell-missing-outlines';

/** Adds a new effect to the selected objects; answers whether there were any. */
export function applyEffect(app: App, type: string, params: Readonly<Record<string, unknown>> = {}): boolean {
  const effect = makeEffect(type, params);
  return !!effect && addEffect(app, describeEffect(effect), effect);
}

/** Adds an effect that was applied before, with the same random numbers. */
export function applyEffectAgain(app: App, given: Effect | undefined): boolean {
  const effect = normalizeEffect(given);
  return !!effect && addEffect(app, `Apply ${describeEffect(effect)}`, effect);
}

/** Keeps the effect for the commands that repeat it. */
function rememberLastEffect(app: App, { hidden: _, ...effect }: Effect): void {
  app.lastEffect = effect;
}

/** What a dialog works with that chooses an effect. */
export interface EffectChoice {
  readonly editor: Editor;
  /** The objects that get the effect. */
  readonly targets: readonly Node[];
  /** The effect to be changed, if there is one. */
  readonly edited: Effect | undefined;
  /** The objects with an effect, whatever the canvas shows; null shows them as they were. */
  view(effect: Effect | null): { doc: DocumentView; ids: readonly string[] };
  /** Shows on the artwork what an effect does; null shows the artwork without it. */
  show(effect: Effect | null): void;
  /** What else the step changes, shown and taken back with the effect; null for nothing. */
  alongside(change: (() => void) | null): void;
  /** Keeps what a person has entered for the next dialog of this kind. */
  remember(effect: Effect): void;
}

/**
 * Lets `ask` choose an effect that is then added to the selected objects, or put in the place of an earlier one, as one
 * undo step. Answers whether one was chosen. Asks nothing while something else is changing the document.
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
  // Commands that are given while a dialog still loads arrive when it is open. Actions stop at the notice.
  if (doc.tx) {
    app.notify('Finish the change that is under way first.', { error: true });
    return false;
  }
  const places = edit ? placeOfEffect(doc, edit) : newPlacesOf(app, editor, type);
  if (!places.targets.length) return false;

  const preview = new PreviewTransaction(doc, EFFECT_TYPES.get(type)!.label);
  let wanted: Effect | null = null;
  let more: (() => void) | null = null;
  const put = (effect: Effect | null): void => {
    more?.();
    if (effect) putEffect(doc, places, effect);
  };
  const showWanted = (): void => void preview.show(() => put(wanted));
  const showSoon = oncePerFrame(showWanted);
  const show = (effect: Effect | null): void => {
    wanted = effect;
    showSoon();
  };
  const remember = (effect: Effect): void => {
    app.lastEffects ??= new Map();
    app.lastEffects.set(type, effect);
  };
  // The open step keeps others from changing the objects meanwhile.
  showWanted();
  try {
    const edited = edit && effectsAt(places.targets[0], edit.item)[edit.index];
    const view = (effect: Effect | null) => viewWith(doc, places, effect);
    const alongside = (change: typeof more): void => {
      more = change;
    };
    const { targets } = places;
    const chosen = await ask({ editor, targets, edited, view, show, alongside, remember });
    if (!chosen) return false;
    preview.show(() => put(chosen));
    preview.commit();
    rememberLastEffect(app, chosen);
    return true;
  } finally {
    preview.dispose();
  }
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

/** Where a new effect goes. Says so where it would do nothing. */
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

/** Whether a node shows anything that effects on outlines can reshape. */
function hasOutlines(doc: DocumentView, node: Node): boolean {
  if (node.type === 'image') return false;
  const kind = liveGeneratorOf(node);
  if (kind?.exportSelf) return false;
  if (node.type !== 'group') return true;
  return node.children.some(id => doc.has(id) && hasOutlines(doc, doc.get(id)!));
}

interface EffectPlaces {
  targets: readonly Node[];
  /** The item of their stacks that has the effects; null for the objects themselves. */
  item: number | null;
  /** The effect to be replaced; null adds one. */
  index: number | null;
}

function placeOfEffect(doc: Document, { id, item = null, index }: EffectPlace): EffectPlaces {
  const node = doc.get(id);
  return { targets: node && effectsAt(node, item)[index] ? [node] : [], item, index };
}

function putEffect(doc: Document, places: EffectPlaces, effect: Effect): void {
  for (const { id } of places.targets) doc.update(id, patchWith(doc.get(id)!, places, effect));
}

/** One that is replaced stays hidden if it was. */
function patchWith(node: Node, { item, index }: EffectPlaces, effect: Effect): NodePatch {
  const effects = [...effectsAt(node, item)];
  const isOnly = EFFECT_TYPES.get(effect.type)?.isOnly;
  const old = index ?? (isOnly ? effects.findIndex(({ type }) => type === effect.type) : -1);
  if (old < 0) effects.push(effect);
  else effects[old] = index !== null && effects[old].hidden ? { ...effect, hidden: true } : effect;
  return effectsPatch(node, item, effects);
}

/** The document with the objects as they were when they were chosen, and with an effect. */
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
