import type { App } from './app';

/**
 * Has keys mean nothing until the next click, or until Escape. To be called when what somebody is typing into vanishes: the
 * rest of the sentence would run commands.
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
