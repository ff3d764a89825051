import type { Command } from '../../shell/commands/command';
import { ALIGN_COMMANDS } from './align-commands';
import { CLIPBOARD_COMMANDS } from './clipboard-commands';
import { ISOLATION_COMMANDS } from './isolation-commands';
import { OBJECT_COMMANDS } from './object-commands';
import { selectCommands } from './select-commands';
import { TRANSFORM_COMMANDS } from './transform-commands';

/** Returns the commands for artwork of any kind. */
export const editingCommands = (): Command[] => [
  ...CLIPBOARD_COMMANDS,
  ...TRANSFORM_COMMANDS,
  ...OBJECT_COMMANDS,
  ...ISOLATION_COMMANDS,
  ...selectCommands(),
  ...ALIGN_COMMANDS,
];
