import { Emitter } from '../../base/emitter';
import type { ColorTransform } from '../icc/color-transform';

/** Tells that a conversion can be used which somebody had asked for too early. */
export const proofEvents = new Emitter<{ ready: undefined }>();

const ready = new WeakSet<ColorTransform>();
const coming = new WeakSet<ColorTransform>();

/**
 * Whether a conversion can be asked for many colours at once. Its table takes some tenths of a second: it is made beside
 * the work of the user, and `ready` follows.
 */
export function isPrepared(transform: ColorTransform): boolean {
  if (ready.has(transform)) return true;
  if (!coming.has(transform)) {
    coming.add(transform);
    void transform.prepare().then(() => {
      ready.add(transform);
      proofEvents.emit('ready');
    });
  }
  return false;
}
