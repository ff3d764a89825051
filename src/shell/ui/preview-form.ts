import { isEqual } from '../../base/equal';
import type { Document } from '../../core/document/document';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { App } from '../app/app';
import type { AnswerField, FormDialogOptions, FormField } from './dialog-types';
import { untouchedValue } from './recorded-answer';

export interface PreviewFormOptions<V extends object>
  extends Omit<FormDialogOptions<V>, 'extraButtons' | 'onChange' | 'entered' | 'previewToggle'> {
  /**
   * Does to the document what the values say, inside a transaction that is named like the dialog. `entered` has those that
   * the person has changed or entered once more: where the fields show the first of several objects, the others keep
   * everything else, and so does what collaborators have changed meanwhile.
   */
  apply(values: V, entered: Partial<V>): unknown;
  /** Whether the Preview box is checked at first. */
  previews?: boolean;
  /** Called whenever the document has changed or is as before again. */
  changed?(): void;
}

type Previewed<V> = V & { preview?: boolean };

/**
 * Asks for values and shows on the artwork what they do, while the Preview box is checked. OK leaves one undo step,
 * Cancel none. In a document that can't be changed, or is being changed already, nothing is shown before OK.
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
      return !!field && (touched.has(key) || !isEqual(value, untouchedValue(field as AnswerField)));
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
