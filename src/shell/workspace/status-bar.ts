import { roundTo } from '../../base/numbers';
import type { ToolClass } from '../../tools/base/tool';
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import { iconButton } from '../ui/small-controls';
import type { StatusBar } from './chrome-types';
import './status-bar.css';

/** Zoom, current tool and its hint, and the button of the panels. */
export function createStatusBar(app: App): StatusBar {
  const zoom = buildElement('span.status-zoom');
  const tool = buildElement('span.status-tool');
  const hint = buildElement('span.status-hint', { 'aria-hidden': 'true' });
  const panels = iconButton('panel-right', 'Panels', () => app.setDockOpen(!app.dockOpen), {
    pressed: app.dockOpen,
  });
  panels.dataset.tip = 'Show or hide panels';
  return {
    el: buildElement('footer.statusbar', zoom, tool, hint, panels),
    refresh: () => {
      panels.setAttribute('aria-pressed', String(app.dockOpen));
      if (!app.editor) return;
      zoom.textContent = `${roundTo(app.editor.view.zoom * 100, 2)}%`;
      tool.textContent = ((app.tool?.constructor as ToolClass | undefined)?.label ?? '').replace(
        / Tool$/,
        '',
      );
    },
    setHint: text => {
      hint.textContent = text;
    },
  };
}
