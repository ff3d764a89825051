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
  row.addEventListener(
    'wheel',
    ({ deltaX, deltaY }) => {
      if (!deltaX) row.scrollLeft += deltaY;
    },
    { passive: true },
  );
  new ResizeObserver(mark).observe(row);
  return mark;
}
