import { runAtOnce } from '../../../base/time-slices';
import { UserError } from '../../../base/user-error';
import { aciColor, opacityOf, trueColor } from '../colors';
import { DXF_INSUNITS } from '../units';
import { type DrawOrder, inDrawOrder, readDrawOrder } from './draw-order';
import {
  type DxfPairs,
  type DxfRange,
  type DxfRecord,
  dxfName,
  dxfNumber,
  dxfNumbers,
  dxfRecordsIn,
  findDxfSections,
  hasDxfCode,
  readDxfPairs,
} from './records';

export interface DxfLayer {
  name: string;
  color: string;
  /** From 0 to 1. */
  opacity: number;
  hidden: boolean;
  locked: boolean;
  /** The name of its line type. */
  ltype: string;
  /** In hundredths of a millimeter; negative if there is none. */
  lineweight: number;
}

export interface DxfBlock {
  name: string;
  base: [x: number, y: number];
  entities: DxfRecord[];
}

/** The values of header variables by name and code. */
export type DxfHeader = ReadonlyMap<string, ReadonlyMap<number, string>>;

export interface DxfDrawing {
  header: DxfHeader;
  /** In the order of the file. */
  layers: Map<string, DxfLayer>;
  /** Dashes (positive), gaps (negative) and dots (0) of line types, by their uppercase names. */
  ltypes: Map<string, number[]>;
  blocks: Map<string, DxfBlock>;
  entities: DxfRecord[];
  /** A key of `DXF_INSUNITS`; 0 if the file doesn't state a unit. */
  units: number;
  unitLabel: string;
  metric: boolean;
  version: string;
}

/** Parses the text of a drawing. */
export function parseDxf(text: string): DxfDrawing {
  return runAtOnce(parseDxfInSteps(text));
}

/** Like `parseDxf`, but in steps, so that the page can stay responsive. */
export function* parseDxfInSteps(text: string): Generator<void, DxfDrawing> {
  const pairs = yield* readDxfPairs(text);
  const sections = findDxfSections(pairs);
  if (!sections.has('ENTITIES') && !sections.has('BLOCKS'))
    throw new UserError('This is not a DXF file, or it is a binary DXF (save it as ASCII DXF).');
  yield;
  const header = readDxfHeader(pairs, sections.get('HEADER'));
  const order = readDrawOrder(pairs, sections.get('OBJECTS'));
  const blocks = readDxfBlocks(pairs, sections.get('BLOCKS'), order);
  yield;
  const entities: DxfRecord[] = [];
  for (const record of groupPolylines(dxfRecordsIn(pairs, sections.get('ENTITIES')))) {
    entities.push(record);
    yield;
  }
  const given = Number(header.get('$INSUNITS')?.get(70) ?? 0);
  const units = Object.hasOwn(DXF_INSUNITS, given) ? given : 0;
  return {
    header,
    blocks,
    entities: inDrawOrder(entities, order),
    units,
    ...readDxfTables(pairs, sections.get('TABLES')),
    unitLabel: DXF_INSUNITS[units].label,
    metric: Number(header.get('$MEASUREMENT')?.get(70) ?? 1) === 1,
    version: header.get('$ACADVER')?.get(1) ?? '',
  };
}

function readDxfHeader(pairs: DxfPairs, range: DxfRange | undefined): DxfHeader {
  const header = new Map<string, Map<number, string>>();
  let variable: Map<number, string> | undefined;
  for (let at = range?.from ?? 0; at < (range?.to ?? 0); at++)
    if (pairs.codes[at] === 9) header.set(pairs.value(at), (variable = new Map()));
    else variable?.set(pairs.codes[at], pairs.value(at));
  return header;
}

function readDxfTables(pairs: DxfPairs, range: DxfRange | undefined): Pick<DxfDrawing, 'layers' | 'ltypes'> {
  const layers = new Map<string, DxfLayer>();
  const ltypes = new Map<string, number[]>();
  for (const record of dxfRecordsIn(pairs, range)) {
    if (record.type === 'LAYER') {
      const layer = readLayer(record);
      layers.set(layer.name, layer);
    } else if (record.type === 'LTYPE') {
      const name = dxfName(record, 2);
      if (name) ltypes.set(name.toUpperCase(), dxfNumbers(record, 49));
    }
  }
  return { layers, ltypes };
}

function readLayer(record: DxfRecord): DxfLayer {
  const color = dxfNumber(record, 62, 7);
  const flags = dxfNumber(record, 70);
  return {
    name: dxfName(record, 2, '0'),
    color: hasDxfCode(record, 420) ? trueColor(dxfNumber(record, 420)) : aciColor(Math.abs(color) || 7),
    opacity: layerOpacity(record),
    // Layers with a negative color or the flag for "frozen" are hidden.
    hidden: color < 0 || (flags & 1) !== 0,
    locked: (flags & 4) !== 0,
    ltype: dxfName(record, 6, 'CONTINUOUS'),
    lineweight: dxfNumber(record, 370, -3),
  };
}

/**
 * Returns the opacity of a layer. The format has no code for it, so programs store it in their extended data.
 */
function layerOpacity({ pairs, from, to }: DxfRecord): number {
  for (let at = from; at + 1 < to; at++)
    if (pairs.codes[at] === 1001 && pairs.value(at) === 'AcCmTransparency')
      return opacityOf(pairs.number(at + 1)) ?? 1;
  return 1;
}

function readDxfBlocks(
  pairs: DxfPairs,
  range: DxfRange | undefined,
  order: DrawOrder,
): Map<string, DxfBlock> {
  const blocks = new Map<string, DxfBlock>();
  let block: DxfBlock | undefined;
  for (const record of dxfRecordsIn(pairs, range)) {
    if (record.type === 'BLOCK') {
      const base: DxfBlock['base'] = [dxfNumber(record, 10), dxfNumber(record, 20)];
      block = { name: dxfName(record, 2), base, entities: [] };
      blocks.set(block.name, block);
    } else if (record.type === 'ENDBLK') block = undefined;
    else block?.entities.push(record);
  }
  for (const each of blocks.values()) each.entities = inDrawOrder([...groupPolylines(each.entities)], order);
  return blocks;
}

/**
 * Adds vertices to polylines and attributes to blocks, since the file lists them as separate records after
 * these.
 */
function* groupPolylines(records: Iterable<DxfRecord>): Generator<DxfRecord, void> {
  let open: DxfRecord | undefined;
  for (const record of records) {
    if (record.type === 'VERTEX' && open?.vertices) {
      const flags = dxfNumber(record, 70);
      // The control points of a smoothed polyline don't lie on it.
      if (!(flags & 16)) open.vertices.push(readVertex(record, flags));
    } else if (record.type === 'ATTRIB' && open?.type === 'INSERT') {
      open.attributes ??= [];
      open.attributes.push(record);
    } else {
      const ends = record.type === 'SEQEND' && !!open;
      open = record.type === 'POLYLINE' || record.type === 'INSERT' ? record : undefined;
      if (record.type === 'POLYLINE') record.vertices = [];
      if (!ends) yield record;
    }
  }
}

function readVertex(record: DxfRecord, flags: number): NonNullable<DxfRecord['vertices']>[number] {
  return {
    x: dxfNumber(record, 10),
    y: dxfNumber(record, 20),
    bulge: dxfNumber(record, 42),
    flags,
    faces: flags & 128 ? [71, 72, 73, 74].map(code => dxfNumber(record, code)) : [],
    width: hasDxfCode(record, 40) ? dxfNumber(record, 40) : undefined,
  };
}

/** Returns a number from the header, or the default. */
export function headerNumber({ header }: DxfDrawing, name: string, code: number, missing: number): number {
  const value = Number(header.get(name)?.get(code) ?? Number.NaN);
  return Number.isFinite(value) ? value : missing;
}
