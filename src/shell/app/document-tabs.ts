import { zoomText } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import { displayName } from '../../core/live/display-name';
import { shortcutDisplay } from '../commands/shortcuts';
import { buildElement } from '../ui/build-element';
import { icon } from '../ui/icons';
import type { App } from './app';

interface Tab {
  el: HTMLElement;
  button: HTMLButtonElement;
  close: HTMLButtonElement;
}

/** Each document keeps its tab element, so that a refresh doesn't lose focus or pointer events. */
const tabs = new WeakMap<Editor, Tab>();

/** Updates the document tabs and the window title. */
export function renderTabs(app: App): void {
  const { tabsEl, editors, editor: active } = app;
  let changed = false;
  const elements = editors.map(editor => {
    const tab = tabs.get(editor) ?? makeTab(app, editor);
    changed = updateTab(tab, editor, editor === active) || changed;
    return tab.el;
  });
  if (elements.length !== tabsEl.children.length || elements.some((el, i) => tabsEl.children[i] !== el))
    tabsEl.replaceChildren(...elements);
  tabsEl.hidden = !editors.length;
  // Scrolling forces a layout, so it is skipped if the tab is unchanged.
  if (active && changed) scrollIntoStrip(tabsEl, tabs.get(active)!.el);
  document.title = active ? `${active.name}${star(active)} - Tessary` : 'Tessary';
}

/** Keeps the active tab visible when the tab bar is resized. */
export function keepTabInView(app: App): void {
  const observer = new ResizeObserver(() => {
    const active = app.editor && tabs.get(app.editor);
    if (active) scrollIntoStrip(app.tabsEl, active.el);
  });
  observer.observe(app.tabsEl);
  app.own(() => observer.disconnect());
}

/** Shows the path of the isolated object and a button to exit isolation mode. */
export function renderIsolationBar(app: App): void {
  const { isolationBar, editor } = app;
  isolationBar.hidden = !editor?.isolation;
  if (!editor?.isolation) return;
  const node = editor.doc.get(editor.isolation);
  const layer = editor.doc.layerOf(editor.isolation);
  const path = [layer?.name || 'Layer', node ? displayName(node) : '<Group>'];
  isolationBar.lastElementChild!.textContent = path.slice(layer === node ? 1 : 0).join(' › ');
}

function makeTab(app: App, editor: Editor): Tab {
  const close = buildElement(
    'button.tab-close',
    {
      type: 'button',
      'data-tip': `Close (${shortcutDisplay('Mod+W')})`,
      onclick: () => app.closeDocument(editor),
    },
    icon('x', 14),
  );
  const button = buildElement('button.tab-button', { type: 'button', onclick: () => app.activate(editor) });
  const tab = { el: buildElement('div.tab', close, button), button, close };
  tabs.set(editor, tab);
  return tab;
}

/** Returns true if the visible state of the tab has changed. */
function updateTab({ el, button, close }: Tab, editor: Editor, active: boolean): boolean {
  const mode = editor.doc.root.colorMode === 'CMYK' ? 'CMYK' : 'RGB';
  const view = editor.viewOptions.mode === 'outline' ? 'Outline' : 'Preview';
  const text = `${editor.title}${star(editor)} @ ${zoomText(editor.view.zoom)} (${mode}/${view})`;
  const changed = button.textContent !== text || el.classList.contains('active') !== active;
  if (button.textContent !== text) button.textContent = button.title = text;
  close.setAttribute('aria-label', `Close ${editor.title}`);
  el.classList.toggle('active', active);
  if (active) button.setAttribute('aria-current', 'true');
  else button.removeAttribute('aria-current');
  return changed;
}

const star = (editor: Editor) => (editor.doc.dirty ? '*' : '');

/** Scrolls only as far as needed to make the tab fully visible. */
function scrollIntoStrip(strip: HTMLElement, tab: HTMLElement): void {
  if (strip.scrollWidth <= strip.clientWidth) return;
  const [left, right] = [
    tab.offsetLeft - strip.offsetLeft,
    tab.offsetLeft - strip.offsetLeft + tab.offsetWidth,
  ];
  if (left < strip.scrollLeft) strip.scrollLeft = left;
  else if (right > strip.scrollLeft + strip.clientWidth) strip.scrollLeft = right - strip.clientWidth;
}
