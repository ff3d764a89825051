import { clamp } from '../../base/numbers';
import type { ResolvedStyle, RunOverrides } from '../../core/document/text-types';
import type { App } from '../../shell/app/app';
import { FONT_SIZE_RANGE, getCharAttrs, setCharAttrs, setParaAttrs } from '../attributes/type-attributes';
import { activeTypeSession } from '../attributes/type-targets';
import { styleCharRange } from '../engine/restyle-text';
import { MIXED, styleAt } from '../engine/styled-ranges';
import { familyFaces } from '../fonts/catalog';
import type { KeyActions, TypeToggle } from './key-map';

const LEADING_STEP = 2;

/** The current value of an attribute, or `fallback` where it differs or isn't set. */
function current<K extends keyof ResolvedStyle>(
  app: App,
  key: K,
  fallback: NonNullable<ResolvedStyle[K]>,
): NonNullable<ResolvedStyle[K]> {
  const value = getCharAttrs(app)?.[key];
  return value === MIXED || value == null ? fallback : (value as NonNullable<ResolvedStyle[K]>);
}

/** Makes type larger or smaller by steps of the preference. */
export function stepFontSize(app: App, direction: number, steps = 1): void {
  const step = app.prefs.get('typeSizeIncrement') * steps;
  const fontSize = clamp(current(app, 'fontSize', 12) + direction * step, ...FONT_SIZE_RANGE);
  setCharAttrs(app, { fontSize }, { label: 'Font Size', coalesce: 'type-size' });
}

/** What the keys of text editing do to attributes; `exit` leaves the text. */
export function keyActions(app: App, exit: () => void): KeyActions {
  return {
    exit,
    align: align => setParaAttrs(app, { align }, { label: 'Paragraph Alignment' }),
    size: (direction, steps) => stepFontSize(app, direction, steps),
    clearTracking: () => setCharAttrs(app, { tracking: 0 }, { label: 'Tracking' }),
    clearScale: () => setCharAttrs(app, { horizontalScale: 100, verticalScale: 100 }, { label: 'Scale' }),
    toggle: attribute => toggle(app, attribute),
    kern: (direction, steps) => kern(app, direction * steps),
    leading(direction, steps) {
      const automatic = 1.2 * current(app, 'fontSize', 12);
      const base = Math.max(0, current(app, 'leading', automatic));
      const leading = Math.max(0, base + direction * LEADING_STEP * steps);
      setCharAttrs(app, { leading }, { label: 'Leading', coalesce: 'type-leading' });
    },
    baseline(direction, steps) {
      const step = app.prefs.get('typeBaselineIncrement') * steps;
      const baselineShift = current(app, 'baselineShift', 0) + direction * step;
      setCharAttrs(app, { baselineShift }, { label: 'Baseline Shift', coalesce: 'type-baseline' });
    },
  };
}

function toggle(app: App, attribute: TypeToggle): void {
  if (attribute === 'underline') {
    const underline = getCharAttrs(app)?.underline !== true;
    setCharAttrs(app, { underline }, { label: 'Underline' });
  } else if (attribute === 'super' || attribute === 'sub') {
    const position = current(app, 'position', 'normal') === attribute ? 'normal' : attribute;
    setCharAttrs(app, { position }, { label: attribute === 'super' ? 'Superscript' : 'Subscript' });
  } else setCharAttrs(app, toggledFace(app, attribute), { label: 'Font Style' });
}

function toggledFace(app: App, attribute: 'bold' | 'italic'): RunOverrides {
  const fontWeight = current(app, 'fontWeight', 400);
  const fontStyle = current(app, 'fontStyle', 'normal');
  if (attribute === 'bold') return { fontWeight: fontWeight >= 600 ? 400 : 700, fontStyle };
  const wanted = fontStyle === 'italic' ? 'normal' : 'italic';
  const inStyle = familyFaces(current(app, 'fontFamily', '')).filter(face => face.style === wanted);
  const exact = inStyle.some(face => face.weight === fontWeight);
  return { fontWeight: exact ? fontWeight : (inStyle[0]?.weight ?? fontWeight), fontStyle: wanted };
}

/** At a caret the pair around it opens or closes; with a range its letters are spaced. */
function kern(app: App, steps: number): void {
  const session = activeTypeSession(app);
  const amount = app.prefs.get('typeTrackingIncrement') * steps;
  if (!session || session.range.end > session.range.start) {
    const tracking = current(app, 'tracking', 0) + amount;
    setCharAttrs(app, { tracking }, { label: 'Tracking', coalesce: 'type-tracking' });
    return;
  }
  const { node, caret } = session;
  if (!node || caret === 0 || caret >= node.text.length) return;
  const kerning = (styleAt(node, caret).kerning ?? 0) + amount;
  const runs = styleCharRange(node, caret, caret + 1, { kerning });
  session.edit('Kerning', { runs }, `kern-${node.id}-${caret}`);
  session.changed();
}
