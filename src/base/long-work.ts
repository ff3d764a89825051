/** Receives the progress, from 0 to 1. */
export type OnProgress = (share: number) => void;

/**
 * Progress and cancellation of long work. Canceled work rejects with an error for which `isCanceled` returns
 * true.
 */
export interface WorkControls {
  onProgress?: OnProgress;
  signal?: AbortSignal;
}

/** Whether an error only means that the work was canceled. */
export function isCanceled(error: unknown): boolean {
  return (error as Error | null)?.name === 'AbortError';
}
