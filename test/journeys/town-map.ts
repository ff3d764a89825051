/**
 * The map of a town as somebody else's program writes it: 10,000 paths in a few groups, their looks in a style sheet,
 * words in pieces, and what was left behind while drawing.
 */
export function townMap(): string {
  // The declaration must be the very first thing in the file, so nothing may come between the
  // backtick and it. Groups are painted in the order written: houses cover streets, and names lie
  // on top. Counted together, 8560 houses, 900 trees, 40 streets, 500 leftovers, the river and the
  // background make 10,002 shapes.
  return `<?xml version="1.0" encoding="UTF-8"?>
<svg id="Town" xmlns="http://www.w3.org/2000/svg" version="1.1" viewBox="0 0 1190.55 841.89">
  <!-- Generator: Town Planner 29.1, SVG Export Plug-In . SVG Version: 2.1 Build 19) -->
  <defs>
    <style>${STYLES}</style>
  </defs>
  <rect class="st0" width="1190.55" height="841.89"/>
${group('Water', river())}
${group('Parks', trees())}
${group('Streets', streets())}
${group('Houses', houses())}
${group('Construction_lines', leftovers())}
${group('Names', names())}
</svg>
`;
}

/**
 * Some classes get their look from several rules: st3 has its fill and stroke in one, isolation in
 * another and the miter limit in a third. A reader of the map has to merge them.
 */
const STYLES = `
      .st0 { fill: #f4efe4; }
      .st1 { fill: #9cc7dd; }
      .st2 { fill: #8fb573; }
      .st2, .st3 { isolation: isolate; }
      .st3 { fill: #d8b18a; stroke: #8c6a48; stroke-width: .25px; }
      .st3, .st4 { stroke-miterlimit: 10; }
      .st4 { fill: none; stroke: #fff; stroke-width: 3px; stroke-linecap: round; }
      .st5 { fill: none; }
      .st6 { font-family: Lato-Bold, Lato; font-size: 9px; font-weight: 700; fill: #3c2f22; }
      .st7 { font-family: HarbourSans-Regular, 'Harbour Sans'; font-size: 11px; fill: #3c2f22; }
      .st8 { letter-spacing: -.02em; }
      .st9 { letter-spacing: 0em; }
    `;

/**
 * 107 x 80 gives 8560 houses. The last column starts at 1175.5 at most and the last row at 559, so
 * the grid stays on the page and above the end of the streets at 590.
 */
const HOUSES = { columns: 107, rows: 80 };
/** Street names, with the place of the second letter. */
const NAMES = [
  ['Harbour Street', 6.62],
  ['Mill Lane', 8.19],
  ['Station Road', 4.65],
  ['Chruch Square', 5.86],
  ['Old Market', 7.02],
  ['Libary Walk', 4.47],
] as const;

const group = (id: string, lines: readonly string[]) =>
  `  <g id="${id}">\n${lines.map(line => `    ${line}`).join('\n')}\n  </g>`;

const list = <T>(length: number, make: (index: number) => T): T[] =>
  Array.from({ length }, (_, i) => make(i));

/** Numbers as short as exporters write them. */
const short = (value: number) => String(Math.round(value * 100) / 100).replace(/^(-?)0\./, '$1.');

/** A number from 0 to 1 that is the same each time. */
const scatter = (seed: number) => (Math.abs(Math.sin(seed * 12.9898 + 4.1414)) * 43758.5453) % 1;

/**
 * A list of one, as group expects lines. The last step goes from 690 up by 80 and meets the start
 * at 610.
 */
const river = () => [
  '<path class="st1" d="M0,610c180-60,330,70,560,20S930,520,1190.55,600v70c-240-70-390,20-620,60S180,640,0,690v-80Z"/>',
];

function trees(): string[] {
  return list(900, i => {
    // Shifting the seed by a fraction gives each tree separate values for x, y and radius. The
    // trees fill a strip from 740 to 835.
    const [x, y, r] = [scatter(i) * 1190, 740 + scatter(i + 0.5) * 95, 1.5 + scatter(i + 0.2) * 2].map(short);
    return `<circle class="st2" cx="${x}" cy="${y}" r="${r}"/>`;
  });
}

function streets(): string[] {
  // Rows lie 28 apart, from 14 to 546.
  const across = list(20, row => `<path class="st4" d="M0,${short(row * 28 + 14)}h1190.55"/>`);
  const down = list(
    20,
    column => `<line class="st4" x1="${short(column * 60 + 30)}" x2="${short(column * 60 + 24)}" y2="590"/>`,
  );
  return [...across, ...down];
}

function houses(): string[] {
  const { columns, rows } = HOUSES;
  return list(columns * rows, i => {
    const [left, top] = [8 + (i % columns) * 11 + scatter(i) * 1.5, 6 + Math.floor(i / columns) * 7];
    // A house is at most 9 wide and shifted by at most 1.5, which stays below the column step of
    // 11; at most 5 high, it also stays below the row step of 7. So houses never overlap.
    const [width, height] = [6 + scatter(i + 0.1) * 3, 3 + scatter(i + 0.2) * 2];
    const [x, y, w, h, yard] = [left, top, width, height, height / 3].map(short);
    if (i % 3) {
      // Added up from the unrounded numbers, because x and w are already strings and would be
      // joined instead.
      const [right, bottom] = [left + width, top + height].map(short);
      return `<polygon class="st3" points="${x} ${y} ${right} ${y} ${right} ${bottom} ${x} ${bottom}"/>`;
    }
    // Every third house has a corner cut out: the right 3 units keep the full height, the rest
    // ends a third higher.
    return `<path class="st3" d="M${x},${y}h${w}v${h}h-3v-${yard}H${x}Z"/>`;
  });
}

/** Shapes without a paint, and points without a line. */
function leftovers(): string[] {
  return list(500, i => {
    const place = `M${short(scatter(i) * 1190)},${short(scatter(i + 0.3) * 800)}`;
    // The first 300 are rectangles with neither fill nor stroke; the other 200 have a stroke but
    // consist of a single move.
    return i < 300 ? `<path class="st5" d="${place}h12v9h-12v-9Z"/>` : `<path class="st3" d="${place}"/>`;
  });
}

/** Street names, cut where letters are kerned, and a paragraph line by line. */
function names(): string[] {
  const streetNames = list(60, i => {
    const [name, x] = NAMES[i % NAMES.length];
    // Ten names to a row: number 13 stands in column 3 of row 1, at 396,144.
    const place = `translate(${short(60 + (i % 10) * 112)} ${short(60 + Math.floor(i / 10) * 84)})`;
    const first = `<tspan class="st8" x="0" y="0">${name[0]}</tspan>`;
    return `<text class="st6" transform="${place}">${first}<tspan class="st9" x="${x}" y="0">${name.slice(1)}</tspan></text>`;
  });
  const lines = [
    'Wellcome to our town! The ferry',
    'leaves from the old harbor at',
    'nine. Tickets are avaliable on board.',
  ];
  // Lines are 13.2 apart and joined without a space, so a reader that puts the paragraph together
  // must supply one between "ferry" and "leaves".
  const spans = lines.map((line, i) => `<tspan x="0" y="${short(i * 13.2)}">${line}</tspan>`).join('');
  return [...streetNames, `<text class="st7" transform="translate(40 760)">${spans}</text>`];
}
