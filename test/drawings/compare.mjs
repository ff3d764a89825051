import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, dirname, extname, join } from 'node:path';
import { chromium } from 'playwright';
import { createServer } from 'vite';
import { findBrowser } from '../../scripts/browser.mjs';

/**
 * Opens every SVG, PDF, EPS or PostScript file below a folder and compares its first page with the picture of the same name beside it:
 *
 *     node test/drawings/compare.mjs [--text=MODE] FOLDER [PICTURES] [NAME...]
 *
 * Prints what differs, and the share of drawings that agree for each folder, as they are and a little blurred. With
 * PICTURES, what the program has drawn of those that differ is written there. Names leave out all other files.
 *
 * Pictures that SVG drawings link to come along inside of them, since a page can't reach the neighbors of a file. Those
 * with "(UB)" in their title show what no standard defines: they only have to open. MODE says how text of PDF files is
 * read: auto, outlines or text. Their passwords stand in `index.json`.
 */
const given = process.argv.slice(2);
const textMode = given[0]?.startsWith('--text=') ? given.shift().slice(7) : undefined;
const [folder, pictures, ...names] = given;
if (!folder) throw new Error('Which folder holds the drawings?');

/** Drawings agree where no larger share of their pixels looks different. */
const TOLERANCE = 0.01;
/** From here on a difference is told: it may be a line that is missing. */
const SLIGHT = 0.002;
/** No drawing may keep the program busy for longer, in milliseconds. */
const PATIENCE = 30_000;

const TYPES = {
  '.svg': 'image/svg+xml',
  '.pdf': 'application/pdf',
  '.eps': 'application/postscript',
  '.ps': 'application/postscript',
};

const server = await createServer({ server: { port: 0, hmr: false }, logLevel: 'error' });
await server.listen();
const address = server.resolvedUrls.local[0];
const browser = await chromium.launch({ executablePath: findBrowser() });

const drawings = readdirSync(folder, { recursive: true })
  .map(String)
  .filter(name => TYPES[extname(name)] && (!names.length || names.includes(basename(name, extname(name)))))
  .sort();
const index = join(folder, 'index.json');
const entries = new Map(
  (existsSync(index) ? JSON.parse(readFileSync(index, 'utf8')) : []).map(each => [each.file, each]),
);
const results = [];
let page = null;
for (const drawing of drawings) {
  page ??= await openPage();
  const entry = entries.get(drawing);
  const result = await compare(page, join(folder, drawing), {
    password: entry?.password,
    textMode,
    page: entry?.eps === false ? wholePage(join(folder, drawing), entry.boundingBox) : undefined,
  });
  if (result.isFatal) {
    await page.close();
    page = null;
  }
  const agrees = !result.problem && !(result.unlike > TOLERANCE);
  const agreesBlurred = !result.problem && !(result.blurred > TOLERANCE);
  results.push({
    group: groupOf(drawing),
    agrees,
    agreesBlurred,
    isFatal: !!result.isFatal,
    // What has no right picture, or can't be opened by anybody, only has to come to an end.
    isJudged: result.isJudged,
  });
  if (agrees && agreesBlurred && !(result.unlike > SLIGHT)) continue;
  const percent = part => (100 * part).toFixed(1);
  const share =
    result.unlike == null
      ? ''
      : `${percent(result.unlike)} % of the pixels differ, ${percent(result.blurred)} % blurred. `;
  console.log(`${drawing}: ${result.problem ?? share}${(result.warnings ?? []).join(' ')}`);
  if (pictures && result.picture) save(join(pictures, drawing.replace(/\.\w+$/, '.png')), result.picture);
}
await browser.close();
await server.close();

for (const group of new Set(results.map(({ group }) => group))) {
  const all = results.filter(result => result.group === group && (result.isJudged || result.isFatal));
  if (!all.length) continue;
  const good = all.filter(({ agrees }) => agrees).length;
  const blurred = all.filter(({ agreesBlurred }) => agreesBlurred).length;
  const share = count => `${((100 * count) / all.length).toFixed(0)} %`;
  console.log(`${group}: ${good} of ${all.length}, ${share(good)}; blurred ${blurred}, ${share(blurred)}`);
}
const fatal = results.filter(({ isFatal }) => isFatal).length;
if (fatal) console.log(`${fatal} drawings hang or crash the program.`);
process.exit(fatal ? 1 : 0);

async function openPage() {
  const next = await browser.newPage();
  await next.route('**/drawings.html', route => route.fulfill({ contentType: 'text/html', body: '<body>' }));
  await next.goto(`${address}drawings.html`);
  await next.evaluate(async () => {
    window.compareDrawing = (await import('/test/drawings/page.ts')).compare;
  });
  return next;
}

async function compare(page, path, options) {
  const picture = path.replace(/\.\w+$/, '.png');
  const isSvg = extname(path) === '.svg';
  const drawing = isSvg ? withLinkedPictures(path) : readFileSync(path);
  const isDefined = !isSvg || !/<title>[^<]*\(UB\)/.test(drawing.toString('latin1'));
  const reference = isDefined && existsSync(picture) ? dataAddress(readFileSync(picture), 'image/png') : null;
  const file = dataAddress(drawing, TYPES[extname(path)]);
  let timer;
  const late = new Promise(resolve => {
    timer = setTimeout(resolve, PATIENCE, { problem: 'hangs', isFatal: true });
  });
  const done = page
    .evaluate(given => window.compareDrawing(...given), [file, reference, options])
    .catch(error => ({ problem: error.message.split('\n')[0], isFatal: page.isClosed() }));
  const result = await Promise.race([late, done]);
  clearTimeout(timer);
  return { ...result, isJudged: reference !== null };
}

/** PostScript files are pictured with their whole page, of which the program opens the part that is painted. */
function wholePage(path, [left, , , top] = [0, 0, 612, 792]) {
  const picture = readFileSync(path.replace(/\.\w+$/, '.png'));
  const [w, h] = [picture.readUInt32BE(16), picture.readUInt32BE(20)];
  return { x: 0 - left, y: top - h, w, h };
}

/** The bytes of a drawing, with the pictures that lie beside it. */
function withLinkedPictures(path) {
  const bytes = readFileSync(path);
  const links = /(<image\b[^>]*?href=")([^":#]+\.(?:png|jpe?g|gif|svg))(?=")/g;
  const text = bytes.toString('latin1').replace(links, (link, start, name) => {
    const file = join(dirname(path), name);
    if (file === path || !existsSync(file)) return link;
    const type = { '.svg': 'svg+xml', '.jpg': 'jpeg' }[extname(name)] ?? extname(name).slice(1);
    return start + dataAddress(readFileSync(file), `image/${type}`);
  });
  return Buffer.from(text, 'latin1');
}

function dataAddress(bytes, type) {
  return `data:${type};base64,${bytes.toString('base64')}`;
}

/** The folder that a drawing counts for: at most two below the given one. */
function groupOf(drawing) {
  const folders = dirname(drawing).split('/').slice(0, 2).join('/');
  return folders === '.' ? basename(folder) : folders;
}

function save(path, address) {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, address.split(',')[1], 'base64');
}
