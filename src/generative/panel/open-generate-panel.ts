import type { App } from '../../shell/app/app';
import type { GenerateMode } from './generate-modes';
import type { GeneratePanel, GeneratePanelUse } from './generate-panel';

/** Opens the Generate panel in a mode and focuses the prompt. Returns null if the panel isn't docked. */
export async function openGeneratePanel(
  app: App,
  mode: GenerateMode = 'vectors',
  options: Omit<GeneratePanelUse, 'mode'> = {},
): Promise<GeneratePanel | null> {
  const docked = app.dock.panels.get('generate');
  if (!docked) return null;
  app.openPanel('generate');
  const panel = (await docked.loaded()) as GeneratePanel;
  panel.use({ ...options, mode });
  panel.focusPrompt();
  return panel;
}
