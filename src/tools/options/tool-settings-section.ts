/*
 * Shows the settings of the current tool as controls and keeps the two in step. A refresh asks the
 * tool for its fields, rebuilds the controls if their make-up has changed and then writes the
 * values into them. A change by the user goes to the tool and ends in another refresh.
 */
import type { Tool } from '../../editing/gestures/tool';
import type { App } from '../../shell/app/app';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { type SettingControl, toolSettingControl } from './setting-control';

/** Creates the section with the settings of the current tool. */
export function toolSettingsSection(app: App): SectionContent {
  const el = buildElement('div.tool-settings');
  const controls = new Map<string, SettingControl>();
  let shown = '';

  const refresh = (): void => {
    const { tool } = app;
    const settings = tool?.settings?.();
    if (!tool || !settings) return;
    const heading = el.closest('.panel-section')?.querySelector('.section-title');
    if (heading) heading.textContent = (tool.constructor as typeof Tool).label;
    // Fields without a key can't be stored by `set`, so they get no control.
    const fields = settings.fields.flatMap(field => (field.key ? { ...field, key: field.key } : []));
    const unit = app.editor?.doc.root.units || 'pt';
    // The values aren't part of this text, so a new value keeps the elements and their focus,
    // while another tool, unit or list of options rebuilds them.
    const wanted = JSON.stringify([tool.id, unit, fields.map(({ key, options }) => [key, options])]);
    if (wanted !== shown) {
      shown = wanted;
      controls.clear();
      for (const field of fields) {
        const change = (value: unknown): void => {
          app.tool?.settings?.().set(field.key, value);
          // Show the value after it was limited to its range.
          refresh();
        };
        controls.set(field.key, toolSettingControl(field, unit, change));
      }
      el.replaceChildren(...Array.from(controls.values(), control => control.el));
    }
    for (const { key, value } of fields) controls.get(key)!.set(value);
  };
  return { el, refresh };
}
