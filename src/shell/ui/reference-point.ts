import { buildElement } from './build-element';
import './reference-point.css';

/** The reference points of a frame, in reading order. `x` and `y` are fractions of its size. */
export const REFERENCE_POINTS: readonly { x: number; y: number; label: string }[] = [
  { x: 0, y: 0, label: 'Top left' },
  { x: 0.5, y: 0, label: 'Top center' },
  { x: 1, y: 0, label: 'Top right' },
  { x: 0, y: 0.5, label: 'Middle left' },
  { x: 0.5, y: 0.5, label: 'Center' },
  { x: 1, y: 0.5, label: 'Middle right' },
  { x: 0, y: 1, label: 'Bottom left' },
  { x: 0.5, y: 1, label: 'Bottom center' },
  { x: 1, y: 1, label: 'Bottom right' },
];

/** Creates a reference point control for panels, by index. The arrow keys continue in the next row. */
export function referencePointPicker(
  index: number,
  onChange: (index: number) => unknown,
): { el: HTMLElement; set(index: number): void; get(): number } {
  const grid = pointGrid('Reference point', index, onChange, (from, step) => {
    return Math.min(8, Math.max(0, from + step));
  });
  return { el: grid.el, set: grid.show, get: grid.index };
}

export interface RefPoint {
  x: number;
  y: number;
}

export interface RefPointField {
  el: HTMLElement;
  get(): RefPoint;
  set(value: RefPoint): void;
}

/**
 * Creates a reference point control for forms, with fractions as value. The arrow keys stop at the edges.
 * Choosing a point also triggers a `change` event.
 */
export function refPointField({
  value = { x: 0.5, y: 0.5 },
  label = 'Reference point',
  onChange,
}: {
  value?: RefPoint;
  label?: string;
  onChange?(value: RefPoint): unknown;
}): RefPointField {
  let current = value;
  const indexOf = ({ x, y }: RefPoint): number =>
    REFERENCE_POINTS.findIndex(point => point.x === x && point.y === y);
  const grid = pointGrid(
    label,
    indexOf(current),
    index => {
      const { x, y } = REFERENCE_POINTS[index];
      current = { x, y };
      onChange?.(current);
      grid.el.dispatchEvent(new Event('change', { bubbles: true }));
    },
    (from, step) => {
      const to = from + step;
      const leavesRow = Math.abs(step) === 1 && Math.floor(to / 3) !== Math.floor(from / 3);
      return to < 0 || to > 8 || leavesRow ? from : to;
    },
  );
  return {
    el: grid.el,
    get: () => current,
    set(next) {
      current = next;
      grid.show(indexOf(next));
    },
  };
}

const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -3, ArrowDown: 3 };

function pointGrid(
  label: string,
  start: number,
  choose: (index: number) => unknown,
  stepFrom: (index: number, step: number) => number,
): { el: HTMLElement; show(index: number): void; index(): number } {
  let current = start;
  const cells = REFERENCE_POINTS.map((point, i) =>
    buildElement('button.ref-point-cell', {
      type: 'button',
      role: 'radio',
      'aria-label': point.label,
      'data-tip': point.label,
      onclick: () => take(i),
    }),
  );
  const show = (index: number): void => {
    current = index;
    cells.forEach((cell, i) => {
      cell.setAttribute('aria-checked', String(i === index));
      cell.tabIndex = i === (index < 0 ? 0 : index) ? 0 : -1;
    });
  };
  const take = (index: number): void => {
    show(index);
    choose(index);
  };
  const el = buildElement(
    'div.ref-point-grid',
    {
      role: 'radiogroup',
      'aria-label': label,
      onkeydown: event => {
        const step = STEPS[event.key];
        if (!step) return;
        event.preventDefault();
        event.stopPropagation();
        const next = stepFrom(Math.max(0, current), step);
        take(next);
        cells[next].focus();
      },
    },
    cells,
  );
  show(start);
  return { el, show, index: () => current };
}
