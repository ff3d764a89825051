import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../app/app';
import { type FloatingToolPanel, floatingToolPanel } from './floating-tool-panel';
import { toolsBySection } from './tool-layout';

/** A bar of tools that the user put together. */
export interface CustomToolbar {
  id: string;
  name: string;
  tools: string[];
  /** Absent counts as shown. */
  visible?: boolean;
  /** Pixels of the window. */
  x?: number;
  y?: number;
  vertical?: boolean;
}

/** The open bars. Whoever changes the stored records calls `sync`. */
export interface CustomToolbars {
  readonly strips: ReadonlyMap<string, FloatingToolPanel>;
  sync(): void;
  setVisible(id: string, visible: boolean): void;
}

declare module '../app/app' {
  interface AppExtras {
    customToolbars?: CustomToolbars;
  }
}
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    customToolbars: CustomToolbar[];
  }
}
declarePreferences({ customToolbars: [] });

/** Where the first bar opens, in pixels from the window's corner, and how far each further one from it. */
export const FIRST_PLACE = 120;
export const PLACE_STEP = 24;

export function customToolbars({ prefs }: App): readonly CustomToolbar[] {
  return prefs.get('customToolbars');
}

/** The id of a new record, given how many there are. */
export function toolbarId(count: number): string {
  return `tb-${Date.now().toString(36)}-${count}`;
}

/** A name that no bar of the list has: "Toolbar", "Toolbar 2", "Toolbar 3". */
export function uniqueToolbarName(base: string, list: readonly { name: string }[]): string {
  const taken = new Set(list.map(({ name }) => name));
  if (!taken.has(base)) return base;
  let n = 2;
  while (taken.has(`${base} ${n}`)) n++;
  return `${base} ${n}`;
}

/** Keeps one floating bar open for each record that is to be shown, and writes back what is changed on it. */
export function openCustomToolbars(app: App): CustomToolbars {
  const strips = new Map<string, FloatingToolPanel>();
  const change = (id: string, patch: Partial<CustomToolbar>): void => {
    app.prefs.set(
      'customToolbars',
      customToolbars(app).map(each => (each.id === id ? { ...each, ...patch } : each)),
    );
  };
  const close = (id: string): void => {
    strips.get(id)?.remove();
    strips.delete(id);
  };
  const open = ({ id, name, tools = [], x = FIRST_PLACE, y = FIRST_PLACE, vertical }: CustomToolbar) =>
    floatingToolPanel(app, {
      ids: tools,
      label: name,
      x,
      y,
      vertical,
      editable: true,
      sections: toolsBySection(app),
      onClose: () => setVisible(id, false),
      onChange: ({ ids, ...rest }) => change(id, ids ? { ...rest, tools: ids } : rest),
    });
  const sync = (): void => {
    const shown = customToolbars(app).filter(({ visible }) => visible !== false);
    for (const id of strips.keys()) if (!shown.some(each => each.id === id)) close(id);
    for (const toolbar of shown) {
      if (strips.get(toolbar.id)?.el.ariaLabel !== toolbar.name) close(toolbar.id);
      if (!strips.has(toolbar.id)) strips.set(toolbar.id, open(toolbar));
    }
  };
  const setVisible = (id: string, visible: boolean): void => {
    change(id, { visible });
    sync();
  };
  return { strips, sync, setVisible };
}
