import { seededRandom } from '../../src/base/random';
import { isExpectedError } from '../../src/base/user-error';
import { createPath } from '../../src/core/document/create-node';
import { Preferences } from '../../src/core/document/preferences';
import { extractSvgFilters } from '../../src/engines/filters/svg/parse-svg-filter';
import { parseDocument } from '../../src/files/format/read-document';
import { serializeDocument } from '../../src/files/format/write-document';
import { providePlatform } from '../../src/files/platform';
import { installFeatures } from '../../src/install';
import { svgToDocument } from '../../src/io/svg/reader/open-svg';
import { bakeForSvg, svgDocument } from '../../src/io/svg/writer/svg-document';
import type { App } from '../../src/shell/app/app';
import { startApp } from '../../src/shell/app/start-app';
import { galleryDocument } from '../documents/gallery';
import { HEIGHT, WIDTH } from '../documents/parts';
import { gallery } from '../documents/whole-gallery';
import { damageData, damageText } from './damage';
import { settingsOfEverything } from './sample';

/** The program with handles for a script that kills it. The number of the last edit is the document's name. */
export interface ReliabilityPage {
  /** Opens the document, or makes a large one where there is none yet. */
  open(): Promise<void>;
  edit(step: number): void;
  save(): Promise<boolean>;
  autosave(): Promise<number>;
  /** The steps in the saved file and in the newest recovery copy; null for what isn't there. */
  read(): Promise<{ saved: number | null; recovered: number | null }>;
  /** Shows a document made from damaged data and answers how long that took. */
  drawDamaged(seed: number): Promise<number>;
  /** Opens a damaged SVG file with its filters, and answers how long that took. */
  readDamagedSvg(seed: number): Promise<number>;
}

const PATHS = 3000;
const FOLDER = 'Documents';
const NAME = 'Kill.tessary';

let app: App;
const ready = providePlatform().then(async () => {
  app = await startApp({ prefs: new Preferences(), install: installFeatures });
});
const stepOf = async (file: Blob | null) => {
  if (!file) return null;
  const { doc, repaired } = await parseDocument(file);
  if (repaired || doc.leaves().length !== PATHS) throw new Error('The file is damaged');
  return Number(doc.name);
};

const page: ReliabilityPage = {
  async open() {
    await ready;
    const { service } = app.files!;
    const path = `${FOLDER}/${NAME}`;
    const exists = await app.cirrane!.fs.stat(path).catch(() => null);
    if (exists) await service.openPath(exists.path!);
    else {
      const editor = app.newDocument({ name: '0' });
      editor.file = { kind: 'cirrane', path, name: NAME };
      editor.doc.transact('Fill', () => {
        for (let i = 0; i < PATHS; i++) {
          const at = (x: number) => ({ x, y: i, ix: x - 1 / 3, iy: i, ox: x + 1 / 3, oy: i });
          editor.insertDrawn(createPath([at(i / 7), at(i / 3), at(i)], true));
        }
      });
    }
  },
  edit(step) {
    app.editor!.doc.transact('Step', () => app.editor!.doc.updateRoot({ name: String(step) }));
  },
  save: async () => app.files!.service.save(),
  autosave: async () => app.files!.autosaver.flush(),
  async read() {
    await ready;
    const { store } = app.files!.autosaver;
    const [copy] = await store.list();
    const saved = await app.cirrane!.fs.read(`${FOLDER}/${NAME}`).catch(() => null);
    return { saved: await stepOf(saved), recovered: await stepOf(copy && (await store.read(copy))) };
  },
  async drawDamaged(seed) {
    await ready;
    let problem: unknown;
    window.onerror = (...[, , , , error]) => {
      problem = error;
    };
    window.onunhandledrejection = ({ reason }) => {
      problem = reason;
    };
    const original = await galleryDocument(gallery[seed % gallery.length][1]());
    original.nodes.set('root', { ...original.root, ...settingsOfEverything() });
    const bytes = await serializeDocument(original, { compress: false });
    const data = JSON.parse(new TextDecoder().decode(bytes));
    damageData(data, seededRandom(seed));
    const start = performance.now();
    const parsed = await parseDocument(JSON.stringify(data)).catch(() => null);
    if (parsed) {
      const editor = app.addDocument(parsed.doc);
      editor.select(parsed.doc.root.children);
      const panels = [...app.dock.panels.keys()];
      app.openPanel(panels[seed % panels.length]);
      for (const show of [() => editor.fitAll(), () => editor.actualSize()]) {
        show();
        await new Promise(requestAnimationFrame);
        await new Promise(requestAnimationFrame);
      }
      await app.closeDocument(editor, { force: true });
    }
    if (problem) throw problem;
    return performance.now() - start;
  },
  async readDamagedSvg(seed) {
    await ready;
    const place = seed % gallery.length;
    drawings[place] ??= galleryDocument(gallery[place][1]()).then(doc =>
      svgDocument(bakeForSvg(doc), { rect: { x: 0, y: 0, w: WIDTH, h: HEIGHT } }),
    );
    const text = damageText(await drawings[place], seededRandom(seed));
    const start = performance.now();
    try {
      extractSvgFilters(text);
      const doc = await svgToDocument(text);
      const { repaired } = await parseDocument(await serializeDocument(doc));
      if (repaired) throw new Error(`${repaired} repairs after saving`);
    } catch (error) {
      if (!isExpectedError(error)) throw error;
    }
    const asked = performance
      .getEntriesByType('resource')
      .find(({ name }) => name.includes('foreign.example'));
    performance.clearResourceTimings();
    if (asked) throw new Error(`asks for ${asked.name}`);
    return performance.now() - start;
  },
};
/** The drawings of the gallery as SVG files. */
const drawings: Promise<string>[] = [];
Object.assign(globalThis, { page });
