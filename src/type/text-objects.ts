import type { App } from '../shell/app/app';
import type { ObjectKind } from '../shell/panels/object-kinds';
import { numberField } from '../shell/ui/number-field';
import { FONT_SIZE_RANGE, getCharAttrs, setCharAttrs } from './attributes/type-attributes';
import { stepFontSize } from './editing/key-actions';

/** The most common actions for texts in the task bar. */
export function textObjects(app: App): ObjectKind {
  return {
    is: node => node.type === 'text',
    bar: ({ cmdButton, field, paints, lock }) => [
      cmdButton('type.createOutlines', 'Create Outlines'),
      field(fontSizeField(app)),
      paints(),
      lock(),
    ],
    actions: { 'type.createOutlines': 'Create Outlines' },
  };
}

function fontSizeField(app: App): { el: HTMLElement; refresh(): void } {
  const [min, max] = FONT_SIZE_RANGE;
  const field = numberField({
    ariaLabel: 'Font size',
    unit: 'pt',
    min,
    max,
    width: 64,
    onCommit: (fontSize, { live }) =>
      setCharAttrs(app, { fontSize }, { label: 'Font Size', coalesce: live ? 'font-size' : null }),
    onStep: amount => stepFontSize(app, amount),
  });
  return { el: field.el, refresh: () => field.set(getCharAttrs(app)?.fontSize ?? 12) };
}
