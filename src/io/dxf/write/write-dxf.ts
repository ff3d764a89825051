import { timeSlices } from '../../../base/time-slices';
import type { DocumentView } from '../../../core/document/document-view';
import { applyMatrix } from '../../../core/geometry/matrix';
import type { Point, Rect } from '../../../core/geometry/types';
import type { TextOutlines } from '../../text-outlines';
import { colorToInt24, nearestAci } from '../colors';
import { dxfUnit } from '../units';
import { collectItems, type DxfExportItem, type DxfExportLayer } from './collect-items';
import { dxfView } from './dxf-view';
import { DxfImages, type ImageName } from './images';
import { DxfEntityWriter } from './write-entities';

export interface DxfWriting {
  /** The `dxfView` of the document; created if absent. */
  view?: DocumentView;
  /** Absent means R2000. */
  version?: 'R12' | 'R2000';
  /** A value of `DXF_UNITS`. */
  unit?: string;
  /** The exported area, whose bottom left corner becomes the origin. */
  rect: Rect;
  curves?: 'splines' | 'polylines';
  /** False writes filled areas as outlines. */
  fills?: boolean;
  /** Texts to write as outlines. */
  outlines?: TextOutlines;
  /** Absent means everything in the area. */
  ids?: readonly string[];
  imageName?: ImageName;
  signal?: AbortSignal;
}

export interface WrittenDxf {
  text: string;
  /** Sentences without duplicates. */
  warnings: string[];
  /** The image files that the drawing refers to. */
  images: { assetId: string; name: string }[];
}

/** Writes a part of a document as a DXF drawing. */
export async function writeDxf(doc: DocumentView, options: DxfWriting): Promise<WrittenDxf> {
  const { view = dxfView(doc), version, unit, rect, curves = 'splines', outlines, ids, signal } = options;
  const { imageName = (_, number, extension) => `image-${number}.${extension}` } = options;
  const r12 = version === 'R12';
  // Release 12 has no filled areas.
  const fills = !r12 && options.fills !== false;
  const warnings = new Set<string>();
  const warn = (sentence: string) => void warnings.add(sentence);
  const slice = timeSlices();
  const pause = () => {
    signal?.throwIfAborted();
    return slice();
  };
  const { layers, items } = await collectItems(view, { ids, rect, outlines, r12, fills, pause, warn });
  const writer = new DxfEntityWriter({ rect, scale: 1 / dxfUnit(unit).pt, r12, curves, fills });
  const images = new DxfImages(writer, view, imageName);
  // Written first, since the sections before it depend on what the objects use, and on the highest handle.
  const entities = await writer.section('ENTITIES', async () => {
    for (const item of items) {
      await pause();
      if (item.kind === 'shape') writer.writeShape(item);
      else if (item.kind === 'image') images.writeDxfImage(item);
      else writer.writeDxfText(item.node, item.layer.name, item.opacity);
    }
  });
  const extents = extentsOf(items, writer);
  const tables = await writer.section('TABLES', () => writeTables(writer, layers, extents));
  const blocks = await writer.section('BLOCKS', () => (r12 ? undefined : writeBlocks(writer)));
  const objects = r12 ? [] : await writer.section('OBJECTS', () => writeObjects(writer, images));
  const classes = images.all.length ? await writer.section('CLASSES', () => writeClasses(writer)) : [];
  const header = await writer.section('HEADER', () => writeHeader(writer, extents, unit));
  const file = [header, classes, tables, blocks, entities, objects, ['0', 'EOF']];
  return {
    text: `${file.flat().join('\r\n')}\r\n`,
    warnings: [...warnings],
    images: images.all.map(({ assetId, name }) => ({ assetId, name })),
  };
}

type Place = readonly [x: number, y: number];
type Extents = readonly [least: Place, most: Place];

/**
 * Returns the bounding box of all objects in drawing units, or that of the exported area if there are none.
 */
function extentsOf(items: readonly DxfExportItem[], writer: DxfEntityWriter): Extents {
  const least: [number, number] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  const most: [number, number] = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];
  const add = (point: Point): void => {
    const place = writer.at(point);
    for (const axis of [0, 1]) {
      least[axis] = Math.min(least[axis], place[axis]);
      most[axis] = Math.max(most[axis], place[axis]);
    }
  };
  for (const item of items) {
    if (item.kind === 'shape') {
      for (const { anchors } of [...item.subpaths, ...item.lines]) anchors.forEach(add);
    } else if (item.kind === 'text') {
      const { transform, x, y } = item.node;
      add(applyMatrix(transform, x, y));
    } else {
      const { transform, width, height } = item.node;
      for (const x of [0, width]) for (const y of [0, height]) add(applyMatrix(transform, x, y));
    }
  }
  const { rect, scale } = writer.writing;
  return least[0] <= most[0]
    ? [least, most]
    : [
        [0, 0],
        [rect.w * scale, rect.h * scale],
      ];
}

const METRIC = ['mm', 'cm', 'm'];

function writeHeader(writer: DxfEntityWriter, [least, most]: Extents, unit: string | undefined): void {
  const { rect, scale, r12 } = writer.writing;
  writer.pairs(9, '$ACADVER', 1, r12 ? 'AC1009' : 'AC1015', 9, '$DWGCODEPAGE', 3, 'ANSI_1252');
  if (!r12) writer.pairs(9, '$HANDSEED', 5, (writer.handle + 1).toString(16).toUpperCase());
  for (const [name, place] of [
    ['$INSBASE', [0, 0]],
    ['$EXTMIN', least],
    ['$EXTMAX', most],
  ] as const) {
    writer.pair(9, name);
    writer.point(10, place);
  }
  writer.pairs(9, '$LIMMIN', 10, 0, 20, 0, 9, '$LIMMAX', 10, rect.w * scale, 20, rect.h * scale);
  if (r12) return;
  const { value, code } = dxfUnit(unit);
  writer.pairs(9, '$INSUNITS', 70, code, 9, '$MEASUREMENT', 70, METRIC.includes(value) ? 1 : 0);
  writer.pairs(9, '$LWDISPLAY', 290, 1);
}

/** Declares object types that older programs may not know. */
function writeClasses(writer: DxfEntityWriter): void {
  for (const [name, className, flags, isEntity] of [
    ['IMAGEDEF', 'AcDbRasterImageDef', 0, 0],
    ['IMAGEDEF_REACTOR', 'AcDbRasterImageDefReactor', 1, 0],
    ['RASTERVARIABLES', 'AcDbRasterVariables', 0, 0],
    ['IMAGE', 'AcDbRasterImage', 127, 1],
  ] as const)
    writer.pairs(0, 'CLASS', 1, name, 2, className, 3, 'ISM', 90, flags, 280, 0, 281, isEntity);
}

/** The pairs of a table entry after those that all entries have. */
type Entry = (number | string)[];

function writeTables(writer: DxfEntityWriter, layers: readonly DxfExportLayer[], extents: Extents): void {
  const { r12 } = writer;
  const continuous = r12 ? 'CONTINUOUS' : 'Continuous';
  const standard = r12 ? 'STANDARD' : 'Standard';
  const table = (name: string, subclass: string, entries: readonly Entry[], handles: string[] = []): void => {
    const own = r12 ? '' : writer.h();
    writer.pairs(0, 'TABLE', 2, name);
    if (!r12) writer.pairs(5, own, 330, '0', 100, 'AcDbSymbolTable');
    writer.pair(70, entries.length);
    if (name === 'DIMSTYLE') writer.pair(100, 'AcDbDimStyleTable');
    for (const [i, entry] of entries.entries()) {
      writer.pair(0, name);
      if (!r12) {
        // Handles of dimension styles have a different code.
        writer.pairs(name === 'DIMSTYLE' ? 105 : 5, handles[i] ?? writer.h(), 330, own);
        writer.pairs(100, 'AcDbSymbolTableRecord', 100, subclass);
      }
      writer.pairs(...entry);
    }
    writer.pair(0, 'ENDTAB');
  };
  const lineType = (name: string, description: string, elements: readonly number[] = []): Entry => [
    2,
    name,
    70,
    0,
    3,
    description,
    72,
    65,
    73,
    elements.length,
    40,
    elements.reduce((sum, length) => sum + Math.abs(length), 0),
    ...elements.flatMap(length => (r12 ? [49, length] : [49, length, 74, 0])),
  ];
  const layer = ({ name, color, locked }: DxfExportLayer): Entry => [
    2,
    name,
    70,
    locked ? 4 : 0,
    62,
    nearestAci(color),
    6,
    continuous,
    ...(r12 ? [] : [420, colorToInt24(color), 370, -3, 390, 'F']),
  ];
  if (!r12) table('VPORT', 'AcDbViewportTableRecord', [wholeView(extents)]);
  table('LTYPE', 'AcDbLinetypeTableRecord', [
    ...(r12 ? [] : [lineType('ByBlock', ''), lineType('ByLayer', '')]),
    lineType(continuous, 'Solid line'),
    ...writer.lineTypes.all.map(({ name, elements }) => lineType(name, 'Dashes and gaps', elements)),
  ]);
  const others = layers.filter(({ name }) => name !== '0');
  const zero = layers.find(({ name }) => name === '0') ?? { name: '0', color: '#000000', locked: false };
  table('LAYER', 'AcDbLayerTableRecord', [zero, ...others].map(layer));
  const styles = [[standard, 'arial.ttf'], ...writer.textStyles].map(([name, file]): Entry => {
    return [2, name, 70, 0, 40, 0, 41, 1, 50, 0, 71, 0, 42, 2.5, 3, file, 4, ''];
  });
  table('STYLE', 'AcDbTextStyleTableRecord', styles);
  if (r12) return;
  table('VIEW', '', []);
  table('UCS', '', []);
  table('APPID', 'AcDbRegAppTableRecord', [[2, 'ACAD', 70, 0]]);
  table('DIMSTYLE', 'AcDbDimStyleTableRecord', [[2, standard, 70, 0]]);
  const spaces = SPACES.map((name): Entry => [2, name]);
  table('BLOCK_RECORD', 'AcDbBlockTableRecord', spaces, [writer.owner, writer.paper]);
}

/** Returns the initial view of the drawing, which shows everything. */
function wholeView([[x0, y0], [x1, y1]]: Extents): Entry {
  const [width, height] = [x1 - x0, y1 - y0];
  return [
    2,
    '*ACTIVE',
    70,
    0,
    10,
    0,
    20,
    0,
    11,
    1,
    21,
    1,
    12,
    (x0 + x1) / 2,
    22,
    (y0 + y1) / 2,
    40,
    Math.max(1, height) * 1.1,
    41,
    Math.max(0.1, width / Math.max(1e-6, height)),
  ];
}

const SPACES = ['*Model_Space', '*Paper_Space'];

function writeBlocks(writer: DxfEntityWriter): void {
  for (const [i, name] of SPACES.entries()) {
    const owner = [writer.owner, writer.paper][i];
    writer.pairs(0, 'BLOCK', 5, writer.h(), 330, owner, 100, 'AcDbEntity', 8, '0', 100, 'AcDbBlockBegin');
    writer.pairs(2, name, 70, 0);
    writer.point(10, [0, 0]);
    writer.pairs(3, name, 1, '');
    writer.pairs(0, 'ENDBLK', 5, writer.h(), 330, owner, 100, 'AcDbEntity', 8, '0', 100, 'AcDbBlockEnd');
  }
}

/** Writes the records that aren't drawn. */
function writeObjects(writer: DxfEntityWriter, images: DxfImages): void {
  const [root, groups] = [writer.h(), writer.h()];
  const [dictionary, variables] = images.all.length ? [writer.h(), writer.h()] : [];
  writer.pairs(0, 'DICTIONARY', 5, root, 330, '0', 100, 'AcDbDictionary', 281, 1);
  writer.pairs(3, 'ACAD_GROUP', 350, groups);
  if (dictionary && variables)
    writer.pairs(3, 'ACAD_IMAGE_DICT', 350, dictionary, 3, 'ACAD_IMAGE_VARS', 350, variables);
  writer.pairs(0, 'DICTIONARY', 5, groups, 330, root, 100, 'AcDbDictionary', 281, 1);
  if (dictionary && variables) images.writeObjects(dictionary, variables, root);
}
