export type FileFormatCode =
  'invalid' | 'empty' | 'too-large' | 'damaged' | 'svg' | 'format' | 'version' | 'newer' | 'unsupported';

/** Why bytes are no document that can be opened; the message is a full sentence, shown as it stands. */
export class FileFormatError extends Error {
  override name = 'FileFormatError';
  readonly expected = true;
  readonly code: FileFormatCode;

  constructor(message: string, code: FileFormatCode = 'invalid') {
    super(message);
    this.code = code;
  }
}
