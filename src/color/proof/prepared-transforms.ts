import { Emitter } from '../../base/emitter';
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { prepareLevels } from './color-levels';
import { separationsGlAvailable } from './proof-gpu';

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
    void prepare(transform).then(() => {
      ready.add(transform);
      proofEvents.emit('ready');
    });
  }
  return false;
}

async function prepare(transform: ColorTransform): Promise<void> {
  await transform.prepare();
  // Inks are looked up between the points.
  if (!separationsGlAvailable() && transform.nIn === 3) await prepareLevels(transform);
}
