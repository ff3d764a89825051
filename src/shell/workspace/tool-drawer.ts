import { shortToolName } from '../../editing/gestures/tool';
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import { icon } from '../ui/icons';
import { closePopover, openPopover } from '../ui/popover';
import { acceptTools, carryTool, FROM_DRAWER, FROM_TOOLBAR } from './tool-drags';
import { toolsBySection } from './tool-layout';
import { isInToolbar, setToolbarSet, setToolVisible } from './tool-sets';
import './tool-drawer.css';

/**
 * Opens the drawer with all tools, for adding them to the toolbar and removing them. It opens beside the
 * toolbar, so that tools can be dragged between both.
 */
export function showToolDrawer(app: App): void {
  const content = buildElement('div.tool-drawer');
  const change = (edit: () => void): void => {
    edit();
    refresh();
  };
  const refresh = (): void => {
    const { scrollTop } = content;
    const focused = (document.activeElement as HTMLElement | null)?.dataset.key;
    const item = (id: string): HTMLElement => {
      const inBar = isInToolbar(app, id);
      return drawerItem(app, id, inBar, () => change(() => setToolVisible(app, id, !inBar)));
    };
    const setButton = (label: string, set: 'basic' | 'advanced'): HTMLElement =>
      buildElement(
        'button.btn.small',
        { type: 'button', dataset: { key: set }, onclick: () => change(() => setToolbarSet(app, set)) },
        label,
      );
    content.replaceChildren(
      buildElement(
        'p.tool-drawer-hint',
        'Drag tools onto the Tools panel to add them, or from the panel onto this drawer to remove them.',
      ),
      ...toolsBySection(app).map(({ label, ids }) =>
        buildElement(
          'section',
          buildElement('h3.section-title', label),
          buildElement('ul', { 'aria-label': label }, ids.map(item)),
        ),
      ),
      buildElement('div.tool-drawer-sets', setButton('Basic', 'basic'), setButton('All Tools', 'advanced')),
    );
    content.scrollTop = scrollTop;
    if (focused) content.querySelector<HTMLElement>(`[data-key="${CSS.escape(focused)}"]`)?.focus();
  };

  acceptTools(content, [FROM_TOOLBAR], id => change(() => setToolVisible(app, id, false)));
  refresh();
  openPopover(app.toolbar.el, content, { label: 'All tools' });
}

function drawerItem(app: App, id: string, inBar: boolean, toggle: () => void): HTMLElement {
  const tool = app.toolClasses.get(id)!;
  const name = shortToolName(tool);
  return buildElement(
    'li.tool-drawer-item',
    {
      class: inBar ? 'tool-drawer-item in-bar' : 'tool-drawer-item',
      'aria-label': inBar ? `${name}, in toolbar` : name,
      draggable: true,
      ondragstart: event => carryTool(event, FROM_DRAWER, id),
    },
    icon(tool.icon, 18),
    buildElement('span', name),
    buildElement(
      'button.btn.small',
      {
        type: 'button',
        dataset: { key: id },
        'aria-label': `${inBar ? 'Remove' : 'Add'} ${name}`,
        onclick: toggle,
      },
      inBar ? 'Remove' : 'Add',
    ),
  );
}

/**
 * Enables dragging tools between the toolbar and the drawer. Must be called after the window has been built.
 */
export function installToolbarDragDrop(app: App): void {
  const { el } = app.toolbar;
  acceptTools(el, [FROM_DRAWER], id => {
    setToolVisible(app, id, true);
    closePopover();
  });
  el.addEventListener('dragstart', event => {
    const button = (event.target as HTMLElement).closest<HTMLElement>('[data-tools]');
    // If a long press has opened the tool group, the pointer is on its way there.
    if (!button || button.ariaExpanded === 'true') return event.preventDefault();
    const shown = button.dataset
      .tools!.split(' ')
      .find(id => app.toolClasses.get(id)!.label === button.ariaLabel);
    if (shown) carryTool(event, FROM_TOOLBAR, shown);
  });
}
