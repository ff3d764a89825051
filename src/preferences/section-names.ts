/** The built-in sections of the Preferences dialog, each of which has a command of its own. */
export const PREFERENCE_SECTION_NAMES = {
  general: 'General',
  selection: 'Selection & Anchor Display',
  type: 'Type',
  units: 'Units',
  guides: 'Guides & Grid',
  alignment: 'Alignment Guides',
  slices: 'Slices',
  ui: 'User Interface',
  performance: 'Performance',
  files: 'File Handling',
} as const;
