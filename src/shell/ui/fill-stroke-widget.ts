/*
 * Shows the selection's fill and stroke as two swatch buttons and lets the user choose which one
 * is being edited. A click only sets `focusPaint` on the editor and emits `style`. Swatches and
 * pressed states change in `refresh` alone, which the owner has to call, as nothing here listens
 * for the event.
 */
import { commonStyleValue } from '../../editing/operations/apply-paint';
import { MIXED } from '../../engines/paint/paint';
import { paintName } from '../../engines/paint/paint-description';
import type { App } from '../app/app';
import { buildElement } from './build-element';
import { paintSwatch, updatePaintSwatch } from './paint-swatch';
import './fill-stroke-widget.css';

/**
 * Creates two buttons that show the fill and stroke of the selection and choose which of them the color
 * controls edit. `hint` is added to the tooltips.
 */
export function fillStrokeWidget(app: App, { hint = '' } = {}): { el: HTMLElement; refresh(): void } {
  const square = (key: 'fill' | 'stroke', name: string) => {
    const swatch = paintSwatch(null);
    const button = buildElement(
      `button.paint-square.${key}`,
      {
        type: 'button',
        'aria-label': name,
        'aria-pressed': 'false',
        'data-tip': hint ? `${name} (${hint})` : name,
        onclick: () => {
          if (!app.editor) return;
          app.editor.focusPaint = key;
          app.editor.emit('style');
        },
        // The clicks of a double click come first, so this paint already has the focus when the
        // picker opens.
        ondblclick: () => app.openColorPicker?.(key),
      },
      swatch,
    );
    return { key, swatch, button };
  };
  const squares = [square('fill', 'Fill'), square('stroke', 'Stroke')];
  return {
    el: buildElement(
      'div.paint-squares',
      { role: 'group', 'aria-label': 'Fill and stroke' },
      squares.map(({ button }) => button),
    ),
    refresh() {
      const { editor } = app;
      if (!editor) return;
      for (const { key, swatch, button } of squares) {
        // `MIXED` is a marker and not a paint, so the swatch gets null and a flag instead.
        const paint = commonStyleValue(editor, key);
        updatePaintSwatch(swatch, paint === MIXED ? null : paint, paint === MIXED);
        button.setAttribute('aria-description', paintName(editor.doc, paint));
        button.setAttribute('aria-pressed', String(editor.focusPaint === key));
      }
    },
  };
}
