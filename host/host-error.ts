/** An error with the code and HTTP status that the page gets. */
export class HostError extends Error {
  readonly status: number;
  readonly code: string;

  constructor(status: number, code: string, message: string) {
    super(message);
    this.status = status;
    this.code = code;
  }
}

export const NO_SPACE = new HostError(507, 'storage_limit', 'There is no space left on the disk.');
const FORBIDDEN = new HostError(403, 'forbidden', 'The system does not allow this.');

/** Disk errors that the page tells apart. */
const DISK_ERRORS: Record<string, HostError> = {
  ENOSPC: NO_SPACE,
  EDQUOT: NO_SPACE,
  EACCES: FORBIDDEN,
  EPERM: FORBIDDEN,
  EROFS: FORBIDDEN,
  ENAMETOOLONG: new HostError(400, 'invalid_name', 'The name is too long.'),
};

/** Converts any error to the form that the page gets. Messages never contain paths of this disk. */
export function asHostError(error: unknown): HostError {
  if (error instanceof HostError) return error;
  const { code = 'failed' } = error as NodeJS.ErrnoException;
  return DISK_ERRORS[code] ?? new HostError(500, code, `Tessary could not do this (${code}). Please retry.`);
}

export function whenMissing(error: NodeJS.ErrnoException): never {
  if (error.code === 'ENOENT' || error.code === 'ENOTDIR')
    throw new HostError(404, 'not_found', 'File not found');
  throw error;
}
