import './busy-window.css';

/** What is under way, by the classes that the page's body wears meanwhile. */
const running = { 'geom-busy': 0, 'io-busy': 0 };

/**
 * Shows the window as busy, until the last work of any kind has ended. Answers how to end this one. A notice in words
 * or with a bar has the class `busy-notice`.
 */
export function markBusy({ root }: { root: HTMLElement }, work: keyof typeof running): () => void {
  const count = (change: number): void => {
    running[work] += change;
    document.body.classList.toggle(work, running[work] > 0);
    root.setAttribute('aria-busy', String(Object.values(running).some(Boolean)));
  };
  count(1);
  return () => count(-1);
}
