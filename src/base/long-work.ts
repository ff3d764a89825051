/** Takes how much of the work is done, from 0 to 1. */
export type OnProgress = (share: number) => void;

/** What whoever waits for long work hands along. Cancelled work fails with an error for which `isCancelled` holds. */
export interface WorkControls {
  onProgress?: OnProgress;
  signal?: AbortSignal;
}

/** Whether work ended because somebody cancelled it, which is no failure. */
export function isCancelled(error: unknown): boolean {
  return (error as Error | null)?.name === 'AbortError';
}
