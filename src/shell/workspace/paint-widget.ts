import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import { fillStrokeWidget } from '../ui/fill-stroke-widget';
import { iconButton } from '../ui/small-controls';
import './paint-widget.css';

/** Fill and stroke of the selection, with buttons that swap them, reset them and change their kind. */
export function paintWidget(app: App): { el: HTMLElement; refresh(): void; refreshTips(): void } {
  const squares = fillStrokeWidget(app, { hint: 'X toggles Fill and Stroke' });
  const buttons: { id: string; name: string; button: HTMLButtonElement }[] = [];
  /** What is clicked is the same command as its key runs, so that actions record it. */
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
  /** Users can give the commands other keys. */
  const refreshTips = (): void => {
    for (const { id, name, button } of buttons) {
      const key = app.commands.shortcutLabel(id);
      button.dataset.tip = key ? `${name} (${key})` : name;
    }
  };
  refreshTips();
  return { el, refresh, refreshTips };
}
