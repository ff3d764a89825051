/*
 * Defines the commands for character and paragraph attributes and registers them in one go. Most
 * are built by the shared helpers, which read the attribute for the check mark and write it back
 * with an undo label. The two reset commands instead apply the default attributes as one patch,
 * without the style reference and the attributes that are kept.
 */
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../../core/document/node-defaults';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor } from '../../shell/commands/conditions';
import { getCharAttrs, setCharAttrs, setParaAttrs } from '../../type/attributes/type-attributes';
import {
  charChoiceCommands,
  charToggleCommand,
  paraChoiceCommands,
  paraToggleCommand,
} from './attribute-commands';

/** The language isn't part of the formatting, so it is kept. */
const { charStyle: _, language: _l, ...CHARACTER_RESET_ATTRS } = CHAR_DEFAULTS;
/** Tabs and lists are part of the content, so they are kept. */
const { paraStyle: _p, tabs: _t, list: _i, ...PARAGRAPH_RESET_ATTRS } = TEXT_PARA_DEFAULTS;

/**
 * All Caps and Small Caps write the same attribute, as do Superscript and Subscript. Turning on
 * one therefore replaces the other: with 'all' set, Small Caps writes 'small', and running it
 * again writes 'normal'.
 */
const COMMANDS: readonly Command[] = [
  charToggleCommand('type.allCaps', 'All Caps', 'caps', ['all', 'normal']),
  charToggleCommand('type.smallCaps', 'Small Caps', 'caps', ['small', 'normal']),
  charToggleCommand('type.superscript', 'Superscript', 'position', ['super', 'normal']),
  charToggleCommand('type.subscript', 'Subscript', 'position', ['sub', 'normal']),
  charToggleCommand('type.underline', 'Underline', 'underline', [true, false], 'Shift+Mod+U'),
  charToggleCommand('type.strikethrough', 'Strikethrough', 'strike', [true, false], 'Shift+Mod+/'),
  {
    id: 'type.fractionalWidths',
    label: 'Fractional Widths',
    enabled: hasEditor,
    // Anything but an explicit false counts as on, including a mixed or missing value. The toggle
    // helper would show those as off.
    checked: app => getCharAttrs(app)?.fractionalWidths !== false,
    run(app) {
      // Inverts what the check mark shows: false becomes true, while true, mixed and missing
      // become false.
      const fractionalWidths = getCharAttrs(app)?.fractionalWidths === false;
      setCharAttrs(app, { fractionalWidths }, { label: 'Fractional Widths' });
    },
  },
  charToggleCommand('type.noBreak', 'No Break', 'noBreak', [true, false]),
  ...charChoiceCommands(
    'type.kern',
    'kernMode',
    [
      { value: 'metrics', label: 'Auto Kerning' },
      { value: 'optical', label: 'Optical Kerning' },
      { value: 'none', label: 'No Automatic Kerning' },
    ],
    'Kerning',
  ),
  {
    id: 'type.character.reset',
    label: 'Reset Panel',
    enabled: hasEditor,
    run: app => setCharAttrs(app, CHARACTER_RESET_ATTRS, { label: 'Reset Character' }),
  },
  paraToggleCommand('type.hyphenate', 'Hyphenate', 'hyphenate'),
  ...paraChoiceCommands('type.composer', 'composer', [
    { value: 'single', label: 'Single-line Composer' },
    { value: 'every', label: 'Every-line Composer' },
  ]),
  paraToggleCommand('type.hangingPunctuation', 'Hanging Punctuation', 'hangingPunctuation'),
  {
    id: 'type.paragraph.reset',
    label: 'Reset Panel',
    enabled: hasEditor,
    // Tabs, lists and the paragraph style aren't in the patch, so this command doesn't set them.
    run: app => setParaAttrs(app, PARAGRAPH_RESET_ATTRS, { label: 'Reset Paragraph' }),
  },
];

/** Installs the commands of the Character and Paragraph panel menus. */
export function installCharacterCommands(app: App): void {
  app.commands.register(COMMANDS);
}
