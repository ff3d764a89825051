import { newId } from '../../core/document/ids';
import { type FlareNode, type FlareSettings, flareEndPoint, flareSettings } from './flare-record';

/** Creates a flare without adding it to a document. Also sets the seed for its random values. */
export function createFlare(
  cx: number,
  cy: number,
  settings: Partial<FlareSettings> & { color?: string },
  extra: Partial<FlareNode> = {},
): FlareNode {
  const full = flareSettings(settings);
  return {
    id: newId('f'),
    type: 'flare',
    name: '',
    cx,
    cy,
    ...flareEndPoint(cx, cy, full.rings),
    seed: crypto.getRandomValues(new Uint32Array(1))[0] >>> 1,
    ...full,
    opacity: 1,
    blendMode: 'normal',
    effects: [],
    hidden: false,
    locked: false,
    ...extra,
  } as FlareNode;
}
