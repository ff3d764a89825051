/**
 * Puts a text on the system's clipboard; fails where the browser doesn't let it. Pages that came without https have no
 * `navigator.clipboard`, and copy as if somebody had pressed the keys.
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
