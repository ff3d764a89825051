/*
 * Defines icons as data: each name maps to a list of SVG parts, which small helpers such as
 * `line`, `ring` and `box` create. All drawings share a grid about 24 units wide, so coordinates
 * can be compared between icons. Later parts are painted over earlier ones, which is why a fill
 * usually precedes its outline. Outlines used by several icons are constants, and changing one
 * changes all the icons built from it. The whole map is built once, when the module loads.
 */
import { box, dashed, dot, FILLED, filledPathElement, type IconPart, line, ring } from '../icon-parts';
import type { IconDrawing } from '../icons';

/**
 * A closed pointer: down the left side from (5, 3) to (5, 20), in to (9.7, 15.6), right to (16.8,
 * 15.6) and back to the tip. One selection icon only outlines it, the other also fills it. The
 * group selection icon has a smaller pointer of its own, to leave room for a plus sign.
 */
const ARROW = 'M5 3v17l4.7-4.4h7.1z';
/**
 * The large nib with its point at (3, 21). The slit runs from there to (9.4, 14.6), which is 1.4
 * units left of and below the ring's center at (10.8, 13.2). That is a distance of about 2, the
 * ring's radius, so the slit ends at the ring's edge. Moving the ring means changing the slit,
 * too.
 */
const NIB: IconPart[] = [
  line('M13.4 6.4 6.9 8.9a1.6 1.6 0 0 0-1 1.1L3 21l11-2.9a1.6 1.6 0 0 0 1.1-1l2.5-6.5'),
  line('M12.6 5.6 15.4 2.8l5.8 5.8-2.8 2.8z'),
  line('m3 21 6.4-6.4'),
  ring(10.8, 13.2, 2),
];
/**
 * A smaller nib for the pen variants, with the same point at (3, 21). It spans about x = 3 to 15.5
 * and y = 8.5 to 21, which leaves the upper right corner for a sign: the plus, for example,
 * occupies x = 15 to 21 and y = 3 to 9. The variants spread this array and append their sign.
 */
const SMALL_NIB: IconPart[] = [
  line('M10.5 8.5 6 10.2a1.4 1.4 0 0 0-.9 1L3 21l9.8-2.1a1.4 1.4 0 0 0 1-.9l1.7-4.5z'),
  line('m3 21 5.8-5.8'),
];
/**
 * A handle and a tip. The merge brush repeats the path of the tip as a filled shape, so both
 * copies must be changed together, or the fill no longer matches the outline.
 */
const BRUSH: IconPart[] = [
  line('M9.6 16.4 20.6 5.5a1.5 1.5 0 0 0-2.1-2.1L7.6 14.4'),
  line('M3 20.8c3.9.6 7.2-.7 7.2-3.6a3.3 3.3 0 0 0-6.5-.7c-.4 1.6.5 2.8-.7 4.3z'),
];
/**
 * Three strokes in one path: a bar at y = 4.5 from x = 5 to 19 with short ends pointing down, a
 * stem in the middle at x = 12, and a foot from x = 9 to 15. The icons for the other text tools
 * have smaller letters of their own, so a change here doesn't affect them.
 */
const LETTER_T = 'M5 7.5V4.5h14v3M12 4.5v15M9 19.5h6';

/* Two overlapping squares and the areas they form. */
const BACK_REST = 'M3 3h12v6H9v6H3z';
/**
 * The front square spans 9 to 21 in both directions, the back one 3 to 15. This is the front
 * square without the overlap, an L shape. It starts with an absolute move and is closed, as
 * `BACK_REST` is, so the two strings can be joined into one path, as the exclude icon does.
 */
const FRONT_REST = 'M15 9h6v12H9v-6h6z';
/**
 * The area common to both squares, 9 to 15 in both directions. Together with the two L shapes, it
 * covers the union without gaps or double areas. If a square is moved, all five paths have to be
 * adapted.
 */
const OVERLAP = 'M9 9h6v6H9z';
/**
 * The part of the back square's outline that lies outside the front square: from (15, 9) around
 * the upper left to (9, 15). It is left open on purpose of the drawing: closing it would add a
 * diagonal through the overlap. Icons dash it to hint at a removed area beside a solid shape.
 */
const BACK_EDGE = 'M15 9V3H3v12h6';
/**
 * The counterpart for the front square, with the same two end points, (15, 9) and (9, 15). Because
 * the edges meet only there, a dashed edge joins the solid outline of the other shape at its
 * corners and doesn't run over it.
 */
const FRONT_EDGE = 'M15 9h6v12H9v-6';

/** Icons for tools, paint types, drawing modes and settings that the general icon set lacks. */
export const PROGRAM_ICONS: Readonly<Record<string, IconDrawing>> = {
  // selecting
  'tool-selection': [line(ARROW)],
  'tool-direct-selection': [filledPathElement(ARROW), line(ARROW)],
  'tool-group-selection': [
    filledPathElement('M4 3v12.4l3.5-3.3h5.3z'),
    line('M4 3v12.4l3.5-3.3h5.3z'),
    line('M18 14.5v7M14.5 18h7'),
  ],
  'tool-lasso': [
    ['ellipse', { cx: '12.5', cy: '9', rx: '8.5', ry: '6' }],
    ring(7, 16, 1.8),
    line('M7 17.8c.1 1.6-.6 3-2 3.7'),
  ],
  'tool-magic-wand': [line('M3.5 20.5 14 10'), line('M17 2.5v3M17 8.5v3M12.5 7h3M18.5 7h3')],

  // drawing
  'tool-pen': NIB,
  'tool-add-anchor': [...SMALL_NIB, line('M18 3v6M15 6h6')],
  'tool-delete-anchor': [...SMALL_NIB, line('M15 6h6')],
  'tool-anchor-point': [...SMALL_NIB, line('m14.5 8 3.5-4.5L21.5 8')],
  'tool-curvature': [
    ring(4, 19, 2),
    ring(20, 19, 2),
    ring(12, 5.5, 2),
    line('M4.7 17.1c.9-5 2.7-8.9 5.5-10.6M13.8 6.5c2.8 1.7 4.6 5.6 5.5 10.6'),
  ],
  'tool-rectangle': [box(3, 5, 18, 14)],
  'tool-rounded-rectangle': [box(3, 5, 18, 14, { rx: '5' })],
  'tool-ellipse': [['ellipse', { cx: '12', cy: '12', rx: '9.5', ry: '7.5' }]],
  'tool-polygon': [line('M7.5 4.2h9L21 12l-4.5 7.8h-9L3 12z')],
  'tool-star': [line('m12 3 2.7 6 6.3.7-4.7 4.3 1.3 6.4-5.6-3.2-5.6 3.2 1.3-6.4L3 9.7 9.3 9z')],
  'tool-line': [line('M4 20 20 4')],
  'tool-arc': [line('M4 4c0 8.8 7.2 16 16 16')],
  'tool-spiral': [line('M11 12a2 2 0 0 1 4 0 4 4 0 0 1-8 0 6 6 0 0 1 12 0 8 8 0 0 1-16 0')],
  'tool-rect-grid': [box(3, 3, 18), line('M9 3v18M15 3v18M3 9h18M3 15h18')],
  'tool-polar-grid': [ring(12, 12, 9), ring(12, 12, 4), line('M12 3v18M3 12h18')],
  'tool-pencil': [
    line('m3.5 20.5 1.2-4.9L16.3 4a2.1 2.1 0 0 1 3 0l.7.7a2.1 2.1 0 0 1 0 3L8.4 19.3z'),
    line('m14 6.3 3.7 3.7'),
  ],
  'tool-paintbrush': BRUSH,
  'tool-merge-brush': [
    ...BRUSH,
    filledPathElement('M3 20.8c3.9.6 7.2-.7 7.2-3.6a3.3 3.3 0 0 0-6.5-.7c-.4 1.6.5 2.8-.7 4.3z'),
    line('M16 19.5h3.5', '4'),
  ],
  'tool-smooth': [
    line('m8.5 13 .9-3.5 6.4-6.3a1.6 1.6 0 0 1 2.3 0l.3.3a1.6 1.6 0 0 1 0 2.3l-6.4 6.3z'),
    line('M3 19.5c3-3.6 6 3 9 0s6-3 9 0'),
  ],
  'tool-path-eraser': [
    line('m9.3 13.8-2.1-2.1a1.4 1.4 0 0 1 0-2l5.5-5.5a1.4 1.4 0 0 1 2 0l3 3a1.4 1.4 0 0 1 0 2l-4.6 4.6z'),
    line('m9.9 7 5 5'),
    line('M3 19.5h6'),
    dashed('M11.5 19.5h10'),
  ],
  'tool-join': [line('M4 20.5 9.8 9.9M20 20.5 14.2 9.9'), dot(12, 6, 2.75)],
  'tool-eraser': [
    line('m8.7 20-5-5a1.9 1.9 0 0 1 0-2.7l8.7-8.7a1.9 1.9 0 0 1 2.7 0l5.3 5.3a1.9 1.9 0 0 1 0 2.7L12 20z'),
    line('m8 8 8 8M8.7 20H21'),
  ],
  'tool-scissors': [ring(6.5, 18, 3), ring(17.5, 18, 3), line('M8.3 15.5 16.5 3M15.7 15.5 7.5 3')],
  'tool-knife': [
    line('M21 3c-2 6.2-6.2 10.9-11.6 13.6l-2-2z'),
    line('m7.4 14.6 2 2-3.8 3.8a1.4 1.4 0 0 1-2-2z'),
  ],

  // changing
  'tool-rotate': [line('M4.5 9A8 8 0 1 1 4 12.5M4 3.5V9h5.5'), dot(12, 12, 1.5)],
  'tool-reflect': [filledPathElement('M9 5v14H2.5z'), line('M9 5v14H2.5zM15 5v14h6.5z'), dashed('M12 2v20')],
  'tool-scale': [box(3, 13, 8), line('M14.5 3.5h6v6M20.5 3.5 13 11')],
  'tool-shear': [line('M8.5 5H21l-5.5 14H3z')],
  'tool-reshape': [
    line('M2.5 20c3.8 0 4.2-8.5 9.5-8.5s5.7 8.5 9.5 8.5'),
    line('M12 8.5V3M9.5 5.3 12 2.8l2.5 2.5'),
    box(10, 9.5, 4, 4, FILLED),
  ],
  'tool-free-transform': [
    box(5, 5, 14),
    box(3, 3, 4, 4, FILLED),
    box(17, 3, 4, 4, FILLED),
    box(3, 17, 4, 4, FILLED),
    box(17, 17, 4, 4, FILLED),
  ],
  'tool-width': [
    line('M2 14.5c6 0 7-8.5 13.5-8.5 4 0 6.5 2.7 6.5 6s-2.5 6-6.5 6C10.5 18 8 14.5 2 14.5z'),
    line('M15.5 6v12'),
    dot(15.5, 6, 2),
    dot(15.5, 18, 2),
  ],
  'tool-shape-builder': [
    ring(8.5, 12, 6),
    ring(15.5, 12, 6),
    filledPathElement('M12 7.1a6 6 0 0 1 0 9.8 6 6 0 0 1 0-9.8z'),
  ],

  // color and measuring
  'tool-gradient': [box(3, 3, 18), line('m9 15 5.3-5.3'), dot(8, 16, 2.5), ring(15.8, 8.2, 2)],
  'tool-eyedropper': [
    line('M12.8 7.2 4.6 15.4a2 2 0 0 0-.6 1.4V20h3.2a2 2 0 0 0 1.4-.6l8.2-8.2'),
    line('m11 5.4 7.6 7.6'),
    line('m14 8.4 3.4-4.2a2.4 2.4 0 1 1 3.4 3.4l-4.2 3.4'),
  ],
  'tool-measure': [box(2, 7.5, 20, 9, { rx: '1' }), line('M6 7.5v3M10 7.5v4.5M14 7.5v3M18 7.5v4.5')],
  'tool-blend': [box(3, 13.5, 7.5), ring(17.25, 6.75, 3.75), dot(11.3, 10.7, 1.1), dot(14, 13.4, 1.1)],
  'tool-mesh': [box(3, 3, 18), line('M12 3c-3.5 6 3.5 12 0 18M3 12c6-3.5 12 3.5 18 0'), dot(12, 12, 2.25)],

  // the page and the view
  'tool-artboard': [
    box(6.5, 6.5, 11),
    line('M6.5 2.5v1M17.5 2.5v1M6.5 20.5v1M17.5 20.5v1M2.5 6.5h1M2.5 17.5h1M20.5 6.5h1M20.5 17.5h1'),
  ],
  'tool-slice': [box(3, 3, 18), dashed('M3 14h18M13 3v11')],
  'tool-hand': [
    line(
      'M7 13V6.2a1.6 1.6 0 0 1 3.2 0v4.3M10.2 10.5V4.3a1.6 1.6 0 0 1 3.2 0v6.2M13.4 10.5V5.6a1.6 1.6 0 0 1 3.2 0V11',
    ),
    line(
      'M16.6 8.6a1.6 1.6 0 0 1 3.2 0v6a7 7 0 0 1-7 7c-3 0-4.9-1.1-6.3-3.2l-3-4.6a1.6 1.6 0 0 1 2.5-1.9L7 13.2',
    ),
  ],
  'tool-rotate-view': [
    box(8, 8, 8),
    line('M12 3a9 9 0 0 1 9 9M18.2 9.5 21 12.2l2-3M12 21a9 9 0 0 1-9-9M5.8 14.5 3 11.8l-2 3'),
  ],
  'tool-print-tiling': [line('M5 2.5h10l4 4v15H5zM15 2.5v4h4'), dashed('M5 13.5h14M12 8v13.5')],
  'tool-zoom': [ring(10.5, 10.5, 7.5), line('m16 16 5 5')],

  // text
  'tool-type': [line(LETTER_T)],
  'tool-area-type': [box(3, 3, 18), line('M8 9.5V8h8v1.5M12 8v8.5')],
  'tool-type-on-path': [line('M7.5 5V3.5h9V5M12 3.5v9M10.3 12.5h3.4'), line('M2.5 20.5c5-5.5 14-5.5 19 0')],
  'tool-vertical-type': [
    line('M10 7V4.5h11V7M15.5 4.5v15M13.3 19.5h4.4'),
    line('M5 4v15M2.5 16.5 5 19l2.5-2.5'),
  ],
  'tool-vertical-area-type': [
    box(3, 3, 18),
    line('M7.5 9V7.5h6V9M10.5 7.5v6M17 8v8M15.5 14.5 17 16l1.5-1.5'),
  ],
  'tool-vertical-type-on-path': [
    line('M11 4.5V3h8v1.5M15 3v7M13.5 13.5h3M15 13.5V20'),
    line('M7 2.5c-5.5 5-5.5 14 0 19'),
  ],
  'tool-character-edit': [line('M8.5 10V8.5h7V10M12 8.5v7.5'), dashed('M4 4h16v16H4z'), dot(20, 4, 2.5)],

  // objects
  'tool-symbol-sprayer': [
    box(10, 10, 9, 11, { rx: '1.5' }),
    line('M12.5 10V6.5h4V10'),
    line('M8 4.5h.01M3.5 3h.01M3.5 7h.01M8 8.5h.01M3.5 11h.01', '2.25'),
  ],
  'tool-graph': [line('M3.5 3.5v17h17'), line('M8.5 16.5v-4M13 16.5v-9M17.5 16.5v-6')],

  // fill and stroke
  'swap-fill-stroke': [
    line('M4 12.5V8.5a2 2 0 0 1 2-2h13M16 3.5l3 3-3 3'),
    line('M20 11.5v4a2 2 0 0 1-2 2H5M8 14.5l-3 3 3 3'),
  ],
  'default-fill-stroke': [
    box(9.5, 9.5, 11.5),
    box(15, 15, 2, 2, { 'stroke-width': '1.5' }),
    box(2, 2, 11, 11, FILLED),
  ],
  'paint-none': [box(4, 4, 16), ['path', { d: 'M4.5 19.5 19.5 4.5', stroke: '#e5484d' }]],
  'paint-color': [box(3, 3, 18, 18, { ...FILLED, rx: '1' })],
  'paint-gradient': [box(4, 4, 16), filledPathElement('M4 4h5v16H4z'), line('M12.5 4v16M16.5 4v16', '1.25')],

  // modes
  'draw-normal': [box(4, 4, 16), dot(12, 12, 3.5)],
  'draw-behind': [box(8, 8, 13), dot(8, 8, 5)],
  'draw-inside': [
    dashed('M8 8h13v13H8z'),
    filledPathElement('M8 8h5a5 5 0 0 1-5 5z'),
    line('M8 13a5 5 0 1 1 5-5', '1.25'),
  ],
  'screen-mode': [box(3, 4, 18, 16, { rx: '1.5' }), line('M13.5 8H17v3.5M10.5 16H7v-3.5')],
  isolation: [dashed('M4 4h16v16H4z'), box(9, 9, 6, 6, FILLED)],
  'ref-point': [box(4, 4, 16), dot(12, 12, 2.25)],

  // combining shapes
  'pathfinder-unite': [filledPathElement('M3 3h12v6h6v12H9v-6H3z'), line('M3 3h12v6h6v12H9v-6H3z')],
  'pathfinder-minus-front': [filledPathElement(BACK_REST), line(BACK_REST), dashed(FRONT_EDGE)],
  'pathfinder-intersect': [filledPathElement(OVERLAP), line(OVERLAP), dashed(BACK_EDGE), dashed(FRONT_EDGE)],
  'pathfinder-exclude': [filledPathElement(BACK_REST + FRONT_REST), line(BACK_REST + FRONT_REST)],
  'pathfinder-divide': [
    filledPathElement('M2 2h13.5v5.5h-8v8H2z'),
    filledPathElement('M9.5 9.5h5v5h-5z'),
    filledPathElement('M16.5 8.5H22V22H8.5v-5.5h8z'),
  ],
  'pathfinder-trim': [filledPathElement('M2 2h13.5v5.5h-8v8H2z'), filledPathElement('M9.5 9.5H22V22H9.5z')],
  'pathfinder-merge': [
    filledPathElement(
      'M2 2h13.5v6.5H22V22H8.5v-6.5H2zM8.5 8.5v1.5h1.5v-1.5zM11.5 8.5v1.5h1.5v-1.5zM8.5 11.5v1.5h1.5v-1.5z',
    ),
  ],
  'pathfinder-crop': [filledPathElement(OVERLAP), dashed(BACK_EDGE), box(9, 9, 12)],
  'pathfinder-outline': [box(3, 3, 12), box(9, 9, 12)],
  'pathfinder-minus-back': [filledPathElement(FRONT_REST), line(FRONT_REST), dashed(BACK_EDGE)],

  // stroke settings
  'stroke-cap-butt': [filledPathElement('M2 8h12v8H2z'), line('M14 4v16', '1.25')],
  'stroke-cap-round': [filledPathElement('M2 8h12a4 4 0 0 1 0 8H2z'), line('M14 4v3M14 17v3', '1.25')],
  'stroke-cap-square': [filledPathElement('M2 8h16v8H2z'), line('M14 4v3M14 17v3', '1.25')],
  'stroke-join-miter': [corner('miter')],
  'stroke-join-round': [corner('round')],
  'stroke-join-bevel': [corner('bevel')],
  'stroke-align-center': [
    box(5, 5, 14, 14, { 'stroke-width': '4', 'stroke-linejoin': 'miter' }),
    box(5, 5, 14, 14, { 'stroke-width': '1', 'stroke-linejoin': 'miter', stroke: 'var(--surface, #ffffff)' }),
  ],
  'stroke-align-inside': [
    box(3, 3, 18, 18, { 'stroke-width': '1', 'stroke-linejoin': 'miter' }),
    box(7, 7, 10, 10, { 'stroke-width': '4', 'stroke-linejoin': 'miter' }),
  ],
  'stroke-align-outside': [
    box(4, 4, 16, 16, { 'stroke-width': '4', 'stroke-linejoin': 'miter' }),
    box(8.5, 8.5, 7, 7, { 'stroke-width': '1', 'stroke-linejoin': 'miter' }),
  ],
};

/**
 * Draws the same thick right angle for each of the three join icons, so that only the corner
 * differs. `PROGRAM_ICONS` calls this while the module loads, above the declaration. That works
 * because function declarations are hoisted; an arrow function in a constant would throw a
 * ReferenceError there.
 */
function corner(join: string): IconPart {
  // The stroke is 5 wide around x = 6.5 and y = 6.5, so it covers 4 to 9 on each arm, and a
  // mitered corner comes to a point at (4, 4). The butt cap ends the arms exactly at 21; a square
  // or round cap would extend them by half the width, to 23.5.
  return [
    'path',
    { d: 'M6.5 21V6.5H21', 'stroke-width': '5', 'stroke-linejoin': join, 'stroke-linecap': 'butt' },
  ];
}
