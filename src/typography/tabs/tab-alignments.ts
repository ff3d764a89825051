/*
 * Lists the tab alignments with their labels and icons, and registers the icons as a side effect
 * of being imported.
 */
import { line } from '../../shell/ui/icon-parts';
import { addIcons } from '../../shell/ui/icons';
import type { TabAlignment } from './tab-stops';

/**
 * The icon for left tabs isn't added below, but where the panel is installed.
 */
export const TAB_ALIGNMENTS: readonly { value: TabAlignment; label: string; short: string; icon: string }[] =
  [
    { value: 'left', label: 'Left-Justified Tab', short: 'Left', icon: 'tab-left' },
    { value: 'center', label: 'Center-Justified Tab', short: 'Center', icon: 'tab-center' },
    { value: 'right', label: 'Right-Justified Tab', short: 'Right', icon: 'tab-right' },
    { value: 'decimal', label: 'Decimal-Justified Tab', short: 'Decimal', icon: 'tab-decimal' },
  ];

/**
 * The centered arrow is shared; right tabs need their own, with the stem at 14 and the bar running
 * left.
 */
const ARROW = 'M12 5v14M8.5 15.5 12 19l3.5-3.5';

addIcons({
  'tab-center': [line(ARROW), line('M7 5h10')],
  'tab-right': [line('M14 5v14M10.5 15.5 14 19l3.5-3.5M14 5H5')],
  'tab-decimal': [line(ARROW), ['circle', { cx: '18', cy: '9', r: '1.5', fill: 'currentColor' }]],
  'tab-snap': [line('M3 8h18v9H3zM7.5 8v4M12 8v5.5M16.5 8v4')],
  'tab-magnet': [line('M3 4h18v5H3zM7.5 4v2.5M12 4v2.5M16.5 4v2.5M4 14h16M4 18h11')],
});
