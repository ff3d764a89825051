import { readFileSync } from 'node:fs';
import { gzipSync, inflateSync } from 'node:zlib';
import { actionsFile } from '../../src/automation/actions/sound-actions';
import type { RasterImage } from '../../src/base/raster-image';
import type { Document } from '../../src/core/document/document';
import type { Node } from '../../src/core/document/node';
import { writeTiff } from '../../src/engines/pictures/write-tiff';
import type { DocumentComments } from '../../src/engines/sharing/records';
import { checkRecords } from '../../src/files/format/check-records';
import { serializeDocument } from '../../src/files/format/write-document';
import { writeDxf } from '../../src/io/dxf/write/write-dxf';
import { writePdfDocument } from '../../src/io/pdf/write/write-pdf-document';
import { pdfToEps } from '../../src/io/postscript/write/pdf-to-eps';
import type { Gallery } from '../documents/gallery';
import { drawing } from '../fixtures/drawing';
import { sampleDocument, settingsOfEverything } from './sample';

const modules = import.meta.glob<{ documents?: Gallery }>(
  ['../documents/*.ts', '!../documents/gallery.ts', '!../documents/whole-gallery.ts'],
  { eager: true },
);
const PAGE = { x: 0, y: 0, w: 180, h: 120 };

const SETTINGS = settingsOfEverything();

const author = { id: 'local', name: 'You' };
export const COMMENTS: DocumentComments = {
  threads: {
    t1: {
      id: 't1',
      created: 1,
      author,
      anchor: { x: 1, y: 2, node: 'layer', dx: 0.5 },
      resolved: false,
      messages: { m1: { id: 'm1', author, text: 'Larger, @ben!', created: 2 } },
    },
  },
};

/** Drawings that together have one of everything, or those of the gallery with the given names. */
export function soundDocuments(names?: readonly string[]): Document[] {
  const drawings = Object.values(modules).flatMap(({ documents = {} }) =>
    Object.entries(documents).flatMap(([name, nodes]) =>
      !names || names.includes(name) ? drawing(...nodes()) : [],
    ),
  );
  return [...(names ? [] : [sampleDocument()]), ...drawings].map(doc => {
    // The art of symbols stands outside of the layers.
    const symbols = [...doc.nodes.values()].find(({ type }) => type === 'symbols');
    if (symbols) {
      doc.nodes.set(symbols.id, { ...symbols, parent: null } as Node);
      const layer = doc.get('layer')!;
      const children = layer.children!.filter(id => id !== symbols.id);
      doc.nodes.set('layer', { ...layer, children } as Node);
    }
    // Effects whose features need a page aren't there.
    for (const [id, node] of checkRecords(doc.nodes).nodes) doc.nodes.set(id, node);
    doc.nodes.set('root', { ...doc.root, ...SETTINGS });
    doc.comments = COMMENTS;
    return doc;
  });
}

/** Files of a document: packed, plain, and as data. */
export async function documentFiles(doc: Document): Promise<(Uint8Array | object)[]> {
  const plain = await serializeDocument(doc, { compress: false });
  return [gzipSync(plain), JSON.parse(new TextDecoder().decode(plain))];
}

/** Drawings that are written as PDF files without a page, which pictures of artwork need. */
const WRITTEN_WITHOUT_PAGE = ['fills-and-strokes', 'clip-groups', 'flowing-text', 'gradient-meshes'];

export const pdfFiles = async () =>
  Promise.all(
    soundDocuments(WRITTEN_WITHOUT_PAGE).map(async doc => {
      const { bytes } = await writePdfDocument(doc, [PAGE], { compress: false } as never);
      return bytes;
    }),
  );

export const epsFiles = async () =>
  Promise.all((await pdfFiles()).map(async bytes => (await pdfToEps(bytes)).text));

export const dxfFiles = () =>
  Promise.all(soundDocuments().map(async doc => (await writeDxf(doc, { rect: PAGE })).text));

const picture: RasterImage = {
  width: 24,
  height: 16,
  data: Uint8ClampedArray.from({ length: 4 * 24 * 16 }, (_, i) => (i % 4 === 3 ? 255 : (i * 7) & 255)),
};
export const pictureFiles = () =>
  Promise.all((['none', 'lzw', 'deflate'] as const).map(compression => writeTiff(picture, { compression })));

/** A font as systems have them installed, unpacked from one for the web. */
export function fontFiles(): Uint8Array[] {
  const packed = readFileSync('node_modules/@fontsource/inter/files/inter-latin-400-normal.woff');
  const count = packed.readUInt16BE(12);
  const head = Buffer.alloc(12 + 16 * count);
  packed.copy(head, 0, 4, 8);
  head.writeUInt16BE(count, 4);
  const parts: Buffer[] = [head];
  let end = head.length;
  for (let i = 0; i < count; i++) {
    const entry = 44 + 20 * i;
    const [offset, packedLength, length, checksum] = [4, 8, 12, 16].map(at =>
      packed.readUInt32BE(entry + at),
    );
    const data = packed.subarray(offset, offset + packedLength);
    packed.copy(head, 12 + 16 * i, entry, entry + 4);
    for (const [k, value] of [checksum, end, length].entries())
      head.writeUInt32BE(value, 16 + 16 * i + 4 * k);
    parts.push(packedLength < length ? inflateSync(data) : data, Buffer.alloc(-length & 3));
    end += length + (-length & 3);
  }
  return [new Uint8Array(Buffer.concat(parts))];
}

export const actionFiles = () => {
  const nodes = sampleDocument().nodes;
  const layer = [...nodes.values()].find(({ type }) => type === 'layer')!;
  const top = nodes.get(layer.children![0])!;
  const common = { on: true, modal: false };
  const needs = { swatches: SETTINGS.swatches, graphicStyles: SETTINGS.graphicStyles };
  const steps = [
    {
      kind: 'command',
      cmd: 'object.group',
      label: 'Group',
      args: null,
      dialogs: [{ title: 'Group', value: { n: 1 } }],
    },
    { kind: 'style', patch: { fill: { type: 'solid', color: '#ff0000' }, strokeWidth: 3 }, needs },
    { kind: 'style', of: 'characters', patch: { fontSize: 20 } },
    { kind: 'transform', m: [1, 0, 0, 1], d: [5, 0], copy: true, opts: { strokes: true } },
    { kind: 'stop', message: 'Look!', canContinue: true },
    { kind: 'path', subs: [{ root: top.id, nodes: [{ ...top, parent: undefined } as unknown as Node] }] },
  ].map((step, i) => ({ ...common, ...step, id: `s${i}` }));
  return [
    actionsFile([{ id: 'set', name: 'Set', actions: [{ id: 'act', name: 'Act', steps: steps as never }] }]),
  ];
};

export const libraryFiles = () => {
  const paint = { type: 'solid', color: '#ff0000', swatchId: 'ink' };
  const needs = { swatches: SETTINGS.swatches, textStyles: { char: SETTINGS.charStyles } };
  return soundDocuments().map(doc => {
    const [first] = doc.get('layer')?.children ?? doc.layers[0].children!;
    const nodes: Node[] = [];
    const add = (id: string) => {
      const node = doc.get(id)!;
      nodes.push(node);
      node.children?.forEach(add);
    };
    add(first);
    const items = [
      { kind: 'color', data: { paint, needs } },
      {
        kind: 'gradient',
        data: { paint: { type: 'linear', angle: 3, stops: [{ offset: 0, color: '#ffffff' }] } },
      },
      { kind: 'characterStyle', data: { char: { fontWeight: 700, fontFamily: 'Inter' } } },
      { kind: 'paragraphStyle', data: { para: { align: 'left', spaceBefore: 3 } } },
      { kind: 'graphicStyle', data: { style: { fill: paint, effects: [{ type: 'blur', radius: 3 }] } } },
      { kind: 'text', data: { text: 'Words' } },
      { kind: 'graphic', data: { items: [{ root: first, nodes }], bounds: PAGE, ...needs } },
    ].map((item, i) => ({ ...item, id: `i${i}`, name: item.kind, thumb: 'data:image/png;base64,AA==' }));
    return { format: 'tessary-library', version: 1, id: 'lib1', name: 'Brand', modified: 5, items };
  });
};
