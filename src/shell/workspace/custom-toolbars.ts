import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../app/app';
import { type FloatingToolPanel, floatingToolPanel } from './floating-tool-panel';
import { toolsBySection } from './tool-layout';

/** A toolbar that the user has created. */
export interface CustomToolbar {
  id: string;
  name: string;
  tools: string[];
  /** Defaults to true. */
  visible?: boolean;
  /** In window coordinates. */
  x?: number;
  y?: number;
  vertical?: boolean;
}

/** The open custom toolbars. Call `sync` after changing the stored records. */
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

/** The window position of the first toolbar, and the offset of each further one, in pixels. */
export const FIRST_PLACE = 120;
export const PLACE_STEP = 24;

export function customToolbars({ prefs }: App): readonly CustomToolbar[] {
  return prefs.get('customToolbars');
}

/** Opens a floating toolbar for each visible record and stores the user's changes to it. */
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
