import { Emitter } from '../../base/emitter';
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { prepareLevels } from './color-levels';
import { separationsGlAvailable } from './proof-gpu';

/** Emits `ready` when a conversion requested through `isPrepared` can be used. */
export const proofEvents = new Emitter<{ ready: undefined }>();

const ready = new WeakSet<ColorTransform>();
const coming = new WeakSet<ColorTransform>();

/**
 * Whether a conversion is ready for many colors. If not, starts to build its lookup table, which takes some
 * tenths of a second, and emits `ready` afterwards.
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
  // Conversions from CMYK are interpolated and need no levels.
  if (!separationsGlAvailable() && transform.nIn === 3) await prepareLevels(transform);
}
