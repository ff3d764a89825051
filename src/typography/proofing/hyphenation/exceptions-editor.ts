/*
 * Builds a form that lists the hyphenation exceptions of one language at a time and lets the user
 * add and delete them. The closure holds the state: the edited map, the language shown and the
 * chosen entry. Handlers change that state and then call `render`, or just `renderHelp` if the
 * list stays the same. Hyphenation patterns load in the background and refresh only the help line.
 */
import { DEFAULT_LANGUAGE, languageLabel } from '../../../engines/type/hyphenation/languages';
import {
  hyphenateWord,
  hyphenationAvailable,
  loadHyphenationPatterns,
  patternsLoaded,
} from '../../../engines/type/layout/hyphenate';
import { buildElement } from '../../../shell/ui/build-element';
import { onEnter } from '../../../shell/ui/on-enter';
import { selectField, smallButton } from '../../../shell/ui/small-controls';
import { WordList } from '../word-list';
import {
  addException,
  exceptionsOf,
  type HyphenationExceptions,
  normalizeExceptionWord,
  removeException,
} from './exceptions';
import { HYPHENATION_LANGUAGES } from './language-preferences';
import '../spelling/spelling-dialog.css';

/** Settings that allow all possible hyphens. */
const ANYWHERE = { minWord: 2, minBefore: 1, minAfter: 1, capitalized: true };

/**
 * If nothing was edited, `value` returns the very object that was given.
 */
export interface ExceptionsEditor {
  element: HTMLElement;
  /** Returns the edited exceptions. The original ones are unchanged. */
  value(): HyphenationExceptions;
}

/** Builds an editor for the exceptions of each language. The caller stores the result. */
export function hyphenationExceptionsEditor(
  given: HyphenationExceptions = {},
  start: string = DEFAULT_LANGUAGE,
): ExceptionsEditor {
  // Each edit puts a new map here and leaves the given one as it is, so a caller can discard the
  // edits by not reading the value.
  let map = given;
  let language = HYPHENATION_LANGUAGES.some(({ code }) => code === start) ? start : DEFAULT_LANGUAGE;
  // The entry itself is kept rather than its index, since adding a word can shift the positions in
  // the list.
  let chosen: string | null = null;

  const languages = selectField(
    'Exceptions for',
    HYPHENATION_LANGUAGES.map(({ code, label }) => ({ value: code, label })),
    language,
    code => {
      language = code;
      chosen = null;
      loadPatterns();
      render();
    },
  );
  const list = new WordList({
    label: 'Exception words',
    onChoose: (index, by) => {
      chosen = exceptionsOf(map, language)[index];
      // A click copies the entry into the field, where its hyphens can be changed. Adding it then
      // replaces the old entry, as a word has only one. Moving through the list by keyboard leaves
      // the typed text alone.
      if (by === 'pointer') field.value = chosen;
      list.choose(index);
      renderHelp();
    },
    onRemove: () => remove.click(),
  });
  const field: HTMLInputElement = buildElement('input', {
    type: 'text',
    placeholder: 'ty-po-graph-ic',
    spellcheck: 'false',
    autocomplete: 'off',
    // The arrow function is needed because `renderHelp` is a constant that has no value yet at
    // this point.
    oninput: () => renderHelp(),
    onkeydown: event => {
      // With an empty field, Enter confirms the dialog.
      if (field.value.trim()) addOnEnter(event);
    },
  });
  // Clicking the button instead of adding directly means that Enter does nothing while Add is
  // disabled.
  const addOnEnter = onEnter(() => add.click());
  const help = buildElement('p.spelling-note', { 'aria-live': 'polite' });
  const add = smallButton('Add', () => {
    const entry = normalizeExceptionWord(field.value);
    map = addException(map, language, entry);
    chosen = entry;
    field.value = '';
    render();
    field.focus();
  });
  const remove = smallButton('Delete', () => {
    if (!chosen) return;
    map = removeException(map, language, chosen);
    chosen = null;
    render();
    // The button is disabled by now, so the focus it had moves to the list. If the list started
    // the deletion, the focus stays where it is.
    if (document.activeElement === remove || !document.activeElement) list.el.focus();
  });

  // If the language changes during loading, a late result does no harm, because `renderHelp` reads
  // the current language. A failed load is ignored and leaves the help as it was.
  const loadPatterns = (): void => {
    if (hyphenationAvailable(language) && !patternsLoaded(language))
      loadHyphenationPatterns(language).then(renderHelp, () => {});
  };
  const renderHelp = (): void => {
    const entry = normalizeExceptionWord(field.value);
    // Only an identical entry counts as a duplicate. The same word with other hyphens can be
    // added.
    add.disabled = !entry || exceptionsOf(map, language).includes(entry);
    remove.disabled = !chosen;
    help.textContent = helpFor(field.value.trim(), entry, language);
  };
  const render = (): void => {
    const entries = exceptionsOf(map, language);
    const empty = `No exceptions for ${languageLabel(language)}.`;
    list.show(entries, chosen === null ? -1 : entries.indexOf(chosen), empty);
    renderHelp();
  };
  loadPatterns();
  render();

  const element = buildElement(
    'div.spelling-form',
    buildElement('label.spelling-field', 'Exceptions for', languages.el),
    list.el,
    buildElement('label.spelling-field', 'New Entry', field),
    buildElement('div.spelling-buttons', add, remove),
    help,
  );
  // The map is replaced on each edit, so it has to be read through a function.
  return { element, value: () => map };
}

/**
 * The checks go from no text to an invalid entry to a language without patterns. A word with an
 * apostrophe is a valid entry but gets no preview.
 */
function helpFor(text: string, entry: string, language: string): string {
  if (!text) return 'Type a word with hyphens where it may break, or without hyphens to keep it whole.';
  if (!entry) return 'Enter one word: letters, with hyphens between syllables.';
  if (!hyphenationAvailable(language))
    return `${languageLabel(language)} text is not hyphenated automatically; exceptions still apply.`;
  const word = text.replaceAll('-', '');
  return /^\p{L}+$/u.test(word) ? `Hyphenated now as: ${hyphenateWord(word, ANYWHERE, language)}` : '';
}
