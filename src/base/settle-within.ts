/** Waits until all results have come or failed, but no longer than this, and answers whether that was enough. */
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
