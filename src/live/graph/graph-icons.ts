import { dot, type IconPart, line, ring } from '../../shell/ui/icon-parts';
import type { IconDrawing } from '../../shell/ui/icons';

const shade = (d: string, opacity: string): IconPart => [
  'path',
  { d, fill: 'currentColor', 'fill-opacity': opacity },
];
const AXES = line('M3.5 3.5v17h17');

/** Icons of the graph tools and the graph data window. */
export const GRAPH_ICONS: Readonly<Record<string, IconDrawing>> = {
  'tool-graph-column': [AXES, line('M7 20.5v-7h3v7M11.5 20.5v-13h3v13M16 20.5v-10h3v10')],
  'tool-graph-stacked-column': [AXES, line('M7 20.5v-10h4v10M7 16h4M14 20.5v-14h4v14M14 13h4')],
  'tool-graph-bar': [AXES, line('M3.5 5h9v3h-9M3.5 10h14v3h-14M3.5 15h6v3h-6')],
  'tool-graph-stacked-bar': [AXES, line('M3.5 5.5h14v4h-14M10 5.5v4M3.5 13h10v4h-10M8 13v4')],
  'tool-graph-line': [AXES, line('M7 15l5-6 6 3'), dot(7, 15), dot(12, 9), dot(18, 12)],
  'tool-graph-area': [AXES, shade('M3.5 20.5v-6l5-6 5 4 6-5v13z', '0.25')],
  'tool-graph-scatter': [AXES, dot(8, 15), dot(11, 9), dot(15, 13), dot(18, 6)],
  'tool-graph-pie': [ring(12, 12, 8.5), line('M12 3.5V12l7.5 4M12 12l-8 3')],
  'tool-graph-radar': [
    line('M12 3l9 6.5-3.5 10.5h-11L3 9.500z'),
    shade('M12 7.500l4.500 3.500-2 5h-5l-2-5z', '0.3'),
  ],
  'gd-import': [line('M12 3.5v11M8 11l4 4 4-4M4 15.5v5h16v-5')],
  'gd-transpose': [
    line('M3.5 3.5h7v7h-7zM13.5 13.5h7v7h-7z'),
    line('M14 5.5h2a3 3 0 0 1 3 3v2M17 8.5l2 2 2-2M10 18.5H8a3 3 0 0 1-3-3v-2M3 15.5l2-2 2 2'),
  ],
  'gd-switch-xy': [
    line('M4 8h16M17 5l3 3-3 3M20 16H4M7 13l-3 3 3 3M10.5 10.5l3 3M13.5 10.5l-3 3M17 13.5v-2'),
  ],
  'gd-revert': [line('M5 12a7.5 7.5 0 1 0 2.5-5.5L5 9M5 4.5V9h4.5')],
};
