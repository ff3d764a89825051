/** The names of the built-in libraries for menus. Their artwork is loaded when one is opened. */
export const LIBRARY_NAMES = [
  { id: 'arrows', name: 'Arrows' },
  { id: 'interface', name: 'Interface' },
  { id: 'nature', name: 'Nature' },
  { id: 'badges', name: 'Badges' },
  { id: 'weather', name: 'Weather' },
] as const;

export type BuiltInLibraryId = (typeof LIBRARY_NAMES)[number]['id'];
