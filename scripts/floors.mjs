import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, normalize, relative } from 'node:path';

/**
 * Holds the two rules of the house: a file imports from its own floor and from those below, be it code, types or
 * what loads on first use; and no files need each other's code in a circle.
 */
const FLOORS = [
  ['base/', 0],
  ['core/geometry/', 1],
  ['core/document/', 2],
  ['type/engine/', 3],
  ['type/fonts/', 3],
  ['type/hyphenation/', 3],
  ['typography/proofing/dictionary/', 3],
  ['paint/model/', 3],
  ['geometry/engine/', 3],
  ['color/icc/', 3],
  ['color/palettes/', 3],
  ['io/svg/primitives/', 3],
  ['io/foreign/raster/', 3],
  ['filters/pixel/', 3],
  ['live/mesh/', 3],
  ['effects/distort/', 3],
  ['brushes/model/', 3],
  ['brushes/generators/', 3],
  ['core/', 4],
  ['tools/base/', 5],
  ['tools/operations/', 5],
  ['shell/', 6],
  ['install.ts', 8],
  ['main.ts', 8],
  ['record-checks.ts', 8],
  ['', 7],
];

const SRC = 'src';
const IMPORT = /^\s*(?:import|export)\s+(?:[^'";]*?\sfrom\s+)?['"](\.[^'"]+)['"]/gm;
const LATE_IMPORT = /\bimport\(\s*['"](\.[^'"]+)['"]/g;

const files = readdirSync(SRC, { recursive: true })
  .map(name => String(name).replaceAll('\\', '/'))
  .filter(name => /\.ts$/.test(name) && !/\.(test|d)\.ts$/.test(name));
const known = new Set(files);
const floorOf = file => FLOORS.find(([prefix]) => file.startsWith(prefix))[1];

const imports = new Map(files.map(file => [file, importsOf(file)]));
const problems = [...brokenFloors(), ...cycles()];
for (const problem of problems) console.error(problem);
console.log(`floors: ${files.length} files, ${problems.length} problems`);
process.exit(problems.length ? 1 : 0);

/** The files that a file names, and among them those whose code has to run before its own. */
function importsOf(file) {
  const text = readFileSync(join(SRC, file), 'utf8').replace(/\/\*[\s\S]*?\*\//g, '');
  const found = { all: new Set(), code: new Set() };
  const add = (path, isCode) => {
    const target = relative(SRC, normalize(join(SRC, dirname(file), path)));
    const hit = [target, `${target}.ts`, `${target}/index.ts`].find(name => known.has(name));
    if (!hit) return;
    found.all.add(hit);
    if (isCode) found.code.add(hit);
  };
  for (const [statement, path] of text.matchAll(IMPORT)) add(path, !onlyTypes(statement));
  for (const [, path] of text.matchAll(LATE_IMPORT)) add(path, false);
  return found;
}

function onlyTypes(statement) {
  if (/^\s*(?:import|export)\s+type\b/.test(statement)) return true;
  const names = /^\s*(?:import|export)\s+\{([^}]*)\}/.exec(statement);
  return !!names && names[1].split(',').every(name => !name.trim() || /^\s*type\s/.test(name));
}

function brokenFloors() {
  return files.flatMap(file =>
    [...imports.get(file).all]
      .filter(target => floorOf(target) > floorOf(file))
      .map(target => `floor ${floorOf(file)} file ${file} imports ${target} of floor ${floorOf(target)}`),
  );
}

/** Depth-first search over the code that is needed at once; a file met again while it is still being visited closes a circle. */
function cycles() {
  const state = new Map();
  const found = [];
  const visit = (file, trail) => {
    if (state.get(file) === 'done') return;
    if (state.get(file) === 'open') {
      found.push(`import cycle: ${[...trail.slice(trail.indexOf(file)), file].join(' -> ')}`);
      return;
    }
    state.set(file, 'open');
    for (const target of imports.get(file).code) visit(target, [...trail, file]);
    state.set(file, 'done');
  };
  for (const file of files) visit(file, []);
  return found;
}
