/*
 * Builds a text field that suggests people after an `@` and hands its trimmed text to the caller.
 * Typing saves the text in the caller's `store` and looks for a begun mention before the caret,
 * which fills or empties the list of suggestions. Whether that list holds names decides what the
 * arrow keys, Enter, Tab and Escape do. Submitting and cancelling remove the stored text before
 * they call back, so a field built later under the same key starts from `initial` again.
 */
import { COMMENT_MAX_CHARS } from '../../engines/sharing/records';
import type { App } from '../../shell/app/app';
import { shortcutDisplay } from '../../shell/commands/shortcuts';
import { buildElement } from '../../shell/ui/build-element';
import { smallButton } from '../../shell/ui/small-controls';
import { personAvatar } from '../sharing/person-avatar';
import { mentionCandidates } from './mentions';

export interface ComposerOptions {
  /** The key of the unsent text in `store`. */
  key: string;
  label: string;
  placeholder?: string;
  initial?: string;
  submitLabel?: string;
  onSubmit(text: string): unknown;
  /**
   * Without it there is no Cancel button, and Escape does nothing here beyond closing the
   * suggestions.
   */
  onCancel?(): unknown;
  /**
   * Belongs to the caller, so unsent text outlives the element and returns when a field with the
   * same `key` is built. A stored empty string also wins over `initial`.
   */
  store: Map<string, string>;
}

/** An unfinished mention before the caret. Names may contain spaces. */
const BEGUN_MENTION = /(?<![\w@])@([^@\n]{0,64})$/u;
const MAX_SUGGESTIONS = 8;
/** Milliseconds before suggestions close on blur, since a click on one comes after the blur. */
const CLOSE_DELAY = 150;
const TOO_LONG = `A comment has up to ${COMMENT_MAX_CHARS.toLocaleString('en')} characters. The rest was left out.`;

/**
 * Gives the fields on a page distinct ids, which the ARIA attributes need to point at the right
 * list and option.
 */
let count = 0;

/** Returns a comment field that suggests names to mention. */
export function commentComposer(app: App, options: ComposerOptions): HTMLElement {
  return new Composer(app, options).el;
}

class Composer {
  readonly el: HTMLElement;
  private readonly app: App;
  private readonly options: ComposerOptions;
  private readonly id = `cmp-${++count}`;
  private readonly field: HTMLTextAreaElement;
  private readonly list: HTMLElement;
  private readonly note = buildElement('p.comment-note', { role: 'status' });
  /**
   * The suggestions on show. Empty means that the list is closed, which is how `press` chooses
   * between its two sets of keys.
   */
  private names: string[] = [];
  private highlighted = 0;

  constructor(app: App, options: ComposerOptions) {
    this.app = app;
    this.options = options;
    const { key, label, placeholder = '', initial = '', submitLabel = 'Send', onCancel, store } = options;
    this.field = buildElement('textarea.comment-input', {
      id: this.id,
      rows: 2,
      placeholder,
      maxLength: COMMENT_MAX_CHARS,
      'aria-label': label,
      'aria-autocomplete': 'list',
      'aria-controls': `${this.id}-list`,
      'aria-expanded': 'false',
      value: store.get(key) ?? initial,
      onbeforeinput: event => this.tellLength(event),
      oninput: () => this.typed(),
      onkeydown: event => this.press(event),
      onblur: () => setTimeout(() => this.suggest([]), CLOSE_DELAY),
    });
    this.list = buildElement('ul.comment-names', {
      id: `${this.id}-list`,
      role: 'listbox',
      'aria-label': 'People to mention',
      hidden: true,
    });
    const send = smallButton(submitLabel, () => this.submit());
    send.classList.add('primary');
    send.dataset.tip = `${submitLabel} (${shortcutDisplay('Mod+Enter')})`;
    this.el = buildElement(
      'div.comment-composer',
      { 'data-key': key },
      this.field,
      this.list,
      this.note,
      buildElement('div.comment-buttons', onCancel && smallButton('Cancel', () => this.cancel()), send),
    );
  }

  private typed(): void {
    this.options.store.set(this.options.key, this.field.value);
    const { value, selectionStart } = this.field;
    const begun = BEGUN_MENTION.exec(value.slice(0, selectionStart))?.[1].toLowerCase();
    const names = begun === undefined ? [] : mentionCandidates(this.app);
    const fitting = names.filter(name => name.toLowerCase().startsWith(begun!));
    // A completely typed name needs no suggestions.
    this.suggest(fitting.length === 1 && fitting[0].toLowerCase() === begun ? [] : fitting);
  }

  /** Shows a note if the input exceeds the length limit, since the field truncates it silently. */
  private tellLength({ data, inputType }: InputEvent): void {
    const { value, selectionStart, selectionEnd } = this.field;
    // The field still holds its old value here, so selected text counts as room because the input
    // will replace it. With 5 characters left and 3 selected, 8 fit and pasting 9 shows the note.
    const room = COMMENT_MAX_CHARS - value.length + selectionEnd - selectionStart;
    const added = data?.length ?? (inputType === 'insertLineBreak' ? 1 : 0);
    this.note.textContent = added > room ? TOO_LONG : '';
  }

  private press(event: KeyboardEvent): void {
    // Keeps typing from reaching key handlers further up the page, even for keys that the field
    // itself doesn't handle.
    event.stopPropagation();
    // While an input method is composing, Enter confirms its characters and must neither pick a
    // name nor send.
    if (event.isComposing) return;
    const { key } = event;
    if (this.names.length) {
      const step = { ArrowDown: 1, ArrowUp: -1 }[key];
      // Adding the length avoids a negative remainder. Going up from 0 among 3 names gives (0 - 1
      // + 3) % 3 = 2, the last one.
      if (step) this.highlight((this.highlighted + step + this.names.length) % this.names.length);
      else if (key === 'Enter' || key === 'Tab') this.insert(this.names[this.highlighted]);
      else if (key === 'Escape') this.suggest([]);
      else return;
    } else if (key === 'Enter' && (event.metaKey || event.ctrlKey)) this.submit();
    else if (key === 'Escape' && this.options.onCancel) this.cancel();
    else return;
    event.preventDefault();
  }

  private suggest(names: readonly string[]): void {
    this.names = names.slice(0, MAX_SUGGESTIONS);
    this.list.hidden = !this.names.length;
    this.field.setAttribute('aria-expanded', String(!this.list.hidden));
    this.list.replaceChildren(
      ...this.names.map((name, index) =>
        buildElement(
          'li',
          {
            id: `${this.id}-opt-${index}`,
            role: 'option',
            // Acts on the press, which comes before the blur, so the delayed closing can't remove
            // the option first.
            onpointerdown: event => {
              event.preventDefault();
              this.insert(name);
            },
          },
          personAvatar(name),
          name,
        ),
      ),
    );
    this.highlight(0);
  }

  private highlight(index: number): void {
    this.highlighted = index;
    const options = [...this.list.children];
    const active = options[index];
    for (const option of options) option.setAttribute('aria-selected', String(option === active));
    // Focus stays in the text field, so this attribute is what tells a screen reader which option
    // is current.
    if (active) this.field.setAttribute('aria-activedescendant', active.id);
    else this.field.removeAttribute('aria-activedescendant');
  }

  private insert(name: string): void {
    const { field } = this;
    const end = field.selectionStart;
    const start = field.value.slice(0, end).lastIndexOf('@');
    field.setRangeText(`@${name} `, start, end, 'end');
    // Changing the text from code fires no input event, so `typed` doesn't save it.
    this.options.store.set(this.options.key, field.value);
    this.suggest([]);
    field.focus();
  }

  private submit(): void {
    const text = this.field.value.trim();
    if (!text) {
      this.field.focus();
      return;
    }
    // Field and store are emptied before `onSubmit` runs, so a redraw that it causes doesn't bring
    // the sent text back.
    this.field.value = '';
    this.options.store.delete(this.options.key);
    void this.app.commands.attempt(() => this.options.onSubmit(text));
  }

  private cancel(): void {
    this.options.store.delete(this.options.key);
    this.options.onCancel?.();
  }
}
