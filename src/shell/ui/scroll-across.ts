import './scroll-across.css';

/**
 * Lets a row that can be longer than its place be scrolled with the wheel, and has it fade out where it goes on. The
 * answer is to be called when the row's content has changed.
 */
export function scrollAcross(row: HTMLElement): () => void {
  const mark = (): void => {
    const { scrollLeft, clientWidth, scrollWidth } = row;
    // Differences this small come from rounding.
    row.classList.toggle('more-before', scrollLeft > 1);
    row.classList.toggle('more-after', scrollLeft + clientWidth < scrollWidth - 1);
  };
  row.classList.add('scrolls-across');
  row.addEventListener('scroll', mark);
  scrollByWheel(row);
  new ResizeObserver(mark).observe(row);
  return mark;
}

/** Lets a mouse whose wheel only goes up and down scroll a row to its sides. */
export function scrollByWheel(row: HTMLElement): void {
  row.addEventListener(
    'wheel',
    ({ deltaX, deltaY, ctrlKey }) => {
      if (!deltaX && !ctrlKey) row.scrollLeft += deltaY;
    },
    { passive: true },
  );
}
