import { lineCursor } from '../tools/type-cursors';

const ARROW = 'M4 3v14l3.8-3.9h5.4Z';

/** Shown while text waits for a frame to continue in. */
export const THREAD_LOADED_CURSOR = lineCursor(`${ARROW}M15 15h9M15 19h9M15 23h6`, [4, 3], 'copy');
/** Shown where a click links text. */
export const THREAD_LINK_CURSOR = lineCursor(
  `${ARROW}M15 20a3 3 0 1 0 6 0a3 3 0 1 0-6 0M18 20a3 3 0 1 0 6 0a3 3 0 1 0-6 0`,
  [4, 3],
  'pointer',
);
