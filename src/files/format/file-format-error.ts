export type FileFormatCode =
  'invalid' | 'empty' | 'too-large' | 'damaged' | 'svg' | 'format' | 'version' | 'newer' | 'unsupported';

/** Why a file can't be opened. The message is a full sentence for the user. */
export class FileFormatError extends Error {
  override name = 'FileFormatError';
  readonly expected = true;
  readonly code: FileFormatCode;

  constructor(message: string, code: FileFormatCode = 'invalid') {
    super(message);
    this.code = code;
  }
}
