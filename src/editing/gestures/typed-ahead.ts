const MODIFIERS = /^(Shift|Control|Alt|Meta|CapsLock)/;

/** Whether a key writes something by itself or with the next one, and is no shortcut. */
export const isWriting = (event: KeyboardEvent) =>
  event.getModifierState('AltGraph') ||
  (!event.ctrlKey && !event.metaKey && (event.key.length === 1 || event.key === 'Dead'));

/**
 * Takes what is written for a text whose tool is still on its way. Only a field gets what dead keys, accent menus, dictation
 * and input methods write.
 */
export class TypedAhead {
  private readonly field = document.createElement('textarea');
  private readonly listening = new AbortController();
  private isComposing = false;
  private readonly keep: (press: KeyboardEvent | string) => void;

  /** `keep` gets the written stretches, and between them the keys that do something else, in their order. */
  constructor(host: HTMLElement, keep: (press: KeyboardEvent | string) => void) {
    const { field } = this;
    const { signal } = this.listening;
    this.keep = keep;
    field.className = 'sr-only';
    field.ariaLabel = 'Text';
    field.addEventListener('compositionstart', () => (this.isComposing = true), { signal });
    field.addEventListener('compositionend', () => (this.isComposing = false), { signal });
    field.addEventListener('keydown', event => this.press(event), { signal });
    host.addEventListener('focus', () => this.focus(), { signal });
    host.append(field);
    this.focus();
  }

  /** Hands over the rest and ends, or once the input method has finished its word. Answers whether that is now. */
  finish(later: () => void): boolean {
    if (this.isComposing)
      this.field.addEventListener('compositionend', () => setTimeout(later), { once: true });
    else this.end();
    return !this.isComposing;
  }

  end(): void {
    this.listening.abort();
    this.keepWritten();
    const hadFocus = document.activeElement === this.field;
    const host = this.field.parentElement;
    this.field.remove();
    if (hadFocus) host?.focus({ preventScroll: true });
  }

  private focus(): void {
    this.field.focus({ preventScroll: true });
  }

  /** Hands over what has been written, before something else is done. */
  keepWritten(): void {
    const { value } = this.field;
    this.field.value = '';
    if (value) this.keep(value);
  }

  private press(event: KeyboardEvent): void {
    if (event.defaultPrevented || MODIFIERS.test(event.key) || isWriting(event)) return;
    event.preventDefault();
    this.keepWritten();
    // A copy belongs to no place, and least to a field that will be gone.
    this.keep(new KeyboardEvent(event.type, event));
  }
}

/** Writes a text where the focus is now, as if it had just been typed. */
export function writeAgain(text: string): void {
  for (const data of text) {
    const typed = { inputType: 'insertText', data, bubbles: true, cancelable: true };
    document.activeElement?.dispatchEvent(new InputEvent('beforeinput', typed));
  }
}
