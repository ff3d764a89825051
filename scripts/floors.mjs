import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, normalize, relative } from 'node:path';

/**
 * The layers ("floors") of the source code, from the bottom up. A file may import only from its own floor and
 * those below, including types and lazy imports. Folders on the same floor must not import each other in a
 * cycle, and neither must files. Add new folders here first.
 */
const FLOORS = [
  ['base'],
  ['core/geometry'],
  ['core/document'],
  // Each folder is an independent engine that works on plain records and numbers.
  ['engines/*'],
  ['core'],
  ['editing'],
  ['shell'],
  // Features.
  ['raster', 'files', 'io', 'preferences'],
  ['tools', 'geometry'],
  ['paint', 'type', 'effects', 'filters', 'brushes', 'live', 'symbols', 'pictures'],
  ['layers', 'arrangement', 'selecting', 'typography', 'taskbar'],
  ['color', 'output'],
  ['automation', 'libraries', 'collab', 'generative'],
  ['install.ts', 'install-first.ts', 'install-later.ts', 'record-checks.ts', 'main.ts'],
];

const SRC = 'src';
const IMPORT = /^\s*(?:import|export)\s+(?:[^'";]*?\sfrom\s+)?['"](\.[^'"]+)['"]/gm;
const LATE_IMPORT = /\bimport\(\s*['"](\.[^'"]+)['"]/g;

const files = readdirSync(SRC, { recursive: true })
  .map(name => String(name).replaceAll('\\', '/'))
  .filter(name => /\.ts$/.test(name) && !/\.(test|d)\.ts$/.test(name));
const known = new Set(files);
const places = FLOORS.flatMap((names, floor) =>
  names
    .flatMap(name => (name.endsWith('/*') ? foldersIn(name.slice(0, -2)) : [name]))
    .map(name => ({ name, floor })),
);
const imports = new Map(files.map(file => [file, importsOf(file)]));
const homes = new Map(files.map(file => [file, homeOf(file)]));

const homeless = files.filter(file => !homes.get(file));
const problems = homeless.map(
  file => `${file} has no floor yet: give its folder a place in scripts/floors.mjs`,
);
if (!homeless.length) problems.push(...brokenFloors(), ...foldersInCircles(), ...filesInCircles());
for (const problem of problems) console.error(problem);
console.log(`floors: ${files.length} files, ${problems.length} problems`);
process.exit(problems.length ? 1 : 0);

function foldersIn(folder) {
  const all = readdirSync(join(SRC, folder), { withFileTypes: true });
  return all.filter(each => each.isDirectory()).map(each => `${folder}/${each.name}`);
}

/** Returns the innermost listed folder that contains a file. */
function homeOf(file) {
  const around = places.filter(({ name }) => file === name || file.startsWith(`${name}/`));
  return around.sort((a, b) => b.name.length - a.name.length)[0];
}

/** Returns all files that a file imports, and separately those whose code must run first. */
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
  const above = (file, target) => homes.get(target).floor > homes.get(file).floor;
  return files.flatMap(file =>
    [...imports.get(file).all]
      .filter(target => above(file, target))
      .map(target => `${file} imports ${target}, which lives above it`),
  );
}

function foldersInCircles() {
  const used = new Map(files.map(file => [homes.get(file).name, new Map()]));
  for (const file of files) {
    const home = homes.get(file);
    for (const target of imports.get(file).all) {
      const { name, floor } = homes.get(target);
      if (floor === home.floor && name !== home.name)
        used.get(home.name).set(name, `${file} imports ${target}`);
    }
  }
  return circles([...used.keys()], name => used.get(name).keys()).map(circle => {
    const steps = circle.slice(1).map((name, i) => used.get(circle[i]).get(name));
    return `folders of one floor need each other: ${steps.join('; ')}`;
  });
}

function filesInCircles() {
  const found = circles(files, file => imports.get(file).code);
  return found.map(circle => `import cycle: ${circle.join(' -> ')}`);
}

/** Finds import cycles with a depth-first search. */
function circles(all, next) {
  const state = new Map();
  const found = [];
  const visit = (each, trail) => {
    if (state.get(each) === 'done') return;
    if (state.get(each) === 'open') {
      found.push([...trail.slice(trail.indexOf(each)), each]);
      return;
    }
    state.set(each, 'open');
    for (const other of next(each)) visit(other, [...trail, each]);
    state.set(each, 'done');
  };
  for (const each of all) visit(each, []);
  return found;
}
