import { MIXED } from '../../paint/model/paint';
import type { App } from '../app/app';
import { shortcutDisplay } from '../commands/shortcuts';
import { commonStyleValue, defaultFillStroke, setPaintKind, swapFillStroke } from '../ui/apply-paint';
import { buildElement } from '../ui/build-element';
import { paintSwatch, updatePaintSwatch } from '../ui/paint-swatch';
import { iconButton } from '../ui/small-controls';
import './paint-widget.css';

/** Fill and stroke of the selection, with buttons that swap them, reset them and change their kind. */
export function paintWidget(app: App): { el: HTMLElement; refresh(): void } {
  const swatches = { fill: paintSwatch(null), stroke: paintSwatch(null) };
  const focusButton = (which: 'fill' | 'stroke', name: string): HTMLButtonElement =>
    buildElement(
      `button.paint-square.${which}`,
      {
        type: 'button',
        'aria-label': name,
        'aria-pressed': 'false',
        'data-tip': `${name} (X toggles Fill and Stroke)`,
        onclick: () => {
          if (!app.editor) return;
          app.editor.focusPaint = which;
          app.editor.emit('style');
        },
        ondblclick: () => app.openColorPicker?.(which),
      },
      swatches[which],
    );
  const squares = { fill: focusButton('fill', 'Fill'), stroke: focusButton('stroke', 'Stroke') };
  const kind = (which: 'color' | 'gradient' | 'none', name: string, key: string): HTMLButtonElement =>
    iconButton(`paint-${which}`, name, () => app.editor && setPaintKind(app.editor, which), {
      shortcut: key,
      size: 14,
    });

  const pair = buildElement(
    'div.paint-pair',
    { role: 'group', 'aria-label': 'Fill and stroke' },
    buildElement('div.paint-squares', squares.fill, squares.stroke),
    iconButton('swap-fill-stroke', 'Swap Fill and Stroke', () => app.editor && swapFillStroke(app.editor), {
      shortcut: shortcutDisplay('Shift+X'),
      className: 'paint-swap',
      size: 13,
    }),
    iconButton(
      'default-fill-stroke',
      'Default Fill and Stroke',
      () => app.editor && defaultFillStroke(app.editor),
      { shortcut: 'D', className: 'paint-default', size: 13 },
    ),
  );
  const el = buildElement(
    'div.paint-widget',
    pair,
    buildElement(
      'div.paint-kinds',
      { role: 'group', 'aria-label': 'Paint type' },
      kind('color', 'Color', ','),
      kind('gradient', 'Gradient', '.'),
      kind('none', 'None', '/'),
    ),
  );

  const refresh = (): void => {
    const { editor } = app;
    pair.classList.toggle('idle', !editor);
    if (!editor) return;
    for (const which of ['fill', 'stroke'] as const) {
      const paint = commonStyleValue(editor, which);
      updatePaintSwatch(swatches[which], paint === MIXED ? null : paint, paint === MIXED);
      squares[which].setAttribute('aria-pressed', String(editor.focusPaint === which));
    }
  };
  return { el, refresh };
}
