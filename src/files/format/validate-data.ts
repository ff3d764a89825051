import { isFiniteNumber } from '../../base/numbers';
import type { Artboard, Asset, LayerNode, Node, RootRecord, Sides } from '../../core/document/node';
import { DEFAULT_SWATCHES } from '../../core/document/node-defaults';
import { repairTree } from '../../core/document/repair-tree';
import { readPattern } from '../../paint/patterns/read-pattern';
import { TYPE_OPTIONS_DEFAULTS } from '../../type/options/type-options';
import { soundBrushes } from './check-brushes';
import { checkNode, isSoundSubtree } from './check-nodes';
import { isPaint } from './check-paints';
import { soundSlices } from './check-slices';
import { isNamedLook, soundLook } from './check-styles';
import { soundTextStyle } from './check-text';
import { isNumberList, isRecord, isText, type Raw, soundLike, soundList } from './check-values';
import { FileFormatError } from './file-format-error';
import { FORMAT_VERSION } from './write-document';

/**
 * File data whose nodes and assets can be trusted. Their ids come from outside, so they are keys of maps and
 * never of plain objects.
 */
export interface CheckedData {
  version: number;
  nodes: Map<string, Node>;
  assets: Map<string, Asset>;
  comments: Raw | null;
  /** Who wrote the file, when, and its thumbnail; never used to build the document. */
  meta: Raw;
}

/**
 * Checks a parsed file and repairs its artwork; `repaired` counts what had to go. What can't be a document is
 * refused with a `FileFormatError`.
 */
export function validateData(value: unknown): { data: CheckedData; repaired: number } {
  const { version, nodes: rawNodes, assets, comments, meta } = checkEnvelope(value);
  const nodes = new Map<string, Node>([['root', soundRoot(rawNodes.root as Raw)]]);
  let repaired = 0;
  for (const id of Object.keys(rawNodes)) {
    if (id === 'root') continue;
    const raw = rawNodes[id];
    const named = isRecord(raw) && raw.id !== id ? { ...raw, id } : raw;
    const node = checkNode(named);
    if (node !== named) repaired++;
    if (node) nodes.set(id, node);
  }
  repaired += repairTree(nodes);
  ensureLayer(nodes);
  const data = {
    version,
    nodes,
    assets: soundAssets(assets),
    comments: isRecord(comments) ? comments : null,
    meta: isRecord(meta) ? meta : {},
  };
  return { data, repaired };
}

/** A number for all sides, or a record whose bad or missing sides count as 0. */
export function normalizeBleed(value: unknown): Sides {
  const side = (each: unknown) => (isFiniteNumber(each) && each >= 0 ? each : 0);
  if (isFiniteNumber(value)) return { top: value, bottom: value, left: value, right: value };
  const { top, bottom, left, right } = isRecord(value) ? value : {};
  return { top: side(top), bottom: side(bottom), left: side(left), right: side(right) };
}

/** The members of the file, once it is clear that this is a document of a version that can be read. */
function checkEnvelope(value: unknown): Raw & { version: number; nodes: Raw } {
  if (!isRecord(value)) throw new FileFormatError('This file is not a Tessary document.');
  const { format, version = 0, nodes } = value;
  if (format && format !== 'tessary')
    throw new FileFormatError(
      `This file is a "${String(format).slice(0, 40)}" file, not a Tessary document.`,
      'format',
    );
  if (typeof version !== 'number' || !Number.isInteger(version) || version < 0)
    throw new FileFormatError('The document version is not valid.', 'version');
  if (version > FORMAT_VERSION)
    throw new FileFormatError(
      `This document was saved by a newer version of Tessary (format ${version}). Reload the app to get the latest version, then open it again.`,
      'newer',
    );
  if (!isRecord(nodes))
    throw new FileFormatError('The document has no artwork data. The file may be damaged.', 'damaged');
  if (!isRecord(nodes.root))
    throw new FileFormatError('The document is missing its root. The file may be damaged.', 'damaged');
  return { ...value, version, nodes };
}

/**
 * In points. Rulers, grids and printed pages are counted along artboards, and far beyond what anybody draws that
 * never ends.
 */
const [MAX_DISTANCE, MAX_SIDE] = [1e9, 1e6];

/** The root with everything that the program reads from it unasked. */
function soundRoot(raw: Raw): RootRecord {
  const {
    children,
    guides,
    swatches,
    swatchGroups,
    patterns,
    graphicStyles,
    paraStyles,
    units,
    grid,
    name,
    colorMode,
    rasterResolution,
    exportAssets,
    assetExportSettings,
    savedSelections,
  } = raw;
  const root = {
    ...withoutBadArtwork(raw),
    id: 'root',
    type: 'root',
    children: Array.isArray(children) ? children : [],
    artboards: soundArtboards(raw.artboards),
    guides: soundList(guides, isGuide) ?? [],
    swatches: withNames(soundList(swatches, isSwatch) ?? DEFAULT_SWATCHES.map(swatch => ({ ...swatch }))),
    ...(swatchGroups !== undefined && { swatchGroups: withNames(soundList(swatchGroups, isNamed) ?? []) }),
    ...(patterns !== undefined && {
      patterns: (soundList(patterns, isNamed) ?? []).flatMap(each => readPattern(each) ?? []),
    }),
    ...(graphicStyles !== undefined && { graphicStyles: soundGraphicStyles(graphicStyles) }),
    ...(raw.brushes !== undefined && { brushes: soundBrushes(raw.brushes) }),
    paraStyles: soundTextStyles(paraStyles),
    ...(raw.charStyles !== undefined && { charStyles: soundTextStyles(raw.charStyles) }),
    units: isText(units) ? units : 'pt',
    grid: isGrid(grid) ? grid : { spacing: 72, subdivisions: 8 },
    name: isText(name) ? name : 'Untitled',
    ...(exportAssets !== undefined && {
      exportAssets: withNames(soundList(exportAssets, isNodeList) ?? []),
    }),
    ...(savedSelections !== undefined && {
      savedSelections: withNames(soundList(savedSelections, isNodeList) ?? []),
    }),
    ...(raw.slices !== undefined && { slices: soundSlices(raw.slices) }),
    ...(assetExportSettings !== undefined && { assetExportSettings: soundExportScales(assetExportSettings) }),
    ...(raw.typeOptions !== undefined && { typeOptions: soundLike(raw.typeOptions, TYPE_OPTIONS_DEFAULTS) }),
    colorMode: colorMode === 'CMYK' ? 'CMYK' : 'RGB',
    bleed: normalizeBleed(raw.bleed),
    rasterResolution: isFiniteNumber(rasterResolution) && rasterResolution > 0 ? rasterResolution : 72,
  };
  return root as unknown as RootRecord;
}

/** The definitions among the fields of a root, as those of a file. */
export function soundDefinitions(raw: Raw): Pick<RootRecord, (typeof DEFINITION_LISTS)[number]> {
  const root = soundRoot({ ...raw, swatches: raw.swatches ?? [] });
  const given = DEFINITION_LISTS.filter(key => raw[key] !== undefined);
  return Object.fromEntries(given.map(key => [key, root[key]])) as Pick<RootRecord, (typeof given)[number]>;
}

const DEFINITION_LISTS = [
  'swatches',
  'patterns',
  'brushes',
  'graphicStyles',
  'charStyles',
  'paraStyles',
] as const;

function soundArtboards(value: unknown): Artboard[] {
  const artboards = soundList(value, isArtboard);
  if (artboards?.length) return withNames(artboards);
  return [{ id: 'a-recovered', name: 'Artboard 1', x: 0, y: 0, w: 612, h: 792 }];
}

function isArtboard(value: unknown): value is Artboard {
  if (!isRecord(value) || !isNumberList([value.x, value.y, value.w, value.h])) return false;
  const { x, y, w, h } = value as unknown as Artboard;
  return (
    Math.max(Math.abs(x), Math.abs(y)) <= MAX_DISTANCE && Math.min(w, h) > 0 && Math.max(w, h) <= MAX_SIDE
  );
}

const isNamed = (value: unknown): value is Raw => isRecord(value) && isText(value.id);

const soundGraphicStyles = (value: unknown): Raw[] =>
  withNames(soundList(value, isNamed) ?? [])
    .filter(isNamedLook)
    .map(each => ({ ...each, style: soundLook(each.style) }));

/** An exported asset or a saved selection. */
const isNodeList = (value: unknown): value is Raw =>
  isNamed(value) && Array.isArray(value.ids) && value.ids.every(isText);

/** Without any scale left, those that the program starts with. */
function soundExportScales(value: unknown): Raw[] | undefined {
  const isScale = (entry: unknown): entry is Raw =>
    isRecord(entry) &&
    Number(entry.scale) > 0 &&
    isFiniteNumber(entry.scale) &&
    isText(entry.suffix) &&
    isText(entry.format);
  const scales = soundList(value, isScale);
  return scales?.length ? scales : undefined;
}

const isSwatch = (value: unknown): value is Raw => isNamed(value) && !!value.paint && isPaint(value.paint);

/** Entries whose name is no text get an empty one. */
const withNames = <T extends object>(entries: readonly T[]): T[] =>
  entries.map(entry => (isText((entry as Raw).name) ? entry : { ...entry, name: '' }));

const isGuide = (value: unknown): value is Raw =>
  isRecord(value) && (value.axis === 'x' || value.axis === 'y') && isFiniteNumber(value.pos);

const isGrid = (value: unknown) =>
  isRecord(value) &&
  isNumberList([value.spacing, value.subdivisions]) &&
  +value.spacing! >= 1e-3 &&
  +value.subdivisions! >= 1 &&
  +value.subdivisions! <= 1e6;

const soundTextStyles = (value: unknown): Raw[] =>
  withNames(soundList(value, isNamed) ?? []).map(soundTextStyle);

/**
 * Patterns, brushes and their like carry artwork of their own in the root's lists. An entry whose artwork runs in
 * circles would hang whoever draws it, so it goes.
 */
function withoutBadArtwork(root: Raw): Raw {
  const sound = { ...root };
  for (const [key, value] of Object.entries(root)) {
    if (Array.isArray(value)) sound[key] = value.filter(entry => hasSoundArtwork(entry, 0));
  }
  return sound;
}

function hasSoundArtwork(value: unknown, depth: number): boolean {
  if (typeof value !== 'object' || value === null) return true;
  if (depth > 100) return false;
  if (isRecord(value) && isText(value.root) && Array.isArray(value.nodes)) return isSoundSubtree(value);
  return Object.values(value).every(member => hasSoundArtwork(member, depth + 1));
}

/** A document without any layer can't take new artwork. */
function ensureLayer(nodes: Map<string, Node>): void {
  const root = nodes.get('root') as RootRecord;
  if (root.children.some(id => nodes.get(id)?.type === 'layer')) return;
  const layer: LayerNode = {
    id: 'l-recovered',
    type: 'layer',
    name: 'Layer 1',
    color: '#4f80ff',
    children: [],
    hidden: false,
    locked: false,
    parent: 'root',
  };
  nodes.set(layer.id, layer);
  nodes.set('root', { ...root, children: [...root.children, layer.id] });
}

/** Pictures are data inside the file, unless they are marked as links. */
export function soundAssets(value: unknown): Map<string, Asset> {
  const assets = new Map<string, Asset>();
  if (!isRecord(value)) return assets;
  for (const [id, asset] of Object.entries(value)) {
    if (!isRecord(asset) || !isText(asset.data)) continue;
    if (asset.external === true || asset.data.startsWith('data:')) assets.set(id, asset as unknown as Asset);
  }
  return assets;
}
