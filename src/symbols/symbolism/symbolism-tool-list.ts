import type { ToolDescription } from '../../editing/gestures/lazy-tool';
import type { SymbolismToolKey } from './symbolism-options';

/** The symbolism tools, in the order of the tool bar and of their options. */
export const SYMBOLISM_TOOLS: readonly (ToolDescription & { key: SymbolismToolKey })[] = [
  {
    key: 'sprayer',
    id: 'symbol-sprayer',
    label: 'Symbol Sprayer Tool',
    shortcut: 'Shift+S',
    icon: 'tool-symbol-sprayer',
    hint: 'Drag to spray the current symbol | Alt+Drag to remove instances | [ ] change the brush size',
  },
  {
    key: 'shifter',
    id: 'symbol-shifter',
    label: 'Symbol Shifter Tool',
    icon: 'tool-symbol-shifter',
    hint: 'Drag to push instances along | Shift+Click brings an instance forward, Alt+Shift+Click sends it back',
  },
  {
    key: 'scruncher',
    id: 'symbol-scruncher',
    label: 'Symbol Scruncher Tool',
    icon: 'tool-symbol-scruncher',
    hint: 'Hold or drag to pull instances together | Alt to push them apart',
  },
  {
    key: 'sizer',
    id: 'symbol-sizer',
    label: 'Symbol Sizer Tool',
    icon: 'tool-symbol-sizer',
    hint: 'Hold or drag to enlarge instances | Alt to shrink them',
  },
  {
    key: 'spinner',
    id: 'symbol-spinner',
    label: 'Symbol Spinner Tool',
    icon: 'tool-symbol-spinner',
    hint: 'Drag to turn instances toward the drag direction',
  },
  {
    key: 'stainer',
    id: 'symbol-stainer',
    label: 'Symbol Stainer Tool',
    icon: 'tool-symbol-stainer',
    hint: 'Hold or drag to tint instances with the fill color | Alt to remove the tint',
  },
  {
    key: 'screener',
    id: 'symbol-screener',
    label: 'Symbol Screener Tool',
    icon: 'tool-symbol-screener',
    hint: 'Hold or drag to make instances more transparent | Alt to make them opaque again',
  },
  {
    key: 'styler',
    id: 'symbol-styler',
    label: 'Symbol Styler Tool',
    icon: 'tool-symbol-styler',
    hint: 'Hold or drag to apply the selected graphic style | Alt to remove it',
  },
];
