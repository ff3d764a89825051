/*
 * Registers the character edit tool with its label, shortcut and hint, while the tool class itself
 * sits behind a dynamic import.
 */
import { artworkReady } from '../../base/artwork-modules';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import type { App } from '../../shell/app/app';

const CHARACTER_EDIT_TOOL = lazyTool(
  {
    id: 'character-edit',
    label: 'Character Edit Tool',
    shortcut: 'Shift+T',
    icon: 'tool-character-edit',
    hint: 'Click a character to select it | Drag it to move | Drag a corner to scale, the circle to rotate | Arrows nudge, Tab selects the next character',
    cursor: 'default',
  },
  async () => {
    // Both promises run in parallel, and a rejection of either one makes the whole load fail.
    const [{ CharacterEditTool }] = await Promise.all([import('./character-edit-tool'), artworkReady()]);
    return CharacterEditTool;
  },
);

export function installCharacterEdit(app: App): void {
  app.registerTool(CHARACTER_EDIT_TOOL);
}
