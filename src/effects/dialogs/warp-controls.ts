import { clamp } from '../../base/numbers';
import { WARP_STYLES, type WarpOptions, type WarpStyle } from '../../engines/distortion/effect-options';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton } from '../../shell/ui/small-controls';
import { setTabStop } from '../../shell/ui/tab-stop';
import { registerEffectIcons } from './effect-icons';
import { fxGroup, fxRadioGroup, fxSelect, fxSlider } from './fx-controls';

const COLUMNS = 5;
const STEPS: Readonly<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -COLUMNS,
  ArrowDown: COLUMNS,
};

/** Builds the controls for all warp options. `compact` uses a list instead of icons for the styles. */
export function warpOptionControls(
  start: Readonly<WarpOptions>,
  changed: () => void,
  { compact = false } = {},
) {
  const style = compact ? styleList(start.style, changed) : stylePicker(start.style, changed);
  const direction = fxRadioGroup({
    label: 'Bend along',
    value: start.vertical ? 'vertical' : 'horizontal',
    options: [
      { value: 'horizontal', label: 'Horizontal' },
      { value: 'vertical', label: 'Vertical' },
    ],
    onChange: changed,
  });
  const percent = (label: string, value: number) =>
    fxSlider({ label, value: value * 100, kind: 'percent', min: -100, max: 100, onInput: changed });
  const bend = percent('Bend', start.bend);
  const distortH = percent(compact ? 'Distort horizontally' : 'Horizontal', start.distortH);
  const distortV = percent(compact ? 'Distort vertically' : 'Vertical', start.distortV);
  const distortion = compact ? [distortH.el, distortV.el] : [fxGroup('Distortion', distortH, distortV).el];
  return {
    elements: [style.el, direction.el, bend.el, ...distortion],
    read: (): WarpOptions => ({
      style: style.get(),
      vertical: direction.get() === 'vertical',
      bend: bend.get() / 100,
      distortH: distortH.get() / 100,
      distortV: distortV.get() / 100,
    }),
    focus: style.chosen,
  };
}

function styleList(start: WarpStyle, changed: () => void) {
  const options = WARP_STYLES.map(({ id, label }) => ({ value: id, label }));
  const { el, field, get } = fxSelect({ label: 'Style', value: start, options, onChange: changed });
  return { el, get, chosen: () => field };
}

/** Builds a radio group with an icon for each style. */
function stylePicker(start: WarpStyle, changed: () => void) {
  registerEffectIcons();
  let current = WARP_STYLES.findIndex(({ id }) => id === start);
  const name = buildElement('output.fx-warp-name', { 'aria-live': 'polite' });
  const buttons = WARP_STYLES.map(({ id, label }, i) => {
    const button = iconButton(`warp-${id}`, label, () => choose(i), { size: 22 });
    button.setAttribute('role', 'radio');
    return button;
  });
  const show = (index: number): void => {
    current = index;
    name.textContent = WARP_STYLES[index].label;
    for (const [i, button] of buttons.entries()) button.setAttribute('aria-checked', String(i === index));
    setTabStop(buttons, buttons[index]);
  };
  const choose = (index: number): void => {
    show(index);
    changed();
  };
  const onKey = (event: KeyboardEvent): void => {
    const step = STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    choose(clamp(current + step, 0, buttons.length - 1));
    buttons[current].focus();
  };
  show(current);
  const el = buildElement(
    'div.form-row',
    buildElement('span.form-label', 'Style'),
    buildElement('div.form-control', name),
    buildElement(
      'div.fx-warp-styles',
      { role: 'radiogroup', 'aria-label': 'Style', onkeydown: onKey },
      buttons,
    ),
  );
  return { el, get: () => WARP_STYLES[current].id, chosen: () => buttons[current] };
}
