import { gzipSync } from 'node:zlib';
import { checkOutcome } from '../../host/rooms/room-drawing';
import { loadActionSets, parseActionsFile } from '../../src/automation/actions/sound-actions';
import { importCsvDataSets, loadVariableLibrary } from '../../src/automation/variables/exchange-data-sets';
import { isExpectedError } from '../../src/base/user-error';
import { idsBounds } from '../../src/core/bounds/node-bounds';
import { Document } from '../../src/core/document/document';
import { Preferences } from '../../src/core/document/preferences';
import { defaultGraphicStyles } from '../../src/effects/styles/default-styles';
import { readStyleLibrary } from '../../src/effects/styles/open-style-library';
import { writeRgbProfile } from '../../src/engines/color/icc/built-in-profiles';
import { RGB_SPACES } from '../../src/engines/color/icc/color-spaces';
import { readIccProfile } from '../../src/engines/color/icc/read-profile';
import { readFontProgram } from '../../src/engines/pdf/fonts/font-program';
import { PdfDict, PdfStream } from '../../src/engines/pdf/objects/values';
import { CollabError } from '../../src/engines/sharing/collab-error';
import { visibleThreads } from '../../src/engines/sharing/comment-operations';
import { diffNodes } from '../../src/engines/sharing/diff-nodes';
import type { DocumentComments } from '../../src/engines/sharing/records';
import { applyBatchToState, type LiveRoomState } from '../../src/engines/sharing/room-state';
import { validateBatch } from '../../src/engines/sharing/validate-batch';
import { validateCommentOps } from '../../src/engines/sharing/validate-comments';
import { parseFontBytes } from '../../src/engines/type/fonts/read-fonts';
import { FileFormatError } from '../../src/files/format/file-format-error';
import { parseDocument } from '../../src/files/format/read-document';
import { serializeDocument } from '../../src/files/format/write-document';
import { parseJsonAnswer } from '../../src/generative/service/answers';
import { convertDxf } from '../../src/io/dxf/convert/convert-dxf';
import { parseDxf } from '../../src/io/dxf/read/parse-dxf';
import { documentFromImport } from '../../src/io/import-document';
import { importPdfPages } from '../../src/io/pdf/read/import-pages';
import { rasterToPNG } from '../../src/io/pictures/decode-picture';
import { importEps } from '../../src/io/postscript/import-eps';
import { normalizeLibrary } from '../../src/libraries/library';
import { contentOf } from '../../src/libraries/read-item';
import { parseDelimitedText } from '../../src/live/graph/delimited-text';
import { parseGraphData } from '../../src/live/graph/graph-data';
import { parseSwatchFile } from '../../src/paint/libraries/palette-texts';
import { writeSwatchExchange } from '../../src/paint/libraries/swatch-exchange';
import { parseSettingsFile, settingsFile } from '../../src/preferences/settings-file';
import * as sound from './sound-files';

/** Bytes and texts are damaged as such, other data in their fields. */
export type FileContent = Uint8Array | string | object;

export interface Reader {
  samples(): Promise<readonly FileContent[]> | readonly FileContent[];
  /** Reads a file as the program does, and goes through what it got. Answers whether anything was mended. */
  read(file: never): unknown;
}

const textOf = (file: FileContent) =>
  typeof file === 'string'
    ? file
    : file instanceof Uint8Array
      ? new TextDecoder().decode(file)
      : JSON.stringify(file);
const bytesOf = (file: FileContent) =>
  file instanceof Uint8Array ? file : new TextEncoder().encode(textOf(file));

/** What opens can be walked through and measured, and needs no repair when it was saved again. */
async function useDocument(doc: Document): Promise<void> {
  doc.walk(() => {});
  doc.sortByPaintOrder(doc.leaves().map(node => node.id));
  idsBounds(doc, doc.root.children, true);
  visibleThreads(doc.comments as DocumentComments | null);
  const again = await parseDocument(await serializeDocument(doc));
  if (again.repaired) throw new Error(`${again.repaired} repairs after saving`);
}

/** What a PDF file says of a font that it brings along. */
function fontDescriptor(bytes: Uint8Array): PdfDict {
  const descriptor = new PdfDict();
  descriptor.set('FontFile2', new PdfStream(new PdfDict(), bytes));
  return descriptor;
}

/** Into which changes of others are read. */
let sharedDocument: Document | undefined;

const prefs = () => new Preferences();
const TABLE = 'Name,#Shown,@Picture,%Chart\r\n"Ann ""A""",yes,a.png,"1\t2"\r\nBen,no,b.png,3\r\n';

/** All that reads what strangers have made and needs no page for it. */
export const READERS: Record<string, Reader> = {
  documents: {
    samples: async () => (await Promise.all(sound.soundDocuments().map(sound.documentFiles))).flat(),
    async read(file: FileContent) {
      const bytes = file instanceof Uint8Array ? file : gzipSync(textOf(file), { level: 1 });
      const { doc, repaired } = await parseDocument(bytes);
      await useDocument(doc);
      return repaired || null;
    },
  },
  'changes of shared documents': {
    samples: () => {
      const docs = sound.soundDocuments();
      return docs.map((doc, i) => ({
        id: `b${i}`,
        nodes: diffNodes(new Map(docs[(i + 1) % docs.length].nodes), new Map(doc.nodes)),
        assets: Object.fromEntries(doc.assets),
        comments: [
          { t: 't2', create: { created: 1, author: { id: 'ann', name: 'Ann' }, anchor: { x: 1, y: 2 } } },
          { t: 't2', m: 'm1', create: { created: 1, author: { id: 'ann', name: 'Ann' }, text: 'Hello' } },
          { t: 't1', set: { resolved: true } },
        ],
      }));
    },
    async read(batch: unknown) {
      const doc = (sharedDocument ??= sound.soundDocuments()[0]);
      const { nodes } = doc;
      const state: LiveRoomState = {
        nodes: new Map(nodes),
        assets: new Map(),
        comments: sound.COMMENTS,
        names: new Map(),
      };
      validateBatch(batch);
      const caller = { uuid: 'ann', username: 'Ann' };
      const comments = batch.comments && validateCommentOps(batch.comments, state.comments, caller, 'editor');
      const kept = { ...batch, comments };
      checkOutcome(state, kept);
      applyBatchToState(state, kept);
      const shared = new Document();
      for (const [id, node] of state.nodes) shared.nodes.set(id, node);
      for (const [id, asset] of state.assets) shared.assets.set(id, asset);
      shared.comments = state.comments;
      await useDocument(shared);
    },
  },
  libraries: {
    samples: sound.libraryFiles,
    read(file: FileContent) {
      for (const item of normalizeLibrary(JSON.parse(textOf(file)))?.items ?? []) contentOf(item);
    },
  },
  actions: {
    samples: sound.actionFiles,
    read(file: FileContent) {
      const own = prefs();
      own.set('actionSets', parseActionsFile(JSON.parse(textOf(file))));
      loadActionSets(own);
    },
  },
  settings: {
    samples: async () => {
      await import('../../src/install');
      const { sets } = sound.actionFiles()[0];
      const { prefs: own, ...file } = settingsFile(prefs());
      return [{ ...file, prefs: { ...own, actionSets: sets } }];
    },
    read(file: FileContent) {
      const own = prefs();
      for (const [key, value] of Object.entries(parseSettingsFile(JSON.parse(textOf(file)), own)))
        own.set(key as never, value as never);
      loadActionSets(own);
    },
  },
  'tables of data sets': {
    samples: () => [TABLE, TABLE.replaceAll(',', ';'), TABLE.replaceAll(',', '\t')],
    async read(text: string) {
      const doc = Document.create();
      doc.transact('Import', () => importCsvDataSets(doc, text));
      await useDocument(doc);
    },
  },
  variables: {
    samples: () => [
      {
        format: 'tessary-variables',
        version: 1,
        variables: [{ id: 'a', name: 'Name', type: 'text' }],
        dataSets: [{ id: 'd', name: 'Ann', values: { a: 'Ann' } }],
      },
    ],
    async read(file: FileContent) {
      const doc = Document.create();
      doc.transact('Import', () => loadVariableLibrary(doc, textOf(file)));
      await useDocument(doc);
    },
  },
  'tables of graphs': {
    samples: () => [',North,South\nQ1,1,2\nQ2,"3",4\n', '\tA\tB\n2024\t1,5\t2\n'],
    read(text: string) {
      const table = parseDelimitedText(text);
      parseGraphData(table);
      parseGraphData(table, 'scatter');
    },
  },
  'graphic styles': {
    samples: () => [{ format: 'tessary-graphic-styles', name: 'Loud', styles: defaultGraphicStyles() }],
    read: (file: FileContent) => readStyleLibrary(textOf(file), 'Styles.json'),
  },
  swatches: {
    samples: () => {
      const swatches = ['#ff0000', '#00ff00'].map(color => ({
        name: color,
        paint: { type: 'solid', color } as const,
      }));
      return [
        writeSwatchExchange(swatches),
        { swatches },
        'GIMP Palette\nName: Two\n#\n255 0 0 Red\n0 9 8 Blue\n',
      ];
    },
    read: (file: FileContent) => parseSwatchFile(bytesOf(file)),
  },
  'answers of services': {
    samples: () => ['Here it is: ```json\n[{"name": "Red", "colors": ["#ff0000", "#00ff00"]}]\n```'],
    read: (text: string) => parseJsonAnswer(text),
  },
  'color profiles': {
    samples: () => {
      const { label, primaries, white, curve } = RGB_SPACES.srgb;
      return [writeRgbProfile(label, primaries, white, curve)];
    },
    read: (bytes: Uint8Array) => readIccProfile(bytes),
  },
  pictures: {
    samples: sound.pictureFiles,
    read: (bytes: Uint8Array) => rasterToPNG(bytes),
  },
  fonts: {
    samples: sound.fontFiles,
    async read(bytes: Uint8Array) {
      readFontProgram(fontDescriptor(bytes));
      // What the parser refuses counts as a font without outlines.
      await parseFontBytes(Uint8Array.from(bytes).buffer).catch(() => null);
    },
  },
  dxf: {
    samples: sound.dxfFiles,
    read(text: string) {
      const { layers, nodes, bounds, warnings, patterns } = convertDxf(parseDxf(text));
      const artboard = bounds ?? { x: 0, y: 0, w: 9, h: 9 };
      documentFromImport({ layers, nodes, assets: new Map(), artboard, warnings, patterns, name: 'Plan' });
    },
  },
  pdf: {
    samples: sound.pdfFiles,
    read: (bytes: Uint8Array) => importPdfPages(bytes),
  },
  eps: {
    samples: sound.epsFiles,
    read: (text: string) => importEps(bytesOf(text)),
  },
};

/** Whether a reader has refused a file in words for whoever wants to open it. */
export const isRefusal = (error: unknown): boolean =>
  isExpectedError(error) || error instanceof FileFormatError || error instanceof CollabError;
