/** A failure that a person can cause or mend; its message is a full sentence, shown as it stands. */
export class UserError extends Error {
  override name = 'UserError';
}
