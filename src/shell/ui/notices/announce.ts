/** How long the region stays empty, so that the same message is read out again. */
const PAUSE = 30;

/** Speaks a message to assistive technology through the page's live region. */
export function announce(message: string): void {
  const region = document.getElementById('live-region');
  if (!region) return;
  region.textContent = '';
  setTimeout(() => {
    region.textContent = message;
  }, PAUSE);
}
