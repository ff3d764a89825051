import type { NodePatch } from '../../core/document/node';
import type { KeptPaints } from '../../engines/paint/node-paints';
import { flarePaint, inColor, isFlare } from './flare-record';

/** Lets swatches and Recolor change flares like fills. */
export const FLARE_PAINTS: KeptPaints = {
  paints: node => (isFlare(node) ? [flarePaint(node)] : []),
  change(node, change) {
    if (!isFlare(node)) return null;
    const paint = flarePaint(node);
    const changed = change(paint, 'fill');
    return changed === paint || changed.type !== 'solid' ? null : (inColor(changed) as NodePatch);
  },
};
