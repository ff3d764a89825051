import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import { fillStrokeWidget } from '../ui/fill-stroke-widget';
import { iconButton } from '../ui/small-controls';
import './paint-widget.css';

/** Creates the fill and stroke control, with buttons that swap, reset and change the paints. */
export function paintWidget(app: App): { el: HTMLElement; refresh(): void; refreshTips(): void } {
  const squares = fillStrokeWidget(app, { hint: 'X toggles Fill and Stroke' });
  const buttons: { id: string; name: string; button: HTMLButtonElement }[] = [];
  /** Creates a button that runs a command, so that actions can record it. */
  const command = (id: string, iconName: string, name: string, size: number, className = '') => {
    const button = iconButton(iconName, name, () => app.commands.run(id), { className, size });
    buttons.push({ id, name, button });
    return button;
  };

  const pair = buildElement(
    'div.paint-pair',
    squares.el,
    command('paint.swap', 'swap-fill-stroke', 'Swap Fill and Stroke', 13, 'paint-swap'),
    command('paint.default', 'default-fill-stroke', 'Default Fill and Stroke', 13, 'paint-default'),
  );
  const el = buildElement(
    'div.paint-widget',
    pair,
    buildElement(
      'div.paint-kinds',
      { role: 'group', 'aria-label': 'Paint type' },
      command('paint.color', 'paint-color', 'Color', 14),
      command('paint.gradient', 'paint-gradient', 'Gradient', 14),
      command('paint.none', 'paint-none', 'None', 14),
    ),
  );

  const refresh = (): void => {
    pair.classList.toggle('idle', !app.editor);
    squares.refresh();
  };
  /** Updates the shortcuts in the tooltips, which users can change. */
  const refreshTips = (): void => {
    for (const { id, name, button } of buttons) {
      const key = app.commands.shortcutLabel(id);
      button.dataset.tip = key ? `${name} (${key})` : name;
    }
  };
  refreshTips();
  return { el, refresh, refreshTips };
}
