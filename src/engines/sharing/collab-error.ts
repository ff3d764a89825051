import { UserError } from '../../base/user-error';

/** An error of a request about a shared document, with a message for the user. */
export class CollabError extends UserError {
  /** The HTTP status; 0 if there was no answer. */
  readonly status: number;
  /** The host is unreachable or has a temporary problem, so the request can be retried. */
  readonly offline: boolean;

  constructor(message: string, status = 0) {
    super(message);
    this.name = 'CollabError';
    this.status = status;
    this.offline = !status || (status >= 500 && status !== 501);
  }
}
