import type { PickerResult } from '../shell/app/cloud-sdk';

/** Returns the picked items, or undefined if the picker is canceled. Some pickers reject then. */
export async function picked<T>(result: PickerResult<T>): Promise<T | undefined> {
  if (!result.orCanceled) return result;
  result.catch(() => {});
  return result.orCanceled;
}
