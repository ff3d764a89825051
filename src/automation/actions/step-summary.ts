/*
 * Builds the short text that describes a step from its recorded values alone, without looking at a
 * document. The result is empty when there is nothing to tell, as for a command without dialogs.
 */
import { roundTo } from '../../base/numbers';
import { pluralCount } from '../../base/plural-count';
import type { ActionStep } from './action-records';

/** Describes a step in one line. */
export function stepSummary(step: ActionStep): string {
  switch (step.kind) {
    case 'command':
      // Lists what was entered in the dialogs: a value of `{ sx: 50, preview: true }` gives "sx:
      // 50".
      return step.dialogs
        .flatMap(({ value }) => (value && typeof value === 'object' ? Object.entries(value) : []))
        .filter(([key, value]) => key !== 'preview' && !key.startsWith('__') && value != null)
        .map(([key, value]) => `${key}: ${formatStepValue(value)}`)
        .join(', ');
    case 'style':
      return Object.keys(step.patch).join(', ');
    case 'transform':
      return transformSummary(step);
    case 'stop':
      return step.message;
    case 'select':
      return step.name;
    case 'path':
      return pluralCount(step.subs.length, 'path');
  }
}

function formatStepValue(value: unknown): string {
  if (typeof value === 'boolean') return value ? 'on' : 'off';
  if (typeof value === 'number') return String(roundTo(value, 3));
  if (Array.isArray(value)) return `${value.length} items`;
  // Nested objects are only hinted at, to keep the text on one line.
  return value && typeof value === 'object' ? '...' : String(value);
}

function transformSummary({ m, d, copy }: Extract<ActionStep, { kind: 'transform' }>): string {
  const [a, b] = m;
  // Angle and scale come from the first two entries: `[0, 1, -1, 0]` gives "rotate -90°".
  const angle = roundTo((-Math.atan2(b, a) * 180) / Math.PI, 2);
  const scale = roundTo(Math.hypot(a, b) * 100, 1);
  // Parts without a visible effect become false and are filtered out: `m` of `[2, 0, 0, 2]` with
  // `d` of `[5, 5]` gives "move 5, 5, scale 200%".
  const parts = [
    d.some(distance => Math.abs(distance) > 1e-6) && `move ${roundTo(d[0], 2)}, ${roundTo(d[1], 2)}`,
    angle !== 0 && `rotate ${angle}°`,
    Math.abs(scale - 100) > 0.05 && `scale ${scale}%`,
    copy && 'copy',
  ];
  return parts.filter(Boolean).join(', ');
}
