import { declarePreferences, type RecentFileEntry } from '../../core/document/preferences';
import { buildElement } from '../ui/build-element';
import { icon } from '../ui/icons';
import { iconButton, selectField } from '../ui/small-controls';
import type { App } from './app';

/** An entry of the recent files on the start screen. */
export interface RecentFileView {
  name: string;
  path: string | null;
  kind: string;
  /** When the file was last used, as text. */
  when: string;
  /** Resolves to the address of a thumbnail. The list doesn't wait for it. */
  thumb?: Promise<string | null>;
  entry: RecentFileEntry;
}

declare module './app' {
  interface AppExtras {
    recentFiles?: () => Promise<RecentFileView[]>;
    openRecent?: (file: RecentFileView | RecentFileEntry) => unknown;
    removeRecent?: (file: RecentFileView | RecentFileEntry) => unknown;
  }
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    homeRecentView: 'grid' | 'list';
    homeRecentSort: 'recent' | 'name';
  }
}
declarePreferences({ homeRecentView: 'grid', homeRecentSort: 'recent' });

interface Order {
  sort: 'recent' | 'name';
  filter: string;
}

/** Returns the files whose names contain the filter, sorted by name or in the given order, latest first. */
function sortRecent(files: readonly RecentFileView[], { sort, filter }: Order): RecentFileView[] {
  const wanted = filter.trim().toLowerCase();
  const kept = files.filter(({ name }) => name.toLowerCase().includes(wanted));
  if (sort !== 'name') return kept;
  const { compare } = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
  return kept.sort((a, b) => compare(a.name, b.name));
}

/** Creates the list of recent files with its controls. `load` fetches and shows the files. */
export function recentFilesSection(app: App): { el: HTMLElement; load(): Promise<void> } {
  const { prefs } = app;
  let files: RecentFileView[] = [];
  const order: Order = { sort: prefs.get('homeRecentSort'), filter: '' };
  const list = buildElement(
    'div.file-list',
    { 'aria-label': 'Recent files' },
    note('Loading recent files...'),
  );

  const render = () => {
    const shown = sortRecent(files, order);
    const empty = files.length ? 'No recent files match the filter.' : 'Files you open or save appear here.';
    if (shown.length) list.setAttribute('role', 'list');
    else list.removeAttribute('role');
    list.replaceChildren(...(shown.length ? shown.map(file => cell(app, file, drop)) : [note(empty)]));
  };
  const drop = async (file: RecentFileView) => {
    await app.removeRecent?.(file);
    files = files.filter(each => each !== file);
    render();
  };

  const tools = recentTools(app, list, order, render);
  const load = async () => {
    try {
      files = (await app.recentFiles?.()) ?? [];
    } catch {
      tools.hidden = true;
      list.replaceChildren(note('Recent files are unavailable right now.'));
      return;
    }
    tools.hidden = !files.length;
    render();
  };
  const heading = buildElement(
    'div.home-heading',
    buildElement('h3', { id: 'home-recent' }, 'Recent'),
    tools,
  );
  return { el: buildElement('section.home-section', heading, list), load };
}

function recentTools(app: App, list: HTMLElement, order: Order, render: () => void): HTMLElement {
  const { prefs } = app;
  const filter = buildElement('input', {
    type: 'search',
    placeholder: 'Filter recent files',
    'aria-label': 'Filter recent files',
    autocomplete: 'off',
    spellcheck: 'false',
    oninput: () => {
      order.filter = filter.value;
      render();
    },
  });
  const sort = selectField(
    'Sort recent files',
    [
      { value: 'recent', label: 'Last opened' },
      { value: 'name', label: 'Name' },
    ],
    order.sort,
    value => {
      order.sort = value === 'name' ? 'name' : 'recent';
      prefs.set('homeRecentSort', order.sort);
      render();
    },
  );
  const views = { grid: viewButton('layout-grid', 'Thumbnails'), list: viewButton('menu', 'List') };
  const setView = (view: 'grid' | 'list') => {
    for (const [each, button] of Object.entries(views))
      button.setAttribute('aria-pressed', String(each === view));
    list.classList.toggle('as-list', view === 'list');
  };
  for (const view of ['grid', 'list'] as const)
    views[view].addEventListener('click', () => {
      prefs.set('homeRecentView', view);
      setView(view);
    });
  setView(prefs.get('homeRecentView'));
  const group = buildElement(
    'div.view-buttons',
    { role: 'group', 'aria-label': 'View' },
    views.grid,
    views.list,
  );
  return buildElement('div.recent-tools', filter, sort.el, group);
}

function viewButton(iconName: string, label: string): HTMLButtonElement {
  return iconButton(iconName, label, null, { pressed: false });
}

function cell(app: App, file: RecentFileView, drop: (file: RecentFileView) => unknown): HTMLElement {
  const remove = iconButton('x', `Remove ${file.name} from recent`, () => drop(file), { size: 14 });
  remove.dataset.tip = 'Remove from recent';
  const picture = buildElement('span.file-picture', icon('file', 24));
  file.thumb?.then(
    src => src && picture.replaceChildren(buildElement('img', { src, alt: '' })),
    () => {},
  );
  return buildElement(
    'div.recent-cell',
    { role: 'listitem' },
    buildElement(
      'button.file-card',
      { type: 'button', title: file.path || file.name, onclick: () => app.openRecent?.(file) },
      picture,
      buildElement('span.file-name', file.name),
      buildElement('span.file-details', file.when),
    ),
    app.removeRecent && remove,
  );
}

const note = (text: string) => buildElement('p.home-note', text);
