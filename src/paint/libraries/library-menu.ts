import { loadOnce } from '../../base/load-once';
import { userLibraryMenu } from '../../files/libraries/user-libraries';
import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';
import type { SwatchLibrary } from './library-swatch';

declare module '../../shell/app/app' {
  interface AppExtras {
    /** Returns additional swatch libraries, which are fetched when opened. Features wrap this function. */
    extraSwatchLibraries?: () => readonly { name: string; fetch(): Promise<SwatchLibrary> }[];
  }
}

/** The names of the built-in libraries. Their swatches are loaded when one is opened. */
export const BUILTIN_LIBRARY_NAMES = {
  earth: 'Earth Tones',
  pastels: 'Pastels',
  neutrals: 'Neutrals',
  brights: 'Brights',
  skin: 'Skin Tones',
  metals: 'Metals',
} as const;

const builtIn = loadOnce(() => import('./built-in-libraries'));
const reading = loadOnce(() => import('./read-library-swatch'));
const files = loadOnce(() => import('./library-files'));

/** Returns the menu of swatch libraries: built-in ones, saved ones and files. */
export function swatchLibraryMenu(app: App, open: (library: SwatchLibrary) => unknown): MenuSpec[] {
  const saved = userLibraryMenu(app, 'swatches', async ({ id, name, items }) => {
    const { readLibrarySwatches } = await reading();
    return open({ id, name, swatches: readLibrarySwatches(items) });
  });
  return [
    ...Object.entries(BUILTIN_LIBRARY_NAMES).map(([id, label]) => ({
      label,
      run: async () => {
        const { BUILTIN_SWATCH_LIBRARIES } = await builtIn();
        return open(BUILTIN_SWATCH_LIBRARIES.find(library => library.id === id)!);
      },
    })),
    ...(app.extraSwatchLibraries?.() ?? []).map(({ name, fetch }) => ({
      label: name,
      run: async () => open(await fetch()),
    })),
    '-',
    { label: 'User Defined', submenu: saved },
    {
      label: 'Other Library...',
      run: async () => {
        const library = await (await files()).importSwatchLibrary(app);
        return library && open(library);
      },
    },
  ];
}
