import { freeName } from '../../core/document/definitions';
import type { App } from '../app/app';
import { editNamedListDialog } from '../panels/named-list-editor';
import { type CustomToolbar, customToolbars, FIRST_PLACE, PLACE_STEP } from './custom-toolbars';

/** Asks for a name and creates an empty toolbar. Resolves to its id, or to undefined if canceled. */
export async function newToolbar(app: App): Promise<string | undefined> {
  const offered = freeName('Toolbar', customToolbars(app));
  const values = await app.dialogs.form<{ name: string }>({
    title: 'New Toolbar',
    fields: [{ key: 'name', label: 'Name', type: 'text', value: offered }],
    okLabel: 'Create',
  });
  if (!values) return undefined;
  const list = customToolbars(app);
  const place = FIRST_PLACE + PLACE_STEP * list.length;
  const toolbar: CustomToolbar = {
    id: toolbarId(list.length),
    name: freeName(values.name.trim() || 'Toolbar', list),
    tools: [],
    visible: true,
    x: place,
    y: place,
    vertical: false,
  };
  store(app, [...list, toolbar]);
  const { el } = app.customToolbars!.strips.get(toolbar.id)!;
  el.querySelector<HTMLElement>('[aria-label="Add tool"]')?.focus();
  return toolbar.id;
}

/** Opens the dialog for renaming, duplicating, showing and deleting toolbars. */
export async function manageToolbars(app: App): Promise<void> {
  const edited = await editNamedListDialog<CustomToolbar>(app, {
    title: 'Manage Toolbars',
    items: customToolbars(app),
    label: 'Toolbars',
    empty: 'No toolbars yet. Use New Toolbar to make one.',
    fallback: 'Toolbar',
    detail: ({ tools }) => `${tools?.length ?? 0} tools`,
    duplicate: (toolbar, all) => ({
      ...toolbar,
      id: toolbarId(all.length),
      name: freeName(`${toolbar.name} copy`, all),
      x: (toolbar.x ?? FIRST_PLACE) + PLACE_STEP,
      y: (toolbar.y ?? FIRST_PLACE) + PLACE_STEP,
    }),
    checkbox: {
      label: 'Show toolbar',
      get: ({ visible }) => visible !== false,
      set: (toolbar, visible) => ({ ...toolbar, visible }),
    },
  });
  if (!edited) return;
  const named: CustomToolbar[] = [];
  for (const toolbar of edited) named.push({ ...toolbar, name: freeName(toolbar.name, named) });
  store(app, named);
}

/** Creates an id for a new toolbar. `count` is the number of existing ones. */
function toolbarId(count: number): string {
  return `tb-${Date.now().toString(36)}-${count}`;
}

function store(app: App, list: CustomToolbar[]): void {
  app.prefs.set('customToolbars', list);
  app.customToolbars!.sync();
}
