/*
 * Builds the menu entries that open a style library. Whatever the source, an entry ends in the
 * same open callback with an id, a name and styles, so the caller doesn't need to know where a
 * library came from.
 */
import { loadOnce } from '../../base/load-once';
import type { Needs } from '../../core/document/definitions';
import { userLibraryMenu } from '../../files/libraries/user-libraries';
import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';
import type { GraphicStyle } from './graphic-styles';

/**
 * Imported when an entry first needs them, which keeps the style table and the file reader out of
 * the initial load.
 */
const builtIn = loadOnce(() => import('./style-libraries'));
const opening = loadOnce(() => import('./open-style-library'));

/** A collection of graphic styles outside of the document. */
export interface GraphicStyleLibrary {
  id: string;
  name: string;
  styles: readonly GraphicStyle[];
  /** The swatches, patterns and brushes used by the styles. */
  needs?: Needs;
}

/**
 * The constant assertion keeps the ids as literal types, from which BuiltInLibrary is derived. The
 * order is that of the menu.
 */
const BUILT_IN_LIBRARIES = [
  { id: 'shadows-glows', name: 'Shadows and Glows' },
  { id: 'buttons', name: 'Buttons' },
  { id: 'sketchy', name: 'Hand Drawn' },
  { id: 'outlines', name: 'Outlines' },
] as const;

export type BuiltInLibrary = (typeof BUILT_IN_LIBRARIES)[number]['id'];

/** Returns the menu of style libraries: built-in ones, those saved by the user, and files. */
export function graphicStyleLibraryMenu(
  app: App,
  open: (library: GraphicStyleLibrary) => unknown,
): MenuSpec[] {
  return [
    ...BUILT_IN_LIBRARIES.map(({ id, name }) => ({
      label: name,
      run: async () => {
        const { LIBRARY_STYLES } = await builtIn();
        return open({ id, name, styles: LIBRARY_STYLES[id] });
      },
    })),
    '-',
    {
      label: 'User Defined',
      submenu: userLibraryMenu(app, 'graphicStyles', async ({ id, name, items }) => {
        // Saved items go through the same checks as those of a file.
        const { readStyles } = await opening();
        return open({ id, name, ...readStyles(items) });
      }),
    },
    {
      label: 'Other Library...',
      run: async () => {
        const { openGraphicStyleLibraryFile } = await opening();
        const library = await openGraphicStyleLibraryFile(app);
        // The library is null if no file was chosen or it had no styles, and open isn't called
        // then.
        return library && open(library);
      },
    },
  ];
}
