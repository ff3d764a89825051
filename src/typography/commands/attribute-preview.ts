import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { ParaAttrs, RunOverrides } from '../../core/document/text-types';
import type { App } from '../../shell/app/app';
import { type ChangeOptions, setCharAttrs, setParaAttrs } from '../../type/attributes/type-attributes';
import { activeTypeSession, hasTypeTarget } from '../../type/attributes/type-targets';

/** Previews attributes on the targeted text. `commit` makes a single undo step. */
export interface AttributePreview<Patch> {
  /** Without a patch, shows the original text. */
  preview(patch?: Patch | null): void;
  commit(patch: Patch): void;
  cancel(): void;
}

export function characterPreview(app: App, label: string): AttributePreview<RunOverrides> {
  return attributePreview(app, label, setCharAttrs);
}

export function paragraphPreview(app: App, label: string): AttributePreview<Partial<ParaAttrs>> {
  return attributePreview(app, label, setParaAttrs);
}

/** Runs a dialog with a preview. Reverts the preview if the dialog returns no patch. */
export async function askWithPreview<Patch>(
  preview: AttributePreview<Patch>,
  ask: () => Promise<Patch | undefined>,
): Promise<Patch | undefined> {
  let patch: Patch | undefined;
  try {
    patch = await ask();
  } catch (error) {
    preview.cancel();
    throw error;
  }
  if (patch) preview.commit(patch);
  else preview.cancel();
  return patch;
}

/**
 * For new type there is nothing to preview, and an open transaction can't be reverted. In both cases, only
 * `commit` changes anything.
 */
function attributePreview<Patch>(
  app: App,
  label: string,
  set: (app: App, patch: Patch, options: ChangeOptions) => void,
): AttributePreview<Patch> {
  const doc = app.editor?.doc;
  if (!doc || doc.tx || !hasTypeTarget(app))
    return { preview() {}, commit: patch => set(app, patch, { label }), cancel() {} };

  const transaction = new PreviewTransaction(doc, label);
  const session = activeTypeSession(app);
  const pending = session?.pending ?? null;
  const restorePending = (): void => {
    if (session && session.pending !== pending) session.setPending(pending);
  };
  const show = (patch?: Patch | null): void => {
    restorePending();
    if (patch) transaction.show(() => set(app, patch, { label }));
    else transaction.clear();
    session?.changed();
  };
  return {
    preview: show,
    commit(patch) {
      show(patch);
      transaction.commit();
    },
    cancel: () => show(),
  };
}
