import { UserError } from '../../base/user-error';
import { putBytes, TOO_LARGE, withCodecEngine } from './codec-engine';
import { MOST_BYTES, MOST_SIDE } from './limits';

export interface FaxOptions {
  /**
   * Below 0 for group 4, 0 for group 3, and above 0 for group 3 with rows that may refer to the one above.
   */
  K?: number;
  columns?: number;
  /** The exact number of rows. By default, all rows in the data. */
  rows?: number;
  blackIs1?: boolean;
  /** Whether each row starts with a new byte. */
  byteAlign?: boolean;
  /** Whether a code may mark the end of the picture. */
  endOfBlock?: boolean;
}

export interface FaxPicture {
  /** One bit per pixel, most significant bit first. Each row starts with a new byte. */
  data: Uint8Array<ArrayBuffer>;
  rows: number;
  columns: number;
  /** The number of bytes that were read. */
  consumed: number;
}

const ALIGNED = 1;
const ENDS_WITH_CODE = 2;

/**
 * Decodes a picture in fax codes of group 3 or 4. `loadCodecEngine` has to be called first. Rows that can't
 * be read are white.
 */
export function decodeCCITT(bytes: Uint8Array, options: FaxOptions = {}): FaxPicture {
  const { K = 0, columns = 1728, blackIs1 = false, byteAlign = false, endOfBlock = true } = options;
  const rowBytes = Math.ceil(columns / 8);
  const wanted = Math.max(0, options.rows ?? 0);
  if (!(columns >= 1 && Math.max(columns, wanted) <= MOST_SIDE && wanted * rowBytes <= MOST_BYTES))
    throw new UserError(TOO_LARGE);
  return withCodecEngine(engine => {
    const from = putBytes(engine, bytes);
    const most = wanted || Math.min(Math.floor(MOST_BYTES / rowBytes), MOST_SIDE);
    const flags = (byteAlign ? ALIGNED : 0) | (endOfBlock ? ENDS_WITH_CODE : 0);
    const read = engine.decodeFax(from, bytes.length, K, columns, most, flags, 0, rowBytes);
    const rows = wanted || read;
    const data = new Uint8Array(rows * rowBytes);
    data.set(new Uint8Array(engine.memory.buffer, engine.faxRows(), read * rowBytes));
    if (!blackIs1) for (let i = 0; i < data.length; i++) data[i] ^= 0xff;
    return { data, rows, columns, consumed: engine.faxConsumed() };
  });
}
