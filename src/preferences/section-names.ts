/** The built-in sections of the Preferences dialog. Each has its own command. */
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
