/**
 * Copies text to the system clipboard. Rejects if the browser refuses. Pages without https have no
 * `navigator.clipboard` and use the old `copy` command instead.
 */
export async function copyText(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
  } catch (refusal) {
    if (!copyAsByKeys(text)) throw refusal;
  }
}

function copyAsByKeys(text: string): boolean {
  const hand = (event: ClipboardEvent): void => {
    event.clipboardData?.setData('text/plain', text);
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('copy', hand, { capture: true });
  try {
    return document.execCommand('copy');
  } finally {
    window.removeEventListener('copy', hand, { capture: true });
  }
}
