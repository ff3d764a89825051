import { isFiniteNumber } from '../../base/numbers';
import { isRecord, isText, type Raw, soundList } from '../../files/format/check-values';

/** Removes invalid zones of an interlaced group. */
export function withSoundZones(node: Raw): Raw {
  const live = node.live as Raw | undefined;
  if (live?.kind !== 'interlace') return node;
  const isAnchor = (value: unknown) =>
    isRecord(value) && ['x', 'y', 'ix', 'iy', 'ox', 'oy'].every(key => isFiniteNumber(value[key]));
  const isSubpath = (value: unknown) =>
    isRecord(value) &&
    Array.isArray(value.anchors) &&
    !!value.anchors.length &&
    value.anchors.every(isAnchor);
  const isZone = (value: unknown): value is Raw =>
    isRecord(value) &&
    Array.isArray(value.subpaths) &&
    value.subpaths.every(isSubpath) &&
    Array.isArray(value.order) &&
    value.order.every(isText);
  const zones = soundList(live.zones, isZone) ?? [];
  return zones === live.zones ? node : { ...node, live: { ...live, zones } };
}
