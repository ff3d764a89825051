import type { App } from '../app/app';
import { shortcutDisplay } from '../commands/shortcuts';
import { buildElement } from '../ui/build-element';
import { iconButton } from '../ui/small-controls';
import type { Toolbar } from './chrome-types';
import './tool-bar.css';

/** One button for each registered tool. */
export function createToolbar(app: App): Toolbar {
  const buttons = new Map<string, HTMLButtonElement>();
  const list = buildElement('div.toolbar-list', {
    role: 'toolbar',
    'aria-label': 'Tools',
    'aria-orientation': 'vertical',
  });

  const rebuild = () => {
    buttons.clear();
    for (const { id, label, icon, shortcut } of app.toolClasses.values()) {
      if (app.toolbarFilter && !app.toolbarFilter(id)) continue;
      const options = { shortcut: shortcutDisplay(shortcut), pressed: false, size: 20 };
      buttons.set(
        id,
        iconButton(icon, label, () => app.setTool(id), options),
      );
    }
    list.replaceChildren(...buttons.values());
    refreshTool();
  };

  const refreshTool = () => {
    for (const [id, button] of buttons) button.setAttribute('aria-pressed', String(id === app.toolId));
  };

  const toolbar: Toolbar = {
    el: buildElement('nav.toolbar', { 'aria-label': 'Tools' }, list),
    refreshTool,
    refreshPaint: () => {},
    refreshTips: rebuild,
    closeFlyout: () => {},
    rebuild,
  };
  rebuild();
  return toolbar;
}
