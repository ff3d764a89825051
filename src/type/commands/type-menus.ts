import { fontList } from '../../engines/type/fonts/catalog';
import type { App } from '../../shell/app/app';
import type { MenuItem } from '../../shell/commands/menu-types';
import {
  applyFontFamily,
  FONT_SIZE_PRESETS,
  FONT_SIZE_RANGE,
  getCharAttrs,
  setCharAttrs,
} from '../attributes/type-attributes';

/** Returns one menu item per family. */
export function fontMenuItems(app: App): MenuItem[] {
  const current = getCharAttrs(app)?.fontFamily;
  return fontList().map(({ family }) => ({
    type: 'cmd',
    label: family,
    enabled: true,
    choice: true,
    checked: family === current,
    run: () => applyFontFamily(app, family),
  }));
}

export function sizeMenuItems(app: App): MenuItem[] {
  const current = getCharAttrs(app)?.fontSize;
  const presets = FONT_SIZE_PRESETS.map(
    (size): MenuItem => ({
      type: 'cmd',
      label: `${size} pt`,
      enabled: true,
      choice: true,
      checked: size === current,
      run: () => setFontSize(app, size),
    }),
  );
  const other = { label: 'Other...', enabled: true, checked: null, run: () => askFontSize(app) };
  return [...presets, { type: 'sep' }, { type: 'cmd', ...other }];
}

const setFontSize = (app: App, fontSize: number) => setCharAttrs(app, { fontSize }, { label: 'Font Size' });

async function askFontSize(app: App): Promise<void> {
  const current = getCharAttrs(app)?.fontSize;
  const [min, max] = FONT_SIZE_RANGE;
  const value = typeof current === 'number' ? current : 12;
  const values = await app.dialogs.form<{ size: number }>({
    title: 'Font Size',
    fields: [{ key: 'size', label: 'Size (pt)', type: 'number', value, min, max }],
  });
  if (values) setFontSize(app, values.size);
}
