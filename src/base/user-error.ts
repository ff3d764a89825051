/** A failure that a person can cause or mend; its message is a full sentence, shown as it stands. */
export class UserError extends Error {
  override name = 'UserError';
  readonly expected = true;
}

/** Whether a failure is meant for the person and no fault of the program: such ones are shown, never logged. */
export function isExpectedError(error: unknown): boolean {
  return (error as { expected?: unknown } | null | undefined)?.expected === true;
}
