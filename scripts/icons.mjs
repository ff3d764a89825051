import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Only this script needs the icon set, so it isn't a dependency of the program. */
const SET = 'lucide-static@1.94.0';

/**
 * Generates the icons of the interface from the Lucide set, in src/shell/ui/icon-drawings/:
 * first-icons.generated.ts has those of the empty window, icon-set.generated.ts the others, which load later.
 * Run `node scripts/icons.mjs` after changing a table or the version of the set.
 */
const FIRST = `
  ellipsis ellipsis-vertical menu x plus chevron-down chevron-right chevron-left chevrons-left chevrons-right
  home monitor cloud-off folder-open panel-right rotate-cw palette swatches layout-grid square-dashed
`;
const SAME_NAME = `
  mouse-pointer-2 pen-tool pencil plus minus menu x check chevron-down chevron-right chevron-left chevron-up
  chevrons-left chevrons-right eye eye-off lock lock-open copy sun moon monitor file-plus folder-open save
  download upload image image-plus undo redo ellipsis ellipsis-vertical settings keyboard info user cloud
  cloud-off panel-right panel-left layers palette pipette rotate-cw rotate-ccw group ungroup link trash
  sliders-horizontal grip sparkles italic underline strikethrough text-align-center text-align-justify
  type frame crop ruler magnet layout-grid combine squares-unite squares-subtract squares-intersect
  squares-exclude square-dashed component paint-bucket droplet contrast blend file-image file-code file-text
  files clock pin maximize minimize fullscreen printer file-down search zoom-in zoom-out crosshair focus target
  arrow-left-right arrow-up-down move refresh-cw scaling spline wand message-square panels-top-left app-window
  users user-plus message-square-plus at-sign circle-check map-pin locate loader
  baseline case-sensitive case-upper case-lower superscript subscript whole-word type-outline pilcrow ratio scissors compass hexagon star square circle rectangle-horizontal
`;

const OTHER_NAMES = {
  unlink: 'link-broken',
  bold: 'letter-b',
  'letter-text': 'text-initial',
  home: 'house',
  share: 'share-2',
  help: 'circle-question-mark',
  logout: 'log-out',
  login: 'log-in',
  swatches: 'swatch-book',
  'align-left': 'align-start-vertical',
  'align-hcenter': 'align-center-vertical',
  'align-right': 'align-end-vertical',
  'align-top': 'align-start-horizontal',
  'align-vcenter': 'align-center-horizontal',
  'align-bottom': 'align-end-horizontal',
  'distribute-left': 'align-horizontal-distribute-start',
  'distribute-hcenter': 'align-horizontal-distribute-center',
  'distribute-right': 'align-horizontal-distribute-end',
  'distribute-top': 'align-vertical-distribute-start',
  'distribute-vcenter': 'align-vertical-distribute-center',
  'distribute-bottom': 'align-vertical-distribute-end',
  'distribute-hspace': 'align-horizontal-space-around',
  'distribute-vspace': 'align-vertical-space-around',
  'flip-h': 'carets-to-axis-dashed-vertical',
  'flip-v': 'carets-to-axis-dashed-horizontal',
  'bring-front': 'bring-to-front',
  'send-back': 'send-to-back',
  'text-align-left': 'text-align-start',
  'text-align-right': 'text-align-end',
  'justify-left': 'text-align-justify-start',
  'justify-center': 'text-align-justify-center',
  'justify-right': 'text-align-justify-end',
  'justify-all': 'text-align-justify',
  'list-bullets': 'list',
  'list-numbers': 'list-ordered',
  grid: 'grid-3x3',
  'panel-history': 'rotate-ccw-clock',
  'panel-document-info': 'file-chart-column',
  'panel-links': 'file-symlink',
  'panel-variables': 'variable',
  'link-missing': 'link-broken',
  images: 'images',
  'go-to': 'locate-fixed',
  'arrow-down-to-line': 'arrow-down-to-line',
  'refresh-cw-2': 'refresh-cw',
  camera: 'camera',
  'external-link': 'external-link',
  'step-back': 'step-back',
  'step-ahead': 'step-forward',
};

const nodes = fetchDrawings();
const names = {
  ...Object.fromEntries(
    SAME_NAME.trim()
      .split(/\s+/)
      .map(name => [name, name]),
  ),
  ...OTHER_NAMES,
};

const first = new Set(FIRST.trim().split(/\s+/));
write('first-icons', 'FIRST_ICONS', name => first.has(name));
write('icon-set', 'ICON_SET', name => !first.has(name));

function fetchDrawings() {
  const folder = mkdtempSync(join(tmpdir(), 'icons-'));
  try {
    const options = ['--prefix', folder, '--ignore-scripts', '--no-audit', '--no-fund'];
    execFileSync('npm', ['install', SET, ...options], { stdio: ['ignore', 'ignore', 'inherit'] });
    return JSON.parse(readFileSync(join(folder, 'node_modules/lucide-static/icon-nodes.json'), 'utf8'));
  } finally {
    rmSync(folder, { recursive: true });
  }
}

function write(file, table, isIn) {
  const rows = Object.entries(names)
    .filter(([name]) => isIn(name))
    .map(([name, source]) => {
      if (!nodes[source]) throw new Error(`The icon set has no drawing "${source}".`);
      return `  ${JSON.stringify(name)}: ${JSON.stringify(nodes[source])},`;
    });
  writeFileSync(
    `src/shell/ui/icon-drawings/${file}.generated.ts`,
    `// Made by scripts/icons.mjs from lucide-static (ISC license). Don't edit.
import type { IconDrawing } from '../icons';

export const ${table}: Readonly<Record<string, IconDrawing>> = {
${rows.join('\n')}
};
`,
  );
  console.log(`${rows.length} drawings in ${file}`);
}
