import type { CommandRegistry } from '../../shell/commands/command-registry';

/** Returns the label of a command's step, without the name of the currently selected object. */
export function stepLabel(commands: CommandRegistry, id: string): string {
  return commands.label(id).replace(/( for)? ".*$|\.\.\.$|…$/, '');
}
