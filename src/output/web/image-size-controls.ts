/*
 * Builds the controls for the image size, anti-aliasing and clipping. The size is stored only as
 * `choices.percent`: width and height are converted to it, and `refresh` derives the three fields
 * from it again, which keeps the proportions. Changes of size or anti-aliasing redraw the area,
 * while clipping is left to the `onClip` callback.
 */
import { roundTo } from '../../base/numbers';
import { evaluateExpression } from '../../core/document/units';
import { buildElement } from '../../shell/ui/build-element';
import { formKit } from '../../shell/ui/form-kit';
import type { OptimizedArea } from './optimized-area';
import { group } from './settings-controls';
import { sliceExportAreas } from './slices/slice-table';

const MOST_PERCENT = 1000;

export function imageSizeControls(
  area: OptimizedArea,
  clips: boolean,
  onClip: (clips: boolean) => void,
): { el: HTMLElement; refresh(): void } {
  const { choices } = area;
  const number = () => buildElement('input.form-number', { type: 'text', inputmode: 'numeric' });
  const [width, height, percent] = [number(), number(), number()];
  const refresh = () => {
    const { size } = area;
    width.value = String(size.width);
    height.value = String(size.height);
    // Only the shown text is rounded. `choices.percent` keeps its precision, so a width of 100 for
    // an area of 300 isn't rendered at 33.33%.
    percent.value = String(roundTo(choices.percent, 2));
  };
  const follow = (input: HTMLInputElement, percentOf: (value: number) => number) =>
    input.addEventListener('change', () => {
      const wanted = Math.min(MOST_PERCENT, percentOf(evaluateExpression(input.value)));
      // The comparison with 0 also rejects NaN. The fields are refreshed even then, which replaces
      // the rejected text with the current size.
      const isNew = wanted > 0 && wanted !== choices.percent;
      if (isNew) choices.percent = wanted;
      refresh();
      if (isNew) area.draw();
    });
  // Reads the area when the value changes, because another one may have been chosen since. A width
  // of 150 in an area of 600 gives 25%.
  follow(width, value => (100 * value) / area.area.w);
  follow(height, value => (100 * value) / area.area.h);
  follow(percent, value => value);

  const antialias = formKit.select(
    [
      { value: 'art', label: 'Art optimized (smooth)' },
      { value: 'none', label: 'None (hard edges)' },
    ],
    choices.antialias,
  );
  antialias.addEventListener('change', () => {
    choices.antialias = antialias.value as typeof choices.antialias;
    area.draw();
  });
  const clip = formKit.checkbox('Clip to Artboard', clips);
  const { doc } = area.workshop.editor;
  // Without artwork, only artboards can be exported, so clipping can't be turned off.
  clip.input.disabled = !sliceExportAreas(doc, !clips).length;
  clip.input.addEventListener('change', () => onClip(clip.input.checked));
  const el = group('Image Size', [
    formKit.row('Width (px)', width),
    formKit.row('Height (px)', height),
    formKit.row('Percent', percent),
    formKit.row('Anti-aliasing', antialias),
    clip.el,
  ]);
  return { el, refresh };
}
