import { deepEqual } from '../../base/equal';
import type { Document } from '../../core/document/document';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { App } from '../app/app';
import type { AnswerField, FormDialogOptions, FormField } from './dialog-types';
import { untouchedValue } from './recorded-answer';

export interface PreviewFormOptions<V extends object>
  extends Omit<FormDialogOptions<V>, 'extraButtons' | 'onChange' | 'entered' | 'previewToggle'> {
  /**
   * Applies the values to the document, inside a transaction named after the dialog. `entered` contains only
   * those that the user has edited. Use it to leave other values of several objects, and changes by
   * collaborators, as they are.
   */
  apply(values: V, entered: Partial<V>): unknown;
  /** The initial state of the Preview checkbox. */
  previews?: boolean;
  /** Called after the preview has changed or restored the document. */
  changed?(): void;
}

type Previewed<V> = V & { preview?: boolean };

/**
 * Opens a form with a live preview on the artwork, which a checkbox turns off. OK creates one undo step,
 * Cancel none. There is no preview if the document is read-only or a transaction is open.
 */
export async function previewForm<V extends object>(
  app: App,
  doc: Document,
  { apply, previews = true, changed, remember, ...form }: PreviewFormOptions<V>,
): Promise<V | null> {
  const preview = doc.tx || doc.readOnly ? null : new PreviewTransaction(doc, form.title);
  const box: FormField<Previewed<V>> = {
    key: 'preview',
    label: 'Preview',
    type: 'checkbox',
    value: previews,
  };
  const touched = new Set<string>();
  const enteredOf = (values: V): Partial<V> => {
    const isEntered = ([key, value]: [string, unknown]) => {
      const field = form.fields.find(each => each.key === key);
      return !!field && (touched.has(key) || !deepEqual(value, untouchedValue(field as AnswerField)));
    };
    return Object.fromEntries(Object.entries(values).filter(isEntered)) as Partial<V>;
  };
  const applyAll = (values: V) => apply(values, enteredOf(values));
  try {
    const answer = await app.dialogs.form<Previewed<V>>({
      ...form,
      fields: preview ? [...form.fields, box] : form.fields,
      remember: ({ preview: _, ...values }) => remember?.(values as V),
      entered: touched,
      ...(preview && {
        previewToggle: true,
        onChange({ preview: isShown, ...values }) {
          if (isShown) preview.show(() => applyAll(values as V));
          else preview.clear();
          changed?.();
        },
      }),
    });
    preview?.dispose();
    if (!answer) return null;
    const { preview: _, ...values } = answer;
    doc.transact(form.title, () => applyAll(values as V));
    return values as V;
  } finally {
    preview?.dispose();
    changed?.();
  }
}
