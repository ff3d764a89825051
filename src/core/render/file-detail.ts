let isDrawingFile = false;

/**
 * Has patterns drawn with all pixels that a file or a printed page can show, whatever memory that takes. On screen, what
 * repeats a large area is drawn from a smaller picture of it, since it has to be there at once.
 */
export function inFileDetail(draw: () => void): void {
  const before = isDrawingFile;
  isDrawingFile = true;
  try {
    draw();
  } finally {
    isDrawingFile = before;
  }
}

/** Whether what is drawn right now goes into a file. */
export const isInFileDetail = (): boolean => isDrawingFile;
