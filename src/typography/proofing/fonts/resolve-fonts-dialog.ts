/*
 * Lists the missing fonts of the active document in a table, each with a select for its
 * replacement, and applies the choices once the user confirms. The font key links a row to its
 * answer and then to the ranges that change. Nothing in the document is touched while the dialog
 * is open, and canceling leaves it as it was.
 */
import { fontList } from '../../../engines/type/fonts/catalog';
import type { App } from '../../../shell/app/app';
import { buildElement } from '../../../shell/ui/build-element';
import { selectField } from '../../../shell/ui/small-controls';
import { closestFamily, fontAttrsFor, fontDisplayName, missingFonts } from './font-usage';
import { replaceFontsInUse } from './replace-fonts';
import './font-dialogs.css';

/** Opens a dialog that offers a replacement for each missing font. */
export async function resolveMissingFontsDialog(app: App): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const missing = missingFonts(editor.doc);
  const title = 'Resolve Missing Fonts';
  if (!missing.length) {
    await app.dialogs.alert({ title, message: 'Every font in this document is available.' });
    return;
  }
  const families = [
    { value: '', label: 'Keep (do not replace)' },
    ...fontList().map(({ family }) => ({ value: family, label: family })),
  ];
  // There is a row for each key, not for each family: a family missing in regular and bold gets
  // two rows, which can be given different replacements.
  const rows = missing.map(use => {
    const name = fontDisplayName(use);
    const choice = selectField(`Replacement for ${name}`, families, closestFamily(use.family));
    const cells = [name, use.objects.size, choice.el].map(content => buildElement('td', content));
    return { use, choice: choice.el, el: buildElement('tr', cells) };
  });
  /** Returns pairs of a missing font's key and the selected family. */
  const chosenFamilies = () => rows.map(({ use, choice }) => [use.key, choice.value] as const);
  // The button gets the function itself, so the selects are read when the user confirms, not when
  // the dialog is built.
  const answer = (await app.dialogs.open({
    title,
    className: 'wide',
    body: buildElement(
      'div.dialog-form',
      buildElement(
        'p',
        'These fonts are not available, so their type is shown with a substitute and cannot be converted to outlines. Choose a replacement for each.',
      ),
      buildElement(
        'table.missing-fonts',
        buildElement(
          'thead',
          buildElement(
            'tr',
            ['Missing Font', 'Objects', 'Replace With'].map(heading =>
              buildElement('th', { scope: 'col' }, heading),
            ),
          ),
        ),
        buildElement(
          'tbody',
          rows.map(({ el }) => el),
        ),
      ),
    ),
    buttons: [{ label: 'Cancel' }, { label: 'Replace Fonts', value: chosenFamilies, primary: true }],
  })) as ReturnType<typeof chosenFamilies> | undefined;
  if (!answer) return;
  // The empty value of the Keep option is dropped here, so that font gets no change below.
  const replacements = new Map(answer.filter(([, family]) => family));
  const changes = missing.flatMap(({ key, weight, style }) => {
    // The new family is asked for the weight and style of the missing font, so a bold font is
    // replaced by the closest face to bold.
    const next = replacements.get(key);
    return next ? [{ key, attrs: fontAttrsFor(next, weight, style) }] : [];
  });
  // The title also serves as the label of the undo step.
  replaceFontsInUse(app, changes, title);
}
