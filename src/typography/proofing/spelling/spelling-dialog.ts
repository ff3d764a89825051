/*
 * Runs the Check Spelling dialog, which shows one issue at a time and lets the user ignore it,
 * correct it or add the word to the dictionary. Once open, it loads the dictionaries for the
 * document's languages and starts a `SpellingWalk` over the chosen texts. Each button acts on the
 * walk's current issue and then advances to the next one. Changing the scope or an option starts
 * the walk again. At the end of the walk, or with nothing to check, the controls are disabled and
 * a status message remains.
 */
import { pluralCount } from '../../../base/plural-count';
import type { Editor } from '../../../core/editor/editor';
import { languageLabel } from '../../../engines/type/hyphenation/languages';
import { loadSpellDictionary, type SpellKey } from '../../../engines/type/spelling/dictionaries';
import type { SpellDictionary } from '../../../engines/type/spelling/spell-dictionary';
import type { App } from '../../../shell/app/app';
import { buildElement } from '../../../shell/ui/build-element';
import { onEnter } from '../../../shell/ui/on-enter';
import { selectField, smallButton } from '../../../shell/ui/small-controls';
import { activeTypeSession, hasTypeTarget, selectedStoryHeads } from '../../../type/attributes/type-targets';
import { endEditing } from '../../../type/editing/end-editing';
import { type DocumentText, documentTexts } from '../texts/document-texts';
import { showInText } from '../texts/show-text';
import { WordList } from '../word-list';
import type { SpellingIssue, SpellingOptions } from './check-text';
import { getSpellingOptions } from './spelling-preferences';
import { type FoundIssue, SpellingWalk } from './spelling-walk';
import { languageSegments } from './text-issues';
import { wordContext } from './word-context';
import './spelling-dialog.css';

/**
 * The order here is the order of the checkboxes. The `Record` type makes a new option without a
 * label a type error.
 */
const OPTION_LABELS: Record<keyof SpellingOptions, string> = {
  repeated: 'Find repeated words',
  matchCase: 'Names must be capitalized',
  ignoreUpper: 'Ignore words in UPPERCASE',
  ignoreNumbers: 'Ignore words with numbers',
  ignoreRoman: 'Ignore Roman numerals',
};
const NOT_LOADED = 'The spelling dictionary could not be loaded.';

/** Opens the Check Spelling dialog, which steps through all issues of a document. */
export async function checkSpellingDialog(app: App): Promise<void> {
  if (!app.editor) return;
  // Created before the dialog opens, so that it records the selection as the user left it.
  const dialog = new SpellingDialog(app, app.editor);
  await app.dialogs.open({
    title: 'Check Spelling',
    className: 'spelling',
    body: dialog.el,
    buttons: [{ label: 'Done' }],
    initialFocus: () => dialog.field,
    hasPreview: true,
    // Loading begins only once the dialog is open, because `begin` ignores its result if the
    // element isn't in the page.
    onOpen: () => void dialog.begin(),
  });
  // Typing continues in the text that the dialog has opened.
  app.typeSession?.focus();
}

/**
 * Is either showing an issue, with `found` set and the field enabled, or showing only a status,
 * with `found` null and all action buttons disabled. `showIssue` and `showNothing` switch between
 * the two and must leave all controls consistent.
 */
class SpellingDialog {
  readonly el: HTMLElement;
  readonly field: HTMLInputElement;
  private readonly app: App;
  private readonly editor: Editor;
  private readonly walk: SpellingWalk;
  /** The selection at the start, since the dialog opens texts itself. */
  private readonly selected: ReadonlySet<string>;
  private scope: 'doc' | 'sel';
  /**
   * Empty until all dictionaries have been loaded. `restart` and `showNothing` use its size to
   * tell whether that has happened.
   */
  private dictionaries = new Map<SpellKey, SpellDictionary>();
  private found: FoundIssue | null = null;
  /**
   * Runs parallel to the rows of the list, so that a row's index leads to the value for the field.
   * Label and value differ for a repeated word, whose replacement is empty.
   */
  private entries: readonly { label: string; value: string }[] = [];

  private readonly status = buildElement('p.spelling-status', { role: 'status' });
  private readonly context = buildElement('p.spelling-context');
  private readonly list: WordList;
  /**
   * Built before the constructor's body has set `app`, `walk` and `field`. This works because the
   * callbacks read them only on a click.
   */
  private readonly buttons = {
    ignore: this.button('Ignore', () => this.walk.ignore()),
    ignoreAll: this.button('Ignore All', () => this.walk.ignoreAll()),
    change: this.button('Change', () => this.walk.change(this.field.value)),
    changeAll: this.button('Change All', () => this.walk.changeAll(this.field.value)),
    add: this.button('Add to Dictionary', () => this.walk.addToDictionary()),
  };

  constructor(app: App, editor: Editor) {
    this.app = app;
    this.editor = editor;
    this.walk = new SpellingWalk(app, editor);
    const session = activeTypeSession(app);
    // An open editing session counts as the selection. Otherwise the selected stories do, each by
    // the id of its head.
    this.selected = new Set(session ? [session.id] : selectedStoryHeads(editor).map(({ id }) => id));
    // Selected objects alone don't narrow the scope. Without an editing session the check starts
    // with the entire document, and the user can switch in the options.
    this.scope = session && hasTypeTarget(app) ? 'sel' : 'doc';
    this.field = buildElement('input', {
      type: 'text',
      spellcheck: 'false',
      autocomplete: 'off',
      onkeydown: onEnter(() => this.buttons.change.click()),
    });
    this.list = new WordList({
      label: 'Suggestions',
      onChoose: index => this.choose(index),
      onAccept: () => this.buttons.change.click(),
    });
    const { ignore, ignoreAll, change, changeAll, add } = this.buttons;
    this.el = buildElement(
      'div.spelling-form',
      this.status,
      this.context,
      buildElement('div.spelling-buttons', ignore, ignoreAll),
      buildElement('label.spelling-field', 'Change To', this.field),
      this.list.el,
      buildElement('div.spelling-buttons', change, changeAll, add),
      this.options(),
    );
    // Must come last, as it uses the field, the list and the buttons. The element isn't in a
    // dialog yet, so the focus stays where it is.
    this.showNothing('Loading the dictionary…');
  }

  /** Loads the dictionaries for the document's languages and shows the first issue. */
  async begin(): Promise<void> {
    // US English is loaded even if no text uses it, because `suggestions` falls back to it.
    const keys = new Set<SpellKey>(['en-US']);
    for (const { node } of documentTexts(this.editor.doc))
      for (const { key } of languageSegments(node)) if (key) keys.add(key);
    try {
      const load = async (key: SpellKey) => [key, await loadSpellDictionary(key)] as const;
      // A single failed load rejects them all. The map then stays empty, and `restart` returns
      // without checking.
      this.dictionaries = new Map(await Promise.all([...keys].map(load)));
    } catch (error) {
      this.showNothing((error as Error).message || NOT_LOADED);
      return;
    }
    // The dialog may have been closed during the loading. Starting then would select text and move
    // the focus for no reason.
    if (this.el.isConnected) this.restart();
  }

  private restart(): void {
    // Options can be changed while the dictionaries are loading. The new values take effect when
    // `begin` restarts.
    if (!this.dictionaries.size) return;
    // Read again on each start, since corrections may have changed the texts in the meantime.
    const all = documentTexts(this.editor.doc);
    const texts = this.scope === 'sel' ? all.filter(({ id }) => this.selected.has(id)) : all;
    if (this.walk.start(texts)) this.advance();
    else this.showNothing('There is no text to check.');
  }

  private advance(): void {
    const { changes } = this.walk;
    this.found = this.walk.next();
    if (this.found) {
      this.showIssue(this.found);
      return;
    }
    // Collapses the selection, so that typing doesn't replace the last word.
    const session = activeTypeSession(this.app);
    session?.setSelection(session.range.end, session.range.end);
    // If every language had a dictionary, this is empty and so is `left`, and the message ends
    // after the result.
    const unchecked = this.walk.uncheckedLanguages().map(languageLabel).join(', ');
    const result = changes ? `${pluralCount(changes, 'change')} made.` : 'No more unknown words.';
    const left = unchecked && ` There is no dictionary for text in: ${unchecked}.`;
    this.showNothing(`Spelling check complete. ${result}${left}`);
  }

  private showIssue(found: FoundIssue): void {
    const { issue, text } = found;
    const { word, start, end } = issue;
    const repeated = issue.kind === 'repeated';
    this.status.textContent = repeated ? `Repeated word: “${word}”` : `Not in the dictionary: “${word}”`;
    const { before, after } = wordContext(text.node.text, start, end);
    // Marks the text as it is written. `word` can be shorter, since it has no soft hyphens and its
    // accents are composed.
    this.context.replaceChildren(before, buildElement('mark', text.node.text.slice(start, end)), after);
    this.entries = repeated
      ? [{ label: 'Delete the repeated word', value: '' }]
      : this.suggestions(issue).map(value => ({ label: value, value }));
    this.list.show(
      this.entries.map(({ label }) => label),
      this.entries.length ? 0 : -1,
      'No suggestions',
    );
    // Without suggestions the word itself is offered for editing. The `??` matters: the empty
    // value of a repeated word must stay empty and not be replaced by the word.
    this.field.value = this.entries[0]?.value ?? word;
    this.field.disabled = false;
    for (const button of Object.values(this.buttons)) button.disabled = false;
    const { ignoreAll, changeAll, add } = this.buttons;
    // A repeated word is spelled correctly, so ignoring, changing or adding it everywhere makes no
    // sense. The loop above has enabled all buttons, so this one has to follow it.
    for (const button of [ignoreAll, changeAll, add]) button.disabled = repeated;
    // Comes before `keepFocus`, which can then bring the focus back if showing the text has moved
    // it. The field is enabled by now, as a disabled one couldn't take the focus.
    this.showOnCanvas(text, issue);
    this.keepFocus();
    // Selects the suggestion, so that typing replaces it.
    if (document.activeElement === this.field) this.field.select();
  }

  private showOnCanvas({ id, inside }: DocumentText, issue: SpellingIssue): void {
    if (!inside && showInText(this.app, id, issue)) return;
    // Reached for a text inside something else, or one that couldn't be shown. Any session from
    // the previous issue is closed, so that no unrelated text stays open.
    endEditing(this.app, { select: false });
    // Has to run after `showIssue` has set the status, since setting `textContent` removes what
    // was appended.
    if (inside) this.status.append(` in ${inside}`);
  }

  private suggestions({ word, dict }: SpellingIssue): string[] {
    // An issue may name no dictionary, or one that isn't loaded. US English then gives the
    // suggestions.
    return (this.dictionaries.get(dict!) ?? this.dictionaries.get('en-US')!).suggest(word);
  }

  private showNothing(status: string): void {
    // Cleared first, because `keepFocus` below chooses between the field and the footer button by
    // it.
    this.found = null;
    this.status.textContent = status;
    this.context.replaceChildren();
    this.entries = [];
    this.list.show([], -1, '');
    this.field.value = '';
    // While dictionaries are loading, the field keeps the focus for the first word.
    this.field.disabled = this.dictionaries.size > 0;
    for (const button of Object.values(this.buttons)) button.disabled = true;
    this.keepFocus();
  }

  /** Moves the focus away from disabled buttons, which would otherwise lose keyboard input. */
  private keepFocus(): void {
    const dialog = this.el.closest('dialog');
    // Leaves the focus alone if it is on an enabled element of the dialog, so a user who works
    // with the keyboard keeps their place.
    if (!dialog || (dialog.contains(document.activeElement) && !document.activeElement?.matches(':disabled')))
      return;
    const done = dialog.querySelector<HTMLElement>('.dialog-footer button');
    (this.found ? this.field : done)?.focus();
  }

  private choose(index: number): void {
    this.list.choose(index);
    // Only fills in the field. The text changes when Change or Change All is used.
    this.field.value = this.entries[index].value;
  }

  private button(label: string, act: () => void): HTMLButtonElement {
    const onclick = () =>
      this.app.commands.attempt(() => {
        // If the action throws, `advance` is skipped and the same issue stays on display.
        act();
        this.advance();
      });
    return smallButton(label, onclick);
  }

  private options(): HTMLElement {
    const { prefs } = this.app;
    const scope = selectField(
      'Check',
      [
        { value: 'doc', label: 'Entire Document' },
        { value: 'sel', label: 'Selected Text Objects' },
      ],
      this.scope,
      value => {
        this.scope = value as 'doc' | 'sel';
        // Starts over from the first text, since the scope decides which texts the walk gets.
        this.restart();
      },
    );
    // The index relies on the order of the options above: 1 is the selected text objects, which
    // can't be chosen if nothing was selected at the start.
    scope.el.options[1].disabled = !this.selected.size;
    const checks = Object.entries(OPTION_LABELS).map(([key, label]) => {
      const input: HTMLInputElement = buildElement('input', {
        type: 'checkbox',
        checked: getSpellingOptions(prefs)[key as keyof SpellingOptions],
        onchange: () => {
          // Reads the stored options anew and not those from when the dialog was built, so that
          // changes made with the other checkboxes are kept.
          prefs.set('spellingOptions', { ...getSpellingOptions(prefs), [key]: input.checked });
          this.restart();
        },
      });
      return buildElement('label.spelling-check', input, label);
    });
    return buildElement(
      'details.spelling-options',
      buildElement('summary', 'Options'),
      buildElement('label.spelling-field', 'Check', scope.el),
      checks,
    );
  }
}
