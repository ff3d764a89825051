import { UserError } from '../../base/user-error';

/**
 * How many times as large as its file a picture may be. Uncompressed files may be truncated and are shown
 * anyway.
 */
export const LARGEST_GROWTH = { plain: 100, packed: 1400 };

/** Pictures with fewer bytes are always read, since they cost little. */
const SMALL = 2 ** 22;

/**
 * Throws if a picture is far larger than its file can contain, before any memory and time are spent on it.
 * `unpacked` and `stored` are in bytes.
 */
export function refuseHollowFile(unpacked: number, stored: number, growth: number): void {
  if (unpacked > SMALL && unpacked > growth * stored)
    throw new UserError('This image is damaged: its file holds far less than the size that it names.');
}
