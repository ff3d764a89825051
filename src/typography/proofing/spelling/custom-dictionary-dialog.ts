/*
 * Edits the user's word list, which lives in the preferences under `spellingWords`. The text field
 * has two uses: it holds the word to add or change, and it filters the list while the user types.
 * Each button builds a complete new list and hands it to `store`, which saves it, clears the field
 * and renders again.
 */
import type { App } from '../../../shell/app/app';
import { buildElement } from '../../../shell/ui/build-element';
import { onEnter } from '../../../shell/ui/on-enter';
import { smallButton } from '../../../shell/ui/small-controls';
import { WordList } from '../word-list';
import { setUserWords } from './spelling-preferences';
import './spelling-dialog.css';

/** Opens a dialog to add, change and delete the user's own words. Changes apply immediately. */
export async function customDictionaryDialog(app: App): Promise<void> {
  const { prefs, commands } = app;
  // Kept as a word and not as an index, because filtering shifts the positions.
  let chosen: string | null = null;
  let shown: readonly string[] = [];

  // Enter clicks Add. A disabled button ignores `click()`, so an empty or already listed word does
  // nothing.
  const field: HTMLInputElement = buildElement('input', {
    type: 'text',
    spellcheck: 'false',
    autocomplete: 'off',
    oninput: () => render(),
    onkeydown: onEnter(() => add.click()),
  });
  const status = buildElement('p.spelling-note', { role: 'status' });
  const list = new WordList({
    label: 'Words in the dictionary',
    // Calls `enable` and not `render`, which would filter the list down to the chosen word.
    // Setting the value from code fires no input event either.
    onChoose: index => {
      const word = shown[index];
      chosen = word;
      field.value = word;
      list.choose(index);
      enable();
    },
    onRemove: () => remove.click(),
  });

  /** Returns the entered word, or null with a hint if it isn't a single word. */
  const entered = (): string | null => {
    const word = field.value.trim();
    if (word && !/\s/.test(word)) return word;
    status.textContent = 'Enter a single word.';
    return null;
  };
  const store = (words: readonly string[], next: string | null, message: string): void => {
    setUserWords(prefs, words);
    // Redraws the overlay, so that the underlines follow the new list.
    app.editor?.emit('overlay');
    chosen = next;
    // Must be cleared before `render`, which would otherwise filter the list by the old entry.
    field.value = '';
    status.textContent = message;
    render();
  };
  const without = (word: string | null) => prefs.get('spellingWords').filter(each => each !== word);
  const add = smallButton('Add', () => {
    const word = entered();
    if (word) store([...prefs.get('spellingWords'), word], word, `Added “${word}”.`);
  });
  const remove = smallButton('Delete', () => {
    if (chosen) store(without(chosen), null, `Deleted “${chosen}”.`);
  });
  // Removes the old word and appends the new one. `setUserWords` sorts the list and merges
  // duplicates, so changing a word into one that is already listed leaves a single entry.
  const change = smallButton('Change', () => {
    const word = entered();
    if (chosen && word) store([...without(chosen), word], word, `Changed “${chosen}” to “${word}”.`);
  });

  const enable = (): void => {
    const word = field.value.trim();
    // Compares the exact spelling, unlike the filter, which ignores case.
    add.disabled = !word || prefs.get('spellingWords').includes(word);
    remove.disabled = !chosen;
    change.disabled = !chosen || !word || word === chosen;
    // A button that has just been disabled would swallow the keyboard input, so the field takes
    // over the focus.
    if (!document.activeElement || document.activeElement.matches(':disabled')) field.focus();
  };
  const render = (): void => {
    const words = prefs.get('spellingWords');
    const part = field.value.trim().toLowerCase();
    shown = words.filter(word => word.toLowerCase().includes(part));
    const empty = words.length ? 'No words match.' : 'No words yet. Type a word and choose Add.';
    // The chosen word may be filtered out. `indexOf` then gives -1, the same as for no choice.
    list.show(shown, chosen === null ? -1 : shown.indexOf(chosen), empty);
    enable();
  };
  // Can't run any earlier, since `render` and `enable` use the constants declared above.
  render();

  const body = buildElement(
    'div.spelling-form',
    buildElement('label.spelling-field', 'Word', field),
    list.el,
    buildElement('div.spelling-buttons', add, remove, change),
    status,
    commands.get('type.hyphenationExceptions') &&
      buildElement(
        'div',
        smallButton('Hyphenation Exceptions...', () => commands.run('type.hyphenationExceptions')),
      ),
  );
  await app.dialogs.open({
    title: 'Custom Dictionary',
    className: 'spelling',
    body,
    buttons: [{ label: 'Done' }],
    initialFocus: () => field,
  });
}
