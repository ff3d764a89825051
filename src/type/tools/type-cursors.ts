import './type-cursors.css';

/**
 * Creates a cursor of 28 by 28 pixels. Its lines are black with a white outline, so that it is visible on any
 * artwork.
 */
export function lineCursor(path: string, [x, y]: readonly [number, number], fallback: string): string {
  const line = (color: string, width: number) =>
    `<path d='${path}' stroke='${color}' stroke-width='${width}'/>`;
  const style = `fill='none' stroke-linecap='round' stroke-linejoin='round'`;
  const image =
    `<svg xmlns='http://www.w3.org/2000/svg' width='28' height='28' ${style}>` +
    `${line('#fff', 3)}${line('#000', 1.2)}</svg>`;
  return `url("data:image/svg+xml,${encodeURIComponent(image)}") ${x} ${y}, ${fallback}`;
}

export const TYPE_CURSOR = 'var(--cursor-type)';
export const AREA_TYPE_CURSOR = lineCursor('M3 2h22v22H3ZM12 6v12M9 6h6M9 18h6', [12, 15], 'text');
export const PATH_TYPE_CURSOR = lineCursor('M12 4v12M9 4h6M9 16h6M3 24C9 14 17 24 25 14', [12, 13], 'text');
export const VERTICAL_TYPE_CURSOR = lineCursor('M7 12h14M7 9v6M21 9v6M10 6v4', [14, 12], 'vertical-text');
