import type { App } from '../app/app';
import type { Panel, PanelClass } from '../panels/panel';
import { buildElement } from '../ui/build-element';
import type { Dock } from './chrome-types';
import './dock.css';

/** All panels as tabs; one is shown. */
export function createDock(app: App): Dock {
  const panels = new Map<string, Panel>();
  const tabs = new Map<string, HTMLButtonElement>();
  const tabList = buildElement('div.dock-tabs', { role: 'tablist', 'aria-label': 'Panels' });
  const body = buildElement('div.dock-body');
  let active = app.prefs.get('dockTab');
  let pending = false;

  const showTab = (id: string) => {
    if (!panels.has(id)) return;
    active = id;
    app.prefs.set('dockTab', id);
    for (const [each, panel] of panels) {
      tabs.get(each)!.setAttribute('aria-selected', String(each === id));
      tabs.get(each)!.tabIndex = each === id ? 0 : -1;
      panel.el.hidden = each !== id;
      if (each === id) panel.shown();
      else if (panel.visible) panel.hidden();
    }
  };

  const register = (PanelOfId: PanelClass) => {
    const panel = new PanelOfId(app);
    const { id, title } = PanelOfId;
    const tab = buildElement(
      `button#tab-${id}.dock-tab`,
      { type: 'button', role: 'tab', 'aria-controls': `tabpanel-${id}`, onclick: () => showTab(id) },
      title,
    );
    Object.assign(panel.el, { id: `tabpanel-${id}`, role: 'tabpanel', hidden: true });
    panel.el.setAttribute('aria-labelledby', tab.id);
    panels.set(id, panel);
    tabs.set(id, tab);
    tabList.append(tab);
    body.append(panel.el);
    return panel;
  };

  return {
    el: buildElement('aside.dock', { 'aria-label': 'Panels' }, tabList, body),
    panels,
    flyoutId: null,
    register,
    start: () => showTab(panels.has(active) ? active : ([...panels.keys()][0] ?? '')),
    showTab,
    openPanel: showTab,
    closeFlyout: () => {},
    isOpen: id => id === active,
    getLayout: () => ({ dock: [...panels.keys()], strip: [], active }),
    setLayout: layout => showTab(layout.active ?? active),
    update: () => {
      if (pending) return;
      pending = true;
      requestAnimationFrame(() => {
        pending = false;
        for (const panel of panels.values()) if (panel.visible) panel.update();
      });
    },
  };
}
