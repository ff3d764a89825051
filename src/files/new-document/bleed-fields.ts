import type { Sides } from '../../core/document/node';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton } from '../../shell/ui/small-controls';
import { type LengthInput, lengthInput } from './length-input';
import { SIDES } from './new-document-settings';
import './bleed-fields.css';

const LABELS: Record<keyof Sides, string> = { top: 'Top', bottom: 'Bottom', left: 'Left', right: 'Right' };

export interface BleedFields {
  el: HTMLElement;
  sides: Readonly<Record<keyof Sides, LengthInput>>;
  /** Shows values. Links the fields if all sides are equal. */
  show(bleed: Sides): void;
}

/** Fields for the bleed of all four sides, and a button that links them. */
export function bleedFields(unitOf: () => string, { suffix = false } = {}): BleedFields {
  let linked = true;
  const field = (side: keyof Sides) =>
    lengthInput(LABELS[side], unitOf, { suffix, onInput: () => linked && copyFrom(side) });
  const sides = Object.fromEntries(SIDES.map(side => [side, field(side)])) as BleedFields['sides'];
  const copyFrom = (from: keyof Sides): void => {
    for (const side of SIDES) if (side !== from) sides[side].input.value = sides[from].input.value;
  };
  const setLinked = (next: boolean): void => {
    linked = next;
    link.ariaPressed = String(next);
  };
  const flipLink = (): void => {
    setLinked(!linked);
    if (linked) copyFrom('top');
  };
  const link = iconButton('link', 'Link bleed values', flipLink, { pressed: true });
  link.dataset.tip = 'Make all settings the same';
  const el = buildElement(
    'fieldset.bleed-fields',
    buildElement('legend', 'Bleed'),
    SIDES.map(side => buildElement('div', buildElement('span', LABELS[side]), sides[side].input)),
    link,
  );
  return {
    el,
    sides,
    show(bleed) {
      for (const side of SIDES) sides[side].text.show(bleed[side]);
      setLinked(SIDES.every(side => bleed[side] === bleed.top));
    },
  };
}
