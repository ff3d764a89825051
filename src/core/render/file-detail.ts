let isDrawingFile = false;

/**
 * Makes patterns draw with the full resolution of a file or printed page, whatever memory that takes. On
 * screen, large patterns are drawn from a smaller picture to be fast.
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

/** Whether the current drawing goes into a file. */
export const isInFileDetail = (): boolean => isDrawingFile;
