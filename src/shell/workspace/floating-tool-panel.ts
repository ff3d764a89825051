/*
 * Builds a floating toolbar that selects tools, can be dragged and turned, and can be edited if
 * the caller passes sections. The tool ids, orientation and chosen position live in one closure; a
 * change by the user updates that state, then the DOM, and is reported through onChange. The
 * pressed state isn't stored but read from app.toolId whenever the app emits `tool` or the buttons
 * are rebuilt. The caller owns the panel's lifetime and must call remove() to detach it from the
 * app and the window.
 */
import { clamp } from '../../base/numbers';
import type { Point } from '../../core/geometry/types';
import type { ToolClass } from '../../editing/gestures/tool';
import type { App } from '../app/app';
import type { MenuSpec } from '../commands/menu-types';
import { shortcutDisplay } from '../commands/shortcuts';
import { buildElement } from '../ui/build-element';
import { followPointer } from '../ui/follow-pointer';
import { icon } from '../ui/icons';
import { iconButton } from '../ui/small-controls';
import { setTabStop, stepFocus } from '../ui/tab-stop';
import { acceptTools, FROM_DRAWER, FROM_TOOLBAR } from './tool-drags';
import './floating-tool-panel.css';

type ToolSections = readonly { label: string; ids: readonly string[] }[];

export interface FloatingToolPanelOptions {
  ids: readonly string[];
  label: string;
  /** In window coordinates. */
  x: number;
  y: number;
  vertical?: boolean;
  /** The tools that the user can add, by section. Without them, tools can't be removed either. */
  sections?: ToolSections;
  /**
   * The close button only calls this; the panel itself stays until remove() is called.
   */
  onClose?(): unknown;
  /**
   * Each call carries only what changed: ids, vertical, or x and y together.
   */
  onChange?(change: { ids?: string[]; vertical?: boolean; x?: number; y?: number }): unknown;
}

export interface FloatingToolPanel {
  el: HTMLElement;
  remove(): void;
}

/** Creates a floating toolbar: a torn-off tool group or a custom toolbar. */
export function floatingToolPanel(app: App, options: FloatingToolPanelOptions): FloatingToolPanel {
  const { label, sections, onChange } = options;
  let vertical = options.vertical ?? false;
  let ids = knownTools(app, options.ids);
  /** The position chosen by the user. In a smaller window, the toolbar moves temporarily. */
  let place: Point = { x: options.x, y: options.y };

  const list = buildElement('div.floating-tools-list');
  const head = buildElement(
    'div.floating-tools-head',
    buildElement('span.floating-tools-grip', { 'data-tip': 'Drag to move' }, icon('grip', 12)),
    smallButton('arrow-left-right', 'Toggle orientation', 'Horizontal or vertical', () => {
      vertical = !vertical;
      orient();
      onChange?.({ vertical });
    }),
    smallButton('x', `Close ${label}`, 'Close', () => options.onClose?.()),
  );
  // The key handler is wrapped in a function because moveFocus isn't initialized yet at this
  // point.
  const el = buildElement(
    'div.floating-tools',
    { role: 'toolbar', 'aria-label': label, onkeydown: event => moveFocus(event) },
    head,
    list,
  );

  const orient = (): void => {
    el.classList.toggle('vertical', vertical);
    el.setAttribute('aria-orientation', vertical ? 'vertical' : 'horizontal');
  };
  // The inner maximum keeps the upper bound from going below 0, so a toolbar larger than the
  // window sits at its left or top edge. With a window 1200 wide and a toolbar 200 wide, x ranges
  // from 0 to 1000.
  const insideWindow = ({ x, y }: Point): Point => ({
    x: clamp(x, 0, Math.max(0, window.innerWidth - el.offsetWidth)),
    y: clamp(y, 0, Math.max(0, window.innerHeight - el.offsetHeight)),
  });
  // Leaves `place` untouched, so the toolbar returns to its chosen position when the window grows
  // again.
  const keepInside = (): void => {
    const { x, y } = insideWindow(place);
    el.style.left = `${x}px`;
    el.style.top = `${y}px`;
  };
  const setIds = (next: readonly string[]): void => {
    ids = knownTools(app, next);
    refresh();
    onChange?.({ ids: [...ids] });
  };

  const toolButton = (tool: ToolClass): HTMLButtonElement => {
    const button = iconButton(tool.icon, tool.label, () => app.setTool(tool.id), {
      shortcut: shortcutDisplay(tool.shortcut),
      size: 18,
      pressed: false,
    });
    button.dataset.tool = tool.id;
    button.addEventListener('dblclick', () => app.tool?.openOptions?.());
    if (sections) {
      button.addEventListener('contextmenu', event => {
        event.preventDefault();
        // Reads `ids` when the entry is run, so changes made since the button was built are kept.
        const remove = () => setIds(ids.filter(id => id !== tool.id));
        app.showMenuAt(button, [{ label: 'Remove from Toolbar', run: remove }], tool.label);
      });
    }
    return button;
  };
  const addButton = (offered: ToolSections): HTMLButtonElement => {
    const button = smallButton('plus', 'Add tool', 'Add a tool', () =>
      app.showMenuAt(
        button,
        toolsToAdd(app, offered, ids, id => setIds([...ids, id])),
        'Add tool',
      ),
    );
    button.setAttribute('aria-haspopup', 'menu');
    return button;
  };

  // The new buttons start unpressed, so the current tool has to be marked again. The lookup relies
  // on the ids having passed knownTools.
  const refresh = (): void => {
    list.replaceChildren(...ids.map(id => toolButton(app.toolClasses.get(id)!)));
    if (sections) list.append(addButton(sections));
    showCurrent();
  };
  const buttons = (): HTMLButtonElement[] => [...list.querySelectorAll('button')];
  const showCurrent = (): void => {
    for (const button of buttons())
      if (button.dataset.tool)
        button.setAttribute('aria-pressed', String(button.dataset.tool === app.toolId));
    const all = buttons();
    // If the current tool isn't in this toolbar, the first button takes the tab stop, so that the
    // Tab key still reaches it.
    setTabStop(all, all.find(button => button.dataset.tool === app.toolId) ?? all[0]);
  };
  const moveFocus = (event: KeyboardEvent): void => {
    if (event.key === 'Escape') {
      event.stopPropagation();
      app.canvasHost.focus();
      return;
    }
    stepFocus(event, buttons(), vertical ? { ArrowUp: -1, ArrowDown: 1 } : { ArrowLeft: -1, ArrowRight: 1 });
  };

  head.addEventListener('pointerdown', press => {
    if (press.button !== 0 || (press.target as Element).closest('button')) return;
    // The position at the press is the base for the whole drag. Adding the full distance to it
    // each time keeps a clamped step from shifting the ones that follow.
    const { offsetLeft, offsetTop } = el;
    followPointer(
      head,
      press,
      event => {
        place = insideWindow({
          x: offsetLeft + event.clientX - press.clientX,
          y: offsetTop + event.clientY - press.clientY,
        });
        keepInside();
      },
      () => onChange?.(place),
    );
  });
  // An id without a tool class yields false. Appending one that is already present leaves the list
  // as it was, since setIds drops the repeat, but onChange is still called.
  if (sections)
    acceptTools(el, [FROM_DRAWER, FROM_TOOLBAR], id => app.toolClasses.has(id) && setIds([...ids, id]));

  orient();
  refresh();
  document.body.append(el);
  // Needs the element in the document, as its offset size is 0 before that.
  keepInside();
  // The toolbar has no size while it is hidden, which it is until a document is open.
  const observer = new ResizeObserver(keepInside);
  observer.observe(el);
  window.addEventListener('resize', keepInside);
  const unfollow = app.on('tool', showCurrent);
  return {
    el,
    remove() {
      unfollow();
      observer.disconnect();
      window.removeEventListener('resize', keepInside);
      el.remove();
    },
  };
}

function smallButton(
  iconName: string,
  label: string,
  tip: string,
  onClick: () => unknown,
): HTMLButtonElement {
  const button = iconButton(iconName, label, onClick, { size: 12, className: 'small' });
  button.dataset.tip = tip;
  return button;
}

/**
 * Keeps the first occurrence of each id in the given order: pen, pen, gone, line becomes pen, line
 * if `gone` has no tool class. The lookup happens at the time of the call, so a tool registered
 * later doesn't appear in an open panel by itself.
 */
function knownTools(app: App, ids: readonly string[]): string[] {
  return [...new Set(ids)].filter(id => app.toolClasses.has(id));
}

function toolsToAdd(
  app: App,
  sections: ToolSections,
  present: readonly string[],
  add: (id: string) => void,
): MenuSpec[] {
  const menus = sections.map(section => ({
    label: section.label,
    submenu: knownTools(app, section.ids)
      .filter(id => !present.includes(id))
      .map(id => ({ label: app.toolClasses.get(id)!.label, run: () => add(id) })),
  }));
  // A section whose tools are all present is left out. If no section remains, a single disabled
  // entry explains the empty menu.
  const offered = menus.filter(menu => menu.submenu.length > 0);
  if (offered.length) return offered;
  return [{ label: 'Every tool is in this toolbar', enabled: false, run: () => {} }];
}
