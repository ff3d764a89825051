/*
 * Opens or places a drawing through one shared path: the bytes are decoded, parsed and converted
 * at a proposed scale, which gives the dialog a size to show. The drawing is converted again if
 * the user picks another scale or its texts need more fonts. Parsing and converting run in slices
 * that can be aborted. Opening then moves the nodes to the page's origin, while placing passes
 * them on to the open document. A null from reading ends either one early.
 */
import { runInSlices, timeSlices } from '../../base/time-slices';
import { resetBoundsCaches } from '../../core/bounds/node-bounds';
import { createText } from '../../core/document/create-node';
import type { Node, TextNode } from '../../core/document/node';
import { CHAR_DEFAULTS } from '../../core/document/node-defaults';
import { UNITS } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import type { Matrix } from '../../core/geometry/types';
import { familyNames } from '../../engines/type/fonts/catalog';
import { loadTextFonts } from '../../engines/type/fonts/load-text-fonts';
import { MAX_SIDE } from '../../files/format/check-root';
import { fileBaseName } from '../../files/format/file-names';
import type { ImportedDocument } from '../../files/imported-document';
import type { App } from '../../shell/app/app';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import { documentFromImport, placeResultFromImport } from '../import-document';
import type { ImportTree } from '../import-types';
import type { PlaceOptions } from '../importers';
import { placeImported } from '../place/place-imported';
import { placeTargetLayer } from '../place/place-target';
import { type ConvertedDxf, convertDxfInSteps } from './convert/convert-dxf';
import { dxfImportDialog } from './dxf-import-dialog';
import { pointsPerUnit, scaleOfFile } from './dxf-scale';
import { dxfFont } from './fonts';
import { decodeDxfText } from './read/decode-text';
import { type DxfDrawing, parseDxfInSteps } from './read/parse-dxf';

/** The page of an empty drawing. */
const EMPTY_PAGE = { x: 0, y: 0, w: 612, h: 792 };

/** Opens a drawing as a document with a page of its size; null if the user cancels. */
export async function openDxf(
  app: App,
  bytes: Uint8Array,
  fileName: string,
): Promise<ImportedDocument | null> {
  const read = await readDxf(app, bytes, fileName, 'Opening DXF');
  if (!read) return null;
  const { x, y, w, h } = read.bounds ?? EMPTY_PAGE;
  // The page starts at (0, 0), so bounds that start at x = 30 move everything by -30. The nodes
  // are changed in place, and `treeOf` passes on the same map.
  offsetImportNodes(read.nodes, -x, -y);
  // A drawing of one horizontal line has a height of 0 and still gets a page 1 high.
  const side = (length: number) => Math.min(Math.max(1, length), MAX_SIDE);
  // The artboard comes after the spread so that it replaces the one of `treeOf`, which still has
  // the position from before the move.
  return documentFromImport({
    ...treeOf(read),
    artboard: { x: 0, y: 0, w: side(w), h: side(h) },
    name: fileBaseName(fileName) || 'Untitled',
    units: Object.hasOwn(UNITS, read.unit) ? read.unit : 'pt',
  });
}

/** Places a drawing and returns the id of its object; null if the user cancels. */
export async function placeDxf(
  app: App,
  editor: Editor,
  file: File,
  options: PlaceOptions = {},
): Promise<string | null> {
  // Checked before the file is read, so that nobody goes through the dialog without a layer to
  // place into.
  if (!placeTargetLayer(app, editor)) return null;
  const bytes = new Uint8Array(await file.arrayBuffer());
  const read = await readDxf(app, bytes, file.name, 'Importing DXF', editor.doc.root.units);
  if (!read) return null;
  const placed = placeResultFromImport(treeOf(read), { keepsHidden: true });
  // With `||`, an empty name also falls through to the next choice.
  const name = options.name || fileBaseName(file.name) || 'Untitled';
  return placeImported(app, editor, placed, { ...options, name });
}

function treeOf({ layers, nodes, bounds, warnings, patterns }: ConvertedDxf): ImportTree {
  return { layers, nodes, assets: new Map(), artboard: bounds ?? EMPTY_PAGE, warnings, patterns };
}

/** Reads a file at the scale that the user chooses, and returns it with the matching unit. */
async function readDxf(
  app: App,
  bytes: Uint8Array,
  name: string,
  label: string,
  units?: string,
): Promise<(ConvertedDxf & { unit: string }) | null> {
  const families = familyNames();
  const convert = (drawing: DxfDrawing, unitPt: number) =>
    runWithProgress(app, label, (_, signal) =>
      inSlices(convertDxfInSteps(drawing, { unitPt, families }), signal),
    );
  // Parsed once; both conversions below start from this same drawing.
  const drawing = await runWithProgress(app, label, (_, signal) =>
    inSlices(parseDxfInSteps(decodeDxfText(bytes)), signal),
  );
  // The default font must be loaded before the first conversion, which already fits texts by their
  // width.
  const usual = { ...CHAR_DEFAULTS, ...dxfFont('', families) };
  await loadTextFonts([createText('A', 0, 0, { char: usual })]);
  const proposed = drawing && scaleOfFile(drawing, app.prefs.get('interop.dxf'));
  const first = drawing && (await convert(drawing, pointsPerUnit(proposed!)));
  if (!first) return null;
  const { bounds, unitPt } = first;
  // Back in the drawing's own units, so that the dialog can apply any scale: 144 pt at 72 pt per
  // unit are 2 units.
  const extent = bounds && { w: bounds.w / unitPt, h: bounds.h / unitPt };
  const choices = await dxfImportDialog(app, drawing, { name, extent, proposed: proposed!, units });
  if (!choices) return null;
  // Text is fitted by its measured width. That is only known in advance for Latin letters of the default
  // font; other fonts must be loaded first.
  const isUnknown = (node: Node): node is TextNode =>
    node.type === 'text' && (node.char.fontFamily !== usual.fontFamily || /[^\0-\xff]/.test(node.text));
  // Collected from the first conversion, since the fonts that the texts use are only known after
  // it.
  const texts = [...first.nodes.values()].filter(isUnknown);
  if (texts.length) await loadTextFonts(texts);
  // The first result holds only if the scale is unchanged and no text had to wait for its font.
  const isDone = choices.unitPt === unitPt && !texts.length;
  const converted = isDone ? first : await convert(drawing, choices.unitPt);
  return converted && { ...converted, unit: choices.unit };
}

/**
 * The signal is checked whenever the runner calls back between slices. After an abort, this throws
 * the signal's reason instead of going on.
 */
function inSlices<T>(work: Iterator<unknown, T>, signal: AbortSignal): Promise<T> {
  const pause = timeSlices();
  return runInSlices(work, () => {
    signal.throwIfAborted();
    return pause();
  });
}

/**
 * Moves newly imported nodes in place. That is safe, since nothing else uses the records yet, and it avoids a
 * new layout for thousands of texts.
 */
export function offsetImportNodes(nodes: ReadonlyMap<string, Node>, dx: number, dy: number): void {
  // Elements 4 and 5 hold the translation; scale and rotation stay as they are.
  const move = (matrix: Matrix) => {
    matrix[4] += dx;
    matrix[5] += dy;
  };
  for (const node of nodes.values()) {
    if (node.type === 'path')
      for (const anchor of node.anchors) {
        anchor.x += dx;
        anchor.y += dy;
        // Handles are stored as absolute positions, so they must move with their anchor or the
        // curve would change its shape.
        anchor.ix += dx;
        anchor.iy += dy;
        anchor.ox += dx;
        anchor.oy += dy;
      }
    else if (node.type === 'text' || node.type === 'image') move(node.transform);
    // The pattern has its own matrix; left behind, it would slide against the shape that it fills.
    if (node.fill?.type === 'pattern' && node.fill.transform) move(node.fill.transform);
  }
  // Changes in place keep the same node objects, so bounds cached for them before the move would
  // be out of date.
  resetBoundsCaches();
}
