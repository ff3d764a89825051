import { clamp } from '../../base/numbers';
import { familyFaces } from '../../engines/type/fonts/catalog';
import { automaticLeading } from '../../engines/type/layout/settings';
import type { App } from '../../shell/app/app';
import {
  type CharChange,
  changeCharAttrs,
  FONT_SIZE_RANGE,
  getCharAttrs,
  setCharAttrs,
  setParaAttrs,
} from '../attributes/type-attributes';
import { kerningAtCaret, setKerningAtCaret } from './kerning';
import type { KeyActions, TypeToggle } from './key-map';

const LEADING_STEP = 2;

/** Increases or decreases every font size by the same number of points. */
export function stepFontSize(app: App, points: number): void {
  const change: CharChange = ({ fontSize }) => ({ fontSize: clamp(fontSize + points, ...FONT_SIZE_RANGE) });
  changeCharAttrs(app, change, { label: 'Font Size', coalesce: 'type-size' });
}

/** Increases or decreases the leading by a number of points. */
export function stepLeading(app: App, points: number): void {
  const change: CharChange = ({ leading, fontSize }, para) => ({
    leading: Math.max(0, (leading ?? automaticLeading(para, fontSize)) + points),
  });
  changeCharAttrs(app, change, { label: 'Leading', coalesce: 'type-leading' });
}

/** Returns the actions for keys that change attributes. `exit` ends text editing. */
export function keyActions(app: App, exit: () => void): KeyActions {
  return {
    exit,
    align: align => setParaAttrs(app, { align }, { label: 'Paragraph Alignment' }),
    size: (direction, steps) => stepFontSize(app, direction * steps * app.prefs.get('typeSizeIncrement')),
    clearTracking: () => setCharAttrs(app, { tracking: 0 }, { label: 'Tracking' }),
    clearScale: () => setCharAttrs(app, { horizontalScale: 100, verticalScale: 100 }, { label: 'Scale' }),
    toggle: attribute => toggle(app, attribute),
    kern: (direction, steps) => kern(app, direction * steps),
    leading: (direction, steps) => stepLeading(app, direction * steps * LEADING_STEP),
    baseline(direction, steps) {
      const points = direction * steps * app.prefs.get('typeBaselineIncrement');
      changeCharAttrs(app, ({ baselineShift }) => ({ baselineShift: baselineShift + points }), {
        label: 'Baseline Shift',
        coalesce: 'type-baseline',
      });
    },
  };
}

function toggle(app: App, attribute: TypeToggle): void {
  if (attribute === 'underline') {
    const underline = getCharAttrs(app)?.underline !== true;
    setCharAttrs(app, { underline }, { label: 'Underline' });
  } else if (attribute === 'super' || attribute === 'sub') {
    const position = getCharAttrs(app)?.position === attribute ? 'normal' : attribute;
    setCharAttrs(app, { position }, { label: attribute === 'super' ? 'Superscript' : 'Subscript' });
  } else changeCharAttrs(app, toggledFace(app, attribute), { label: 'Font Style' });
}

function toggledFace(app: App, attribute: 'bold' | 'italic'): CharChange {
  if (attribute === 'bold') {
    const fontWeight = Number(getCharAttrs(app)?.fontWeight) >= 600 ? 400 : 700;
    return () => ({ fontWeight });
  }
  const wanted = getCharAttrs(app)?.fontStyle === 'italic' ? 'normal' : 'italic';
  return ({ fontFamily, fontWeight }) => {
    const inStyle = familyFaces(fontFamily).filter(face => face.style === wanted);
    const exact = inStyle.some(face => face.weight === fontWeight);
    return { fontWeight: exact ? fontWeight : (inStyle[0]?.weight ?? fontWeight), fontStyle: wanted };
  };
}

/** Changes the kerning at the caret, or the tracking of the selected range. */
function kern(app: App, steps: number): void {
  const amount = app.prefs.get('typeTrackingIncrement') * steps;
  if (setKerningAtCaret(app, (kerningAtCaret(app) ?? 0) + amount)) return;
  changeCharAttrs(app, ({ tracking }) => ({ tracking: tracking + amount }), {
    label: 'Tracking',
    coalesce: 'type-tracking',
  });
}
