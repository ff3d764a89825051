/** The built-in libraries as menus list them; their drawings come when one is opened. */
export const LIBRARY_NAMES = [
  { id: 'arrows', name: 'Arrows' },
  { id: 'interface', name: 'Interface' },
  { id: 'nature', name: 'Nature' },
  { id: 'badges', name: 'Badges' },
  { id: 'weather', name: 'Weather' },
] as const;

export type BuiltInLibraryId = (typeof LIBRARY_NAMES)[number]['id'];
