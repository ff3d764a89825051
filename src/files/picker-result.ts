import type { PickerResult } from '../shell/app/cloud-sdk';

/** What the user picked, or nothing after a cancel, which some pickers report as a failure of their result. */
export async function picked<T>(result: PickerResult<T>): Promise<T | undefined> {
  if (!result.orCancelled) return result;
  result.catch(() => {});
  return result.orCancelled;
}
