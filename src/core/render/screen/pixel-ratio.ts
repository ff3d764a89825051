/**
 * Calls `listener` when the window moves to a display with another pixel ratio, which doesn't resize anything
 * on the page. Returns a function that stops it.
 */
export function onPixelRatioChange(listener: () => void): () => void {
  const watch = () => {
    const query = window.matchMedia(`(resolution: ${window.devicePixelRatio || 1}dppx)`);
    query.addEventListener('change', changed, { once: true });
    return query;
  };
  const changed = () => {
    watched = watch();
    listener();
  };
  let watched = watch();
  return () => watched.removeEventListener('change', changed);
}
