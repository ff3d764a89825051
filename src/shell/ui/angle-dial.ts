/*
 * Builds a round slider that is turned with the pointer or the arrow keys. Both ways end in turn,
 * which redraws the dial through set and then reports the angle. The set function that is returned
 * only redraws, so an owner can show a value without being called back. The angle kept in the
 * closure is the starting point for the next key press.
 */
import { roundTo } from '../../base/numbers';
import { normalizeAngle } from '../../core/bounds/rects';
import { buildElement } from './build-element';
import { followPointer } from './follow-pointer';
import { svgElement } from './svg-element';
import './angle-dial.css';

export interface AngleDial {
  el: HTMLElement;
  set(value: number): void;
}

const RADIANS = Math.PI / 180;
/**
 * Up and left turn counterclockwise, which is the positive direction.
 */
const STEPS: Record<string, number> = { ArrowUp: 1, ArrowLeft: 1, ArrowDown: -1, ArrowRight: -1 };

/**
 * Creates a dial for an angle in degrees, counterclockwise from the right. `onChange` is called when the user
 * turns it.
 */
export function angleDial(label: string, onChange: (value: number) => unknown): AngleDial {
  const hand = svgElement('line', { x1: 16, y1: 16 });
  const circle = svgElement('circle', { cx: 16, cy: 16, r: 13 });
  const el = buildElement(
    'div.angle-dial',
    {
      role: 'slider',
      tabindex: '0',
      'aria-label': `${label} dial`,
      'aria-valuemin': '-180',
      'aria-valuemax': '180',
    },
    svgElement('svg', { viewBox: '0 0 32 32', 'aria-hidden': 'true' }, circle, hand),
  );
  let angle = 0;

  const set = (next: number): void => {
    angle = next;
    const shown = roundTo(next, 2);
    // The hand is 11 units long and starts at the center, 16, 16. The y axis of SVG points down,
    // so the sine is subtracted: 90 degrees ends at 16, 5.
    hand.setAttribute('x2', String(16 + 11 * Math.cos(next * RADIANS)));
    hand.setAttribute('y2', String(16 - 11 * Math.sin(next * RADIANS)));
    el.setAttribute('aria-valuenow', String(shown));
    el.setAttribute('aria-valuetext', `${shown}°`);
  };
  const turn = (next: number): void => {
    set(next);
    onChange(next);
  };

  const pointAt = (event: PointerEvent): void => {
    const { left, top, width, height } = el.getBoundingClientRect();
    // The vertical difference is taken as center minus pointer, so that up is positive. A pointer
    // straight above the center gives 90, and results stay within -180 to 180.
    const degrees = Math.atan2(top + height / 2 - event.clientY, event.clientX - left - width / 2) / RADIANS;
    turn(event.shiftKey ? Math.round(degrees / 15) * 15 : roundTo(degrees, 1));
  };
  el.addEventListener('pointerdown', press => {
    if (press.button !== 0 || el.ariaDisabled === 'true') return;
    followPointer(el, press, pointAt);
    // The press itself turns the dial too, so a click without a drag is enough.
    pointAt(press);
  });
  el.addEventListener('keydown', event => {
    const step = STEPS[event.key];
    // Other keys, such as Tab, pass through untouched.
    if (!step || el.ariaDisabled === 'true') return;
    event.preventDefault();
    event.stopPropagation();
    // Wraps past half a turn: 170 plus a Shift step of 15 is 185, which becomes -175.
    turn(normalizeAngle(angle + step * (event.shiftKey ? 15 : 1)));
  });
  // Gives the hand its end point and the slider its value before first use.
  set(0);
  return { el, set };
}
