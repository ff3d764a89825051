import './scroll-across.css';

/**
 * Makes a row scroll horizontally with the wheel and fades out its ends where it continues. Call the returned
 * function when the contents have changed.
 */
export function scrollAcross(row: HTMLElement): () => void {
  const mark = (): void => {
    const { scrollLeft, clientWidth, scrollWidth } = row;
    // Ignore rounding errors.
    row.classList.toggle('more-before', scrollLeft > 1);
    row.classList.toggle('more-after', scrollLeft + clientWidth < scrollWidth - 1);
  };
  row.classList.add('scrolls-across');
  row.addEventListener('scroll', mark);
  scrollByWheel(row);
  new ResizeObserver(mark).observe(row);
  return mark;
}

/** Scrolls a row horizontally with a vertical mouse wheel. */
export function scrollByWheel(row: HTMLElement): void {
  row.addEventListener(
    'wheel',
    ({ deltaX, deltaY, ctrlKey }) => {
      if (!deltaX && !ctrlKey) row.scrollLeft += deltaY;
    },
    { passive: true },
  );
}
