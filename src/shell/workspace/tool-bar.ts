import type { ToolClass } from '../../editing/gestures/tool';
import { shortToolName } from '../../editing/gestures/tool';
import type { App } from '../app/app';
import { isCompactWindow } from '../app/compact-window';
import { shortcutDisplay } from '../commands/shortcuts';
import { buildElement } from '../ui/build-element';
import { icon } from '../ui/icons';
import { scrollByWheel } from '../ui/scroll-across';
import { iconButton } from '../ui/small-controls';
import { setTabStop, stepFocus } from '../ui/tab-stop';
import type { Toolbar } from './chrome-types';
import { floatingToolPanel } from './floating-tool-panel';
import { type IconMenu, iconMenu } from './icon-menu';
import { paintWidget } from './paint-widget';
import { followToolBarSize } from './tool-columns';
import { TOOLBAR_LAYOUT } from './tool-layout';
import './tool-bar.css';

/** How long a tool button has to be pressed to open its group, in milliseconds. */
const LONG_PRESS = 350;

/** A button and the tools that share it. */
interface ToolGroup {
  readonly ids: readonly string[];
  readonly button: HTMLButtonElement;
  /** The tool that a click selects. */
  current: string;
}

/** Creates the toolbar: tools in titled sections, with fill and stroke below. */
export function createToolbar(app: App): Toolbar {
  let groups: ToolGroup[] = [];
  let flyout: IconMenu | null = null;

  const list = buildElement('div.toolbar-list', {
    role: 'toolbar',
    'aria-label': 'Tools',
    'aria-orientation': 'vertical',
  });
  const area = buildElement('div.toolbar-tools', list);
  const columnToggle = iconButton('chevrons-right', 'Toggle single or double column tools', null, {
    pressed: false,
    size: 14,
  });
  columnToggle.dataset.tip = 'Single or double column';
  const allTools = iconButton('ellipsis', 'All tools', () => openAllTools(), { className: 'tool-btn small' });
  const screenMode = iconButton(
    'screen-mode',
    'Change Screen Mode',
    () => app.commands.run('window.screenMode'),
    { shortcut: 'F', className: 'tool-btn small' },
  );
  const paint = paintWidget(app);
  const el = buildElement(
    'nav.toolbar',
    { 'aria-label': 'Tools' },
    buildElement('div.toolbar-head', columnToggle),
    area,
    buildElement('div.toolbar-bottom', paint.el, buildElement('div.toolbar-misc', allTools, screenMode)),
  );
  // On phones, the toolbar is a single row.
  scrollByWheel(el);

  const toolOf = (id: string): ToolClass => app.toolClasses.get(id)!;
  const isShown = (id: string): boolean =>
    app.toolClasses.has(id) && (!app.toolbarFilter || app.toolbarFilter(id));

  const buildSections = (): void => {
    groups = [];
    const sections = TOOLBAR_LAYOUT.flatMap(({ label, groups: layout }) => {
      const shown = layout.map(ids => ids.filter(isShown)).filter(ids => ids.length > 0);
      if (!shown.length) return [];
      const made = shown.map(ids => makeGroup(ids));
      groups.push(...made);
      return buildElement(
        'div.tool-section',
        { role: 'group', 'aria-label': label },
        buildElement('div.tool-section-label', { 'aria-hidden': 'true' }, label),
        buildElement(
          'div.tool-section-buttons',
          made.map(({ button }) => button),
        ),
      );
    });
    list.replaceChildren(...sections);
    setTabStop(buttons(), groups[0]?.button);
  };
  const buttons = (): HTMLButtonElement[] => groups.map(({ button }) => button);

  const makeGroup = (ids: readonly string[]): ToolGroup => {
    const button = iconButton(toolOf(ids[0]).icon, '', null, {
      size: 20,
      pressed: false,
      className: 'tool-btn',
    });
    const group: ToolGroup = { ids, button, current: ids[0] };
    button.dataset.tools = ids.join(' ');
    button.draggable = true;
    showTool(group, ids[0]);
    if (ids.length > 1) {
      button.classList.add('has-group');
      button.setAttribute('aria-haspopup', 'menu');
    }
    listen(group);
    return group;
  };

  const showTool = (group: ToolGroup, id: string): void => {
    const { button } = group;
    const tool = toolOf(id);
    group.current = id;
    button.replaceChildren(icon(tool.icon, 20));
    button.setAttribute('aria-label', tool.label);
    button.dataset.tip = toolTip(tool);
  };

  const listen = (group: ToolGroup): void => {
    const { button, ids } = group;
    let timer = 0;
    let heldOpen = false;
    const release = (): void => window.clearTimeout(timer);

    button.addEventListener('pointerdown', event => {
      heldOpen = false;
      if (event.button !== 0 || ids.length < 2) return;
      timer = window.setTimeout(() => {
        heldOpen = true;
        openFlyout(group);
      }, LONG_PRESS);
    });
    for (const event of ['pointerup', 'pointerleave', 'pointercancel'] as const)
      button.addEventListener(event, release);
    button.addEventListener('click', event => {
      // `detail` is 0 for clicks triggered by the keyboard.
      if (heldOpen && event.detail) return;
      const next = ids[(ids.indexOf(group.current) + 1) % ids.length];
      app.setTool(event.altKey ? next : group.current);
    });
    button.addEventListener('dblclick', () => app.tool?.openOptions?.());
    button.addEventListener('contextmenu', event => {
      if (ids.length < 2) return;
      event.preventDefault();
      release();
      openFlyout(group, 'first');
    });
    button.addEventListener('keydown', event => {
      if (event.key === 'ArrowRight' && ids.length > 1) {
        event.preventDefault();
        event.stopPropagation();
        openFlyout(group, 'first');
      } else stepFocus(event, buttons(), { ArrowDown: 1, ArrowUp: -1, Home: -Infinity, End: Infinity });
    });
  };

  const toolItem = ({ id, icon: iconName, label, shortcut }: ToolClass) => ({
    icon: iconName,
    label,
    shortcut: shortcutDisplay(shortcut),
    chosen: id === app.toolId,
    choose: () => app.setTool(id),
  });

  const openFlyout = ({ ids, button }: ToolGroup, focus?: 'first'): void => {
    const { right, top } = button.getBoundingClientRect();
    const tearOffItem = {
      icon: 'app-window',
      label: 'Tear Off as Floating Tools',
      apart: true,
      choose: () => tearOff(ids, right + 4, top),
    };
    showFlyout(button, groupTitle(ids), [...ids.map(id => toolItem(toolOf(id))), tearOffItem], focus);
  };

  const showFlyout = (
    button: HTMLElement,
    label: string,
    items: Parameters<typeof iconMenu>[0]['items'],
    focus?: 'first',
  ): IconMenu => {
    closeFlyout();
    const anchor = button.getBoundingClientRect();
    flyout = iconMenu({
      label,
      items,
      button,
      focus,
      back: 'ArrowLeft',
      place: (width, height) => ({
        left: Math.min(window.innerWidth - width - 4, anchor.right + 4),
        // On phones, the toolbar is at the bottom and must not be covered.
        top: isCompactWindow()
          ? anchor.top - height - 8
          : Math.min(window.innerHeight - height - 4, anchor.top),
      }),
      onClose: () => {
        flyout = null;
      },
    });
    return flyout;
  };
  const closeFlyout = (): void => flyout?.close();

  const openAllTools = (): void => {
    if (app.openToolDrawer) app.openToolDrawer();
    else {
      const items = [...app.toolClasses.values()].map(toolItem);
      showFlyout(allTools, 'All tools', items, 'first').el.classList.add('all-tools');
    }
  };

  const groupTitle = (ids: readonly string[]): string => `${shortToolName(toolOf(ids[0]))} tools`;

  const tearOff = (ids: readonly string[], x: number, y: number): void => {
    closeFlyout();
    const panel = floatingToolPanel(app, {
      ids,
      label: groupTitle(ids),
      x,
      y,
      onClose: () => {
        panel.remove();
        groups.find(group => group.ids.includes(ids[0]))?.button.focus();
      },
    });
  };

  const refreshTool = (): void => {
    for (const group of groups) {
      const isCurrent = group.ids.includes(app.toolId);
      if (isCurrent && group.current !== app.toolId) showTool(group, app.toolId);
      group.button.setAttribute('aria-pressed', String(isCurrent));
    }
  };

  buildSections();
  refreshTool();
  const { refit, refitSoon } = followToolBarSize(app, { el, area, columnToggle });

  return {
    el,
    list,
    refreshTool,
    refreshPaint: paint.refresh,
    refreshTips: () => {
      for (const { button, current } of groups) button.dataset.tip = toolTip(toolOf(current));
      paint.refreshTips();
    },
    closeFlyout,
    rebuild: () => {
      closeFlyout();
      buildSections();
      refreshTool();
      refitSoon();
    },
    refit,
  };
}

function toolTip({ label, shortcut }: ToolClass): string {
  return shortcut ? `${label} (${shortcutDisplay(shortcut)})` : label;
}
