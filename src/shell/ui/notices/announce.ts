/** Time for which the live region stays empty, in milliseconds, so that a repeated message is read again. */
const PAUSE = 30;

/** Announces a message to screen readers through the page's live region. */
export function announce(message: string): void {
  const region = document.getElementById('live-region');
  if (!region) return;
  region.textContent = '';
  setTimeout(() => {
    region.textContent = message;
  }, PAUSE);
}
