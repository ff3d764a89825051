/*
 * Cleans the stored data of Paint Regions groups entry by entry, so that one bad face or edge
 * doesn't cost the rest of the group. The predicates decide which entries stay, while gap options
 * are repaired against the defaults instead of dropped. Nodes of other kinds pass through
 * untouched.
 */
import { REGION_GAP_DEFAULTS } from '../../engines/geometry/planar-map/region-gaps';
import { isHexColor } from '../../engines/paint/color';
import { isPaint } from '../../files/format/check-paints';
import {
  hasNumbers,
  isNumberList,
  isRecord,
  isText,
  type Raw,
  soundLike,
  soundList,
} from '../../files/format/check-values';

/** Removes invalid fills, strokes and gap options of a Paint Regions group. */
export function withSoundPaint(node: Raw): Raw {
  const live = node.live as Raw | undefined;
  if (live?.kind !== 'paintRegions') return node;
  const isPoint = (value: unknown) => isNumberList(value) && value.length === 2;
  const hasPoints = (entry: unknown): entry is Raw =>
    isRecord(entry) && Array.isArray(entry.pts) && entry.pts.every(isPoint);
  // A missing `fill` is tested as null, the same as a region without paint.
  const isFace = (entry: unknown): entry is Raw => hasPoints(entry) && isPaint(entry.fill ?? null);
  const isEdge = (entry: unknown): entry is Raw =>
    hasPoints(entry) &&
    isPaint(entry.stroke ?? null) &&
    Number.isFinite(entry.strokeWidth) &&
    hasNumbers(entry, ['dashOffset', 'miterLimit']) &&
    isNumberList(entry.dash ?? []) &&
    [entry.strokeCap, entry.strokeJoin].every(value => isText(value ?? ''));
  const faces = soundList(live.faces, isFace) ?? [];
  const edges = soundList(live.edges, isEdge) ?? [];
  const gaps = live.gaps === undefined ? undefined : soundGaps(live.gaps);
  // Compares identities to avoid copying a sound node. If `faces` or `edges` is missing, its new
  // empty list differs, so the node is rebuilt.
  if (faces === live.faces && edges === live.edges && gaps === live.gaps) return node;
  return { ...node, live: { ...live, faces, edges, gaps } };
}

function soundGaps(value: unknown): object {
  const gaps = soundLike(value, REGION_GAP_DEFAULTS);
  // A missing color is tested as '#000' and so stays missing; a malformed one takes the default.
  return isHexColor(gaps.color ?? '#000') ? gaps : { ...gaps, color: REGION_GAP_DEFAULTS.color };
}
