import { plug } from '../../base/plug';
import type { App } from '../../shell/app/app';
import { extraSections, lateSection } from '../../shell/panels/properties-section';
import './tool-settings';

/**
 * Installs the section of the Properties panel with the settings of the current tool. It is visible while
 * nothing is selected.
 */
export function installToolSettingsSection(app: App): void {
  app.own(
    plug(extraSections, {
      id: 'tool-settings',
      title: 'Tool',
      noSelection: true,
      toolSection: true,
      when: editor => !editor.hasSelection() && app.tool?.settings,
      build: lateSection(async () => (await import('./tool-settings-section')).toolSettingsSection),
    }),
  );
}
