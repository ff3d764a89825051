import type { CommandRegistry } from '../../shell/commands/command-registry';

/** What a step is called that runs a command. Menus also name the object that is selected now: others will be. */
export function stepLabel(commands: CommandRegistry, id: string): string {
  return commands.label(id).replace(/( for)? ".*$|\.\.\.$|…$/, '');
}
