import { UserError } from '../../base/user-error';

/** How much a byte of a file can stand for: as it is, though files that were cut off are shown, or packed. */
export const LARGEST_GROWTH = { plain: 100, packed: 1400 };

/** Less is tried in any case, since it costs nothing. */
const SMALL = 2 ** 22;

/**
 * Refuses a picture whose header promises far more than its file can hold, before memory and time are spent on it.
 * `unpacked` and `stored` are bytes.
 */
export function refuseHollowFile(unpacked: number, stored: number, growth: number): void {
  if (unpacked > SMALL && unpacked > growth * stored)
    throw new UserError('This image is damaged: its file holds far less than the size that it names.');
}
