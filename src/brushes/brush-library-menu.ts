import { userLibraryMenu } from '../files/libraries/user-libraries';
import type { App } from '../shell/app/app';
import type { MenuSpec } from '../shell/commands/menu-types';
import { brushLibraries } from './brush-catalog';

/** The id under which the Brushes panel shows a library that the user has saved. */
export const userSourceId = (libraryId: string): string => `user:${libraryId}`;

/** All libraries of brushes: those of the program and those that the user has saved. */
export function brushLibraryMenu(app: App, show: (sourceId: string) => unknown): MenuSpec[] {
  return [
    ...brushLibraries().map(({ id, name }) => ({ label: name, run: () => show(id) })),
    '-',
    {
      label: 'User Defined',
      submenu: userLibraryMenu(app, 'brushes', ({ id }) => show(userSourceId(id))),
    },
  ];
}
