import { UserError } from '../../base/user-error';

/** A request about a shared document that failed, with a message for people. */
export class CollabError extends UserError {
  /** 0 when there was no answer. */
  readonly status: number;
  /** The host couldn't be reached, or has a trouble that may pass: it is worth trying again. */
  readonly offline: boolean;

  constructor(message: string, status = 0, offline = !status || (status >= 500 && status !== 501)) {
    super(message);
    this.name = 'CollabError';
    this.status = status;
    this.offline = offline;
  }
}
