import { defaultFillStroke, setPaintKind, swapFillStroke } from '../../tools/operations/apply-paint';
import type { App } from '../app/app';
import { shortcutDisplay } from '../commands/shortcuts';
import { buildElement } from '../ui/build-element';
import { fillStrokeWidget } from '../ui/fill-stroke-widget';
import { iconButton } from '../ui/small-controls';
import './paint-widget.css';

/** Fill and stroke of the selection, with buttons that swap them, reset them and change their kind. */
export function paintWidget(app: App): { el: HTMLElement; refresh(): void } {
  const squares = fillStrokeWidget(app, { hint: 'X toggles Fill and Stroke' });
  const kind = (which: 'color' | 'gradient' | 'none', name: string, key: string): HTMLButtonElement =>
    iconButton(`paint-${which}`, name, () => app.editor && setPaintKind(app.editor, which), {
      shortcut: key,
      size: 14,
    });

  const pair = buildElement(
    'div.paint-pair',
    squares.el,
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
    pair.classList.toggle('idle', !app.editor);
    squares.refresh();
  };
  return { el, refresh };
}
