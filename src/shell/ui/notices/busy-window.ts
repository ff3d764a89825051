import './busy-window.css';

/** Number of running tasks by the class that they set on the body. */
const running = { 'geom-busy': 0, 'io-busy': 0 };

/**
 * Marks the window as busy until all tasks have ended. Returns a function that ends this task. Visible
 * notices about a task need the class `busy-notice`.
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
