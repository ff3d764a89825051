import { deepEqual } from '../../base/equal';
import { roundTo } from '../../base/numbers';
import { formatLength, UNITS } from '../../core/document/units';
import { MAX_SIDE } from '../../files/format/check-root';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { askEntries, EntryError, formKit } from '../../shell/ui/form-kit';
import { type DxfScale, parseScale, pointsPerUnit, reductionToShow, unitOfFile } from './dxf-scale';
import type { DxfDrawing } from './read/parse-dxf';
import { DXF_UNITS, dxfUnit } from './units';

export interface DxfImportChoices extends DxfScale {
  /** The size of a drawing unit in points. */
  unitPt: number;
}

export interface DxfImportQuestion {
  name?: string;
  /** In drawing units; null for an empty drawing. */
  extent: { w: number; h: number } | null;
  /** The scale that the drawing suggests. */
  proposed: DxfScale;
  /** The unit in which sizes are displayed; absent means the chosen one. */
  units?: string;
}

/** Asks for the scale of a drawing; null if the user cancels. */
export async function dxfImportDialog(
  app: App,
  parsed: DxfDrawing,
  { name, extent, proposed, units: toldIn }: DxfImportQuestion,
): Promise<DxfImportChoices | null> {
  const sizeAt = (scale: DxfScale) => {
    const unitPt = pointsPerUnit(scale);
    return extent && { w: extent.w * unitPt, h: extent.h * unitPt };
  };
  const reduction = reductionToShow(sizeAt(proposed));
  const ofFile = unitOfFile(parsed);
  const units = DXF_UNITS.map(({ value, label }) => ({
    value,
    label: value === ofFile ? `${label} (from the file)` : label,
  }));
  const unit = formKit.select(units, proposed.unit);
  const scale = buildElement('input', {
    type: 'text',
    autocomplete: 'off',
    spellcheck: 'false',
    'aria-label': 'Scale factor',
    value: String(Number((proposed.scale / reduction).toPrecision(12))),
  });
  const size = buildElement('p.form-help', { 'aria-live': 'polite' });
  const entered = (): DxfScale => ({ unit: unit.value, scale: parseScale(scale.value) });
  const read = (): DxfScale => {
    const chosen = entered();
    if (chosen.scale) return chosen;
    throw new EntryError('Enter the scale as a ratio such as 1:100, or as a number above 0.', scale);
  };
  const showSize = (): void => {
    const chosen = entered();
    const shown = chosen.scale ? sizeAt(chosen) : null;
    if (shown) size.textContent = sizeSentence(shown, reduction, lengthIn(toldIn ?? unit.value));
  };
  for (const control of [unit, scale]) control.addEventListener('input', showSize);
  showSize();

  const offered = read();
  const { units: code, unitLabel, layers } = parsed;
  const says = code
    ? `The file is drawn in ${unitLabel.toLowerCase()}.`
    : 'The file does not say which units it uses.';
  const chosen = await askEntries(app, {
    title: 'DXF Import Options',
    initialFocus: unit,
    body: [
      buildElement(
        'div.form-rows',
        name ? buildElement('p.form-file-name', name) : null,
        buildElement('p.form-help', `${says} ${layers.size} ${layers.size === 1 ? 'layer' : 'layers'}.`),
        formKit.row('One drawing unit is', unit),
        formKit.row('Scale', scale),
        size,
      ),
    ],
    read,
  });
  if (!chosen) return null;
  // Only remember a scale that the user has chosen for a file without units. Others don't apply to the next
  // file.
  if (!code && !deepEqual(chosen, offered)) app.prefs.set('interop.dxf', chosen);
  return { ...chosen, unitPt: pointsPerUnit(chosen) };
}

function sizeSentence(
  { w, h }: { w: number; h: number },
  reduction: number,
  length: (points: number) => string,
): string {
  const sentence = `The drawing will be ${length(w)} x ${length(h)}.`;
  if (Math.max(w, h) > MAX_SIDE) return `${sentence} Pages can be ${length(MAX_SIDE)} wide and high at most.`;
  return reduction > 1
    ? `${sentence} A scale of 1:${reduction} is proposed, so that you can see all of it.`
    : sentence;
}

/** Returns a function that formats lengths in a document unit or in one that only DXF has. */
function lengthIn(unit: string): (points: number) => string {
  if (Object.hasOwn(UNITS, unit)) return points => formatLength(points, unit);
  return points => `${roundTo(points / dxfUnit(unit).pt, 3)} ${unit}`;
}
