/**
 * Waits until all promises have settled, but no longer than the given time. Returns whether all have settled.
 */
export async function settleWithin(
  results: readonly Promise<unknown>[],
  milliseconds: number,
): Promise<boolean> {
  if (!results.length) return true;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tooLate = new Promise<false>(resolve => {
    timer = setTimeout(resolve, milliseconds, false);
  });
  const inTime = await Promise.race([Promise.allSettled(results).then(() => true), tooLate]);
  clearTimeout(timer);
  return inTime;
}
