import type { Command } from '../../shell/commands/command';

/** The commands of the Object menu that reshape, expand and tidy paths. */
export const PATH_COMMANDS: readonly Command[] = [];
