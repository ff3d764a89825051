/** How long the region stays empty, so that the same message is read out again. */
const PAUSE = 30;

/** For so long a message may still be unheard, in milliseconds. */
const RECENT = 1000;

let last = { message: '', at: Number.NEGATIVE_INFINITY };
let pending: ReturnType<typeof setTimeout> | undefined;

/** Speaks a message to assistive technology through the page's live region. */
export function announce(message: string): void {
  const region = document.getElementById('live-region');
  if (!region) return;
  last = { message, at: performance.now() };
  region.textContent = '';
  clearTimeout(pending);
  pending = setTimeout(() => {
    region.textContent = message;
  }, PAUSE);
}

/** Speaks once more what was said a moment ago, where the region went away with a dialog before that was heard. */
export function announceAgain(): void {
  if (performance.now() - last.at < RECENT) announce(last.message);
}
