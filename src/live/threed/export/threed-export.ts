import { UserError } from '../../../base/user-error';
import { createZip } from '../../../base/zip';
import { visualBounds } from '../../../core/bounds/node-bounds';
import { rectsIntersect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import { type ExportRegion, exportRegion, shownLayers } from '../../../core/editor/export-region';
import type { Rect } from '../../../core/geometry/types';
import { artworkSettled } from '../../../core/live/settled-artwork';
import { deliverFiles } from '../../../files/deliver-files';
import { safeFileName, stripKnownExtension } from '../../../files/format/file-names';
import type { ExportedFile, FormatOptions, OptionsForm } from '../../../io/exporters';
import type { App } from '../../../shell/app/app';
import type { FormKit } from '../../../shell/ui/form-kit';
import { isThreeDObject } from '../threed-effect';
import { collectSolids, type Orientation } from './collect-solids';
import { writeGLB } from './write-glb';
import { objName, writeOBJ } from './write-obj';

export type ThreeDFormat = 'obj' | 'glb';

const ORIENTATIONS = [
  { value: 'view', label: 'As shown (with the 3D rotation)' },
  { value: 'model', label: 'Unturned (front view)' },
];

/** Units of length with the size of a point in each. */
const UNITS = [
  { value: 'mm', label: 'Millimeters', perPoint: 25.4 / 72 },
  { value: 'cm', label: 'Centimeters', perPoint: 2.54 / 72 },
  { value: 'in', label: 'Inches', perPoint: 1 / 72 },
  { value: 'pt', label: 'Points', perPoint: 1 },
  { value: 'm', label: 'Meters', perPoint: 0.0254 / 72 },
];

export function threeDExportOptions(values: FormatOptions, kit: FormKit, format: ThreeDFormat): OptionsForm {
  const orientation = kit.select(ORIENTATIONS, values.orientation ?? 'view');
  const isObj = format === 'obj';
  const units = kit.select(
    isObj ? UNITS : [{ value: 'm', label: 'Meters (real size)' }],
    isObj ? (values.units ?? 'mm') : 'm',
  );
  const help = 'The file also gets a material library (.mtl); both come in a ZIP archive.';
  return {
    fields: [
      kit.row('Orientation', orientation),
      isObj ? kit.row('One unit is', units, { help }) : kit.row('Units', units),
    ],
    read: () => ({ orientation: orientation.value, ...(isObj && { units: units.value }) }),
  };
}

export async function renderThreeDExport(
  editor: Editor,
  region: ExportRegion,
  options: FormatOptions,
  format: ThreeDFormat,
): Promise<ExportedFile> {
  const { rect, ids } = exportRegion(
    editor,
    'rects' in region ? { ...region, rect: region.rects[0] } : region,
  );
  const { doc } = editor;
  await artworkSettled(doc, ids);
  const objects = ids ? threeDObjectsIn(doc, ids) : threeDObjectsIn(doc, shownLayers(doc), rect);
  return exportThreeD(doc, objects, format, { title: editor.name, ...options });
}

/**
 * Returns the visible 3D objects among the nodes and their descendants, optionally only those within `rect`.
 */
function threeDObjectsIn(doc: DocumentView, ids: readonly string[], rect?: Rect): Node[] {
  return ids.flatMap(id => {
    const node = doc.get(id);
    if (!node || node.hidden) return [];
    if (!isThreeDObject(node)) return threeDObjectsIn(doc, node.children ?? [], rect);
    const bounds = rect && visualBounds(doc, node);
    return !rect || (bounds && rectsIntersect(bounds, rect)) ? [node] : [];
  });
}

async function exportThreeD(
  doc: DocumentView,
  objects: readonly Node[],
  format: ThreeDFormat,
  options: FormatOptions,
): Promise<ExportedFile> {
  const solids = collectSolids(doc, objects, (options.orientation as Orientation) ?? 'view');
  if (!solids.length) throw new UserError('There are no 3D objects to export.');
  const name = exportBaseName(options.title);
  if (format === 'glb')
    return new Blob([writeGLB(solids, { scale: 0.0254 / 72, name })], { type: 'model/gltf-binary' });
  const unit = UNITS.find(({ value }) => value === options.units) ?? UNITS[0];
  const { obj, mtl } = writeOBJ(solids, { scale: unit.perPoint, name });
  const archive = await createZip([
    { name: `${name}.obj`, data: obj },
    { name: `${objName(name)}.mtl`, data: mtl },
  ]);
  return Object.assign(archive, { fileExt: 'zip' });
}

function exportBaseName(title: unknown): string {
  return safeFileName(stripKnownExtension(String(title ?? '')));
}

/** Exports the selected 3D objects to a file. Returns whether that succeeded. */
export async function exportThreeDTargets(
  app: App,
  objects: readonly Node[],
  format: ThreeDFormat,
): Promise<boolean> {
  const { editor } = app;
  if (!editor || !objects.length) return false;
  try {
    const ids = objects.map(({ id }) => id);
    await artworkSettled(editor.doc, ids);
    const blob = await exportThreeD(editor.doc, objects, format, { title: editor.name });
    const name = `${exportBaseName(editor.name)}.${blob.fileExt ?? format}`;
    const message = await deliverFiles(app, [{ name, blob }]);
    if (message) app.notify(message);
    return true;
  } catch (error) {
    app.notify((error as Error).message || 'The 3D export failed.', { error: true });
    return false;
  }
}
