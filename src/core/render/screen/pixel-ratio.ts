/**
 * Calls back when the window comes to a display with other pixels, which changes the size of nothing on the page.
 * Answers the function that ends it.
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
