import type { App } from '../shell/app/app';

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

/** Whether the section about slices, and its command, have anything to be about. */
export const hasSlices = ({ commands }: App): boolean => !!commands.get('slice.make');
