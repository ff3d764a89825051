import { idsBounds } from '../../core/bounds/node-bounds';
import type { Document } from '../../core/document/document';
import type { Effect, Node } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { Rect } from '../../core/geometry/types';
import {
  EFFECT_TYPES,
  type EffectDialogOptions,
  makeEffect,
  normalizeEffect,
} from '../../core/live/effect-types';
import type { App } from '../../shell/app/app';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { showDialog } from '../../shell/ui/dialogs';
import { fieldsLike } from '../../shell/ui/recorded-answer';
import { chooseEffect } from '../apply-effect';
import './effect-dialogs.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** Whether dialogs preview their changes on the artwork. */
    effectPreview: boolean;
  }
}
declarePreferences({ effectPreview: true });

/** The context for building an effect dialog. `P` are the parameters of the effect. */
export interface EffectDialogContext<P> {
  /** The initial values. */
  start: Readonly<P>;
  app: App;
  doc: Document;
  /** The objects that the effect applies to. */
  targets: readonly Node[];
  /** The displayed unit for lengths. */
  unit: string;
  /** The common bounds of all targets without their strokes. */
  bounds: Rect;
  /** Must be called after every change. */
  changed(): void;
}

export interface EffectDialogBody<P> {
  body: ElementChild;
  /** Returns the current parameters. */
  read(): Partial<P>;
  /** Returns false if the values are invalid and can't be applied. */
  validate?(): boolean;
  focus?(): HTMLElement | null;
}

/** The dialog of an effect with custom controls. */
export interface EffectDialog<P> {
  /** Defaults to the label of the effect. */
  title?: string;
  className?: string;
  build(context: EffectDialogContext<P>): EffectDialogBody<P>;
}

/** Opens an effect dialog with custom controls. Returns whether the effect was applied or changed. */
export function openCustomEffectDialog<P extends object>(
  app: App,
  type: string,
  { title = EFFECT_TYPES.get(type)!.label, className = '', build }: EffectDialog<P>,
  options: EffectDialogOptions,
): Promise<boolean> {
  return chooseEffect(app, type, options, async ({ editor, targets, edited, show, remember }) => {
    const { doc } = editor;
    const start = startingEffect(app, type, edited, options);
    const current = () => normalizeEffect({ ...start, ...content.read() })!;
    const isValid = () => content.validate?.() !== false;
    const preview = previewToggle(app, () => refresh());
    const refresh = () => isValid() && show(preview.input.checked ? current() : null);

    const content = build({
      start: start as unknown as P,
      app,
      doc,
      targets,
      unit: doc.root.units ?? 'pt',
      bounds: idsBounds(
        doc,
        targets.map(({ id }) => id),
      ) ?? { x: 0, y: 0, w: 100, h: 100 },
      changed: refresh,
    });
    const chosen = await showDialog({
      title,
      className: `fx-dialog ${className}`,
      hasPreview: true,
      body: buildElement('div.dialog-form', buildElement('div.form-rows', content.body)),
      buttons: [{ label: 'Cancel' }, { label: 'OK', primary: true, value: current, validate: isValid }],
      fields: fieldsLike(current()),
      initialFocus: content.focus,
      onClose: effect => effect && remember(effect as Effect),
      preview: preview.el,
      onOpen: refresh,
    });
    return chosen ? normalizeEffect({ ...start, ...chosen }) : null;
  });
}

/**
 * Returns the initial values: those of the edited effect, or else the last ones used. New effects get a new
 * random seed.
 */
function startingEffect(
  app: App,
  type: string,
  edited: Effect | undefined,
  { params }: EffectDialogOptions,
): Effect {
  const values = { ...(edited ?? app.lastEffects?.get(type)), ...params };
  const isNew = !edited && params?.seed === undefined;
  return isNew ? makeEffect(type, { ...values, seed: 0 })! : normalizeEffect({ ...values, type })!;
}

/** Builds the Preview checkbox. Its state is shared by all effect dialogs. */
export function previewToggle({ prefs }: App, changed: () => void, label = 'Preview') {
  const input = buildElement('input', {
    type: 'checkbox',
    checked: prefs.get('effectPreview'),
    onchange: () => {
      prefs.set('effectPreview', input.checked);
      changed();
    },
  });
  return { input, el: buildElement('label', input, label) };
}
