import { userLibraryMenu } from '../files/libraries/user-libraries';
import type { App } from '../shell/app/app';
import type { MenuSpec } from '../shell/commands/menu-types';
import { brushLibraries } from './brush-catalog';

/** Returns the id of a user library in the Brushes panel. */
export const userSourceId = (libraryId: string): string => `user:${libraryId}`;

/** Returns the menu of brush libraries, built-in ones first. */
export function brushLibrariesMenu(app: App, show: (sourceId: string) => unknown): MenuSpec[] {
  return [
    ...brushLibraries().map(({ id, name }) => ({ label: name, run: () => show(id) })),
    '-',
    {
      label: 'User Defined',
      submenu: userLibraryMenu(app, 'brushes', ({ id }) => show(userSourceId(id))),
    },
  ];
}
