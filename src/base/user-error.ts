/** An error that the user can cause or fix. Its message is a full sentence and is shown unchanged. */
export class UserError extends Error {
  override name = 'UserError';
  readonly expected = true;
}

/**
 * Whether an error is meant for the user and no fault of the program. Such errors are shown, never logged.
 */
export function isExpectedError(error: unknown): boolean {
  return (error as { expected?: unknown } | null | undefined)?.expected === true;
}
