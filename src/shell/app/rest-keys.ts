import type { App } from './app';

/**
 * Ignores all keys until the next click or Escape. Call it when the field that the user is typing into
 * disappears: the remaining keys would otherwise run commands.
 */
export function restKeys({ ended }: App): void {
  const over = new AbortController();
  const options = { capture: true, signal: AbortSignal.any([over.signal, ended]) };
  const swallow = (event: KeyboardEvent): void => {
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.key === 'Escape') over.abort();
  };
  window.addEventListener('keydown', swallow, options);
  window.addEventListener('pointerdown', () => over.abort(), options);
}
