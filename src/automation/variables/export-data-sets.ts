import type { WorkControls } from '../../base/long-work';
import { UserError } from '../../base/user-error';
import { ZipArchive } from '../../base/zip';
import { containsRect, inflateRect, intersectRect, transformRectBounds } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import { type DocumentView, walkArtwork } from '../../core/document/document-view';
import { atRest, renewed } from '../../core/document/documents-at-rest';
import type { Editor } from '../../core/editor/editor';
import type { ExportRegion } from '../../core/editor/export-region';
import type { Rect } from '../../core/geometry/types';
import { decodedImage } from '../../core/render/decoded-images';
import { letterBox } from '../../engines/type/layout/ink-reach';
import { layoutText } from '../../engines/type/layout/layout';
import { type DeliveryFile, deliverFiles } from '../../files/deliver-files';
import { safeFileName } from '../../files/format/file-names';
import type { ImageNodeData } from '../../io/import-types';
import { KeptPictures } from '../../io/pdf/write/kept-pictures';
import { baseExportName, editorOf, MOST_DOWNLOADS } from '../../output/export/deliver-export';
import { usedOptions } from '../../output/export/format-options';
import { renderFile } from '../../output/export/formats';
import { type LinkSource, linkSourceOf, loadLinkedPicture } from '../../pictures/links/linked-file';
import { chosenPlacement } from '../../pictures/links/replace-image';
import type { App } from '../../shell/app/app';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import { choices } from '../../shell/ui/small-controls';
import { applyDataSet, linkedFilesOf } from './apply-data-set';
import { allBindings, docDataSets, docVariables } from './variables';

/** The root fields that describe the current data set. */
const SAID_OF_DATA_SETS = ['dataSet', 'dataSets', 'filled'] as const;

const FORMATS = { png: 'PNG', svg: 'SVG', pdf: 'PDF' };
type Format = keyof typeof FORMATS;

/** Asks for a format and exports a file for each data set. */
export async function exportEachDataSet(app: App, editor: Editor): Promise<void> {
  const answer = await app.dialogs.form<{ format: Format; zip: boolean }>({
    title: 'Export Each Data Set',
    description: 'The files get the options that were chosen last for their format in Export As.',
    fields: [
      { key: 'format', label: 'Format', type: 'select', value: 'png', options: choices(FORMATS) },
      { key: 'zip', label: 'Put the files in one ZIP', type: 'checkbox', value: true },
    ],
  });
  if (!answer) return;
  const packs = answer.zip || docDataSets(editor.doc).length > MOST_DOWNLOADS;
  const made = await runWithProgress(app, 'Exporting', (onProgress, signal) =>
    dataSetFiles(app, editor, answer.format, { onProgress, signal, packs }),
  );
  if (!made) return;
  const { files, packed, failure, cutOff } = made;
  const name = `${baseExportName(editor)}.zip`;
  const message = await deliverFiles(app, packed && files.length > 1 ? [{ name, blob: packed }] : files);
  if (failure) app.notify(`Export failed: ${failure}`, { error: true });
  else if (message) app.notify(message, { polite: true });
  const outlined = outlinedVariables(editor.doc);
  const warnings = [
    ...(outlined.length
      ? [`Text that was converted to outlines is the same in all files: ${outlined.join(', ')}.`]
      : []),
    ...(cutOff.length
      ? [`Text is cut off by its frame or by the edge of the page in: ${cutOff.join(', ')}.`]
      : []),
  ];
  if (warnings.length)
    await app.dialogs.alert({ title: 'Export Each Data Set', message: warnings.join(' ') });
}

/** Returns the names of variables whose text was converted to outlines, which data sets can't change. */
function outlinedVariables(doc: DocumentView): string[] {
  const ids = new Set<string>();
  walkArtwork(doc, ({ type, bindings }) => {
    if (bindings?.text && type !== 'text') ids.add(bindings.text);
  });
  return docVariables(doc).flatMap(({ id, name }) => (ids.has(id) ? name : []));
}

interface DataSetFiles {
  files: DeliveryFile[];
  /** A ZIP archive of the files, if requested. */
  packed?: Blob;
  /** The reason why the remaining files are missing. */
  failure?: string;
  /** The names of the data sets whose texts aren't shown whole. */
  cutOff: string[];
}

/**
 * Exports each data set from a copy of the document, so that undo steps, collaborators and later edits aren't
 * affected. Each data set is applied to the same original artwork, so that missing values don't come from the
 * previous one.
 */
export function dataSetFiles(
  app: App,
  editor: Editor,
  format: Format,
  { onProgress, signal, packs = false }: WorkControls & { packs?: boolean } = {},
): Promise<DataSetFiles> {
  const placement = chosenPlacement(app);
  const makeFiles = async (doc: Document): Promise<DataSetFiles> => {
    const still = editorOf(doc, editor);
    const sets = docDataSets(doc);
    const pictures = new PicturesInTurn(
      doc,
      linkSourceOf(app, editor),
      sets.map(({ id }) => linkedFilesOf(doc, id)),
      format === 'png',
    );
    const made: DataSetFiles = { files: [], cutOff: [] };
    // Browsers encode pictures in the background, while this packs the previous ones.
    const archive = packs ? new ZipArchive() : null;
    const keptPictures = new KeptPictures(SAID_OF_DATA_SETS);
    for (const [i, { id, name }] of sets.entries()) {
      try {
        const loaded = await pictures.at(i);
        signal?.throwIfAborted();
        doc.transact('Apply Data Set', () => applyDataSet(doc, id, { loaded, placement }));
        await renewed(doc, signal);
        keptPictures.nextFile();
        const fileName = safeFileName(name, 'Data Set');
        for (const file of await exported(app, still, format, { name: fileName, keptPictures })) {
          made.files.push(file);
          archive?.add({ name: file.name, data: file.blob });
        }
        if (isTextCutOff(doc)) made.cutOff.push(name);
      } catch (error) {
        signal?.throwIfAborted();
        made.failure = (error as Partial<Error>)?.message || 'Something went wrong.';
        break;
      }
      doc.takeBack();
      forgetPictures(doc, editor.doc);
      onProgress?.((i + 1) / sets.length);
    }
    return { ...made, packed: await archive?.finish() };
  };
  return atRest(editor.doc, makeFiles, signal);
}

/**
 * Exports the document with the last used options for the format: one PDF file with a page for each artboard,
 * or one picture for each artboard.
 */
async function exported(
  app: App,
  editor: Editor,
  format: Format,
  { name, keptPictures }: { name: string; keptPictures: KeptPictures },
): Promise<DeliveryFile[]> {
  const { artboards } = editor.doc;
  const options = { ...usedOptions(app, format), ...(format === 'pdf' && { keptPictures }) };
  const render = (region: ExportRegion, fileName: string) =>
    renderFile(app, editor, format, region, { ...options, title: name, fileName, hasSiblings: true });
  if (format === 'pdf')
    return [{ name: `${name}.pdf`, blob: await render(artboards.length ? { rects: artboards } : {}, name) }];
  const files: DeliveryFile[] = [];
  // A document without artboards is exported at the size of its artwork.
  for (let artboard = 0; artboard < Math.max(1, artboards.length); artboard++) {
    const title = safeFileName(artboards[artboard]?.name, `Artboard ${artboard + 1}`);
    const fileName = artboards.length > 1 ? `${name}-${title}` : name;
    files.push({ name: `${fileName}.${format}`, blob: await render({ artboard }, fileName) });
  }
  return files;
}

/**
 * Whether one of the texts that data sets fill isn't shown whole: frames and paths cut off what doesn't fit,
 * and the edge of a page cuts off letters.
 */
function isTextCutOff(doc: Document): boolean {
  const texts = [...allBindings(doc).values()].flatMap(bindings =>
    bindings.flatMap(({ node, slot }) => (slot === 'text' && !doc.isHidden(node.id) ? node : [])),
  );
  return texts.some(node => {
    if (node.type !== 'text') return false;
    const { overflow, story } = layoutText(node);
    if (story?.overflow ?? overflow) return true;
    const box = letterBox(node);
    if (!box) return false;
    const letters = transformRectBounds(box, node.transform);
    const isCut = (page: Rect) =>
      intersectRect(page, letters) && !containsRect(inflateRect(page, 0.5), letters);
    return doc.artboards.some(isCut);
  });
}

/** Removes pictures that only one data set has used from the copy. */
function forgetPictures(copy: Document, { assets }: Document): void {
  for (const id of copy.assets.keys()) if (!assets.has(id)) copy.assets.delete(id);
}

/** The number of data sets whose pictures are loaded in advance. Parallel reads take no extra time. */
const AHEAD = 8;

/** Loads the pictures of successive data sets in advance, and keeps each one until its last use. */
class PicturesInTurn {
  private readonly doc: Document;
  private readonly source: LinkSource;
  /** For each data set, its picture paths and whether the design already shows them. */
  private readonly needed: readonly ReadonlyMap<string, boolean>[];
  /** Whether the pictures are drawn. Other formats embed them without decoding. */
  private readonly drawnSoon: boolean;
  private readonly lastUse = new Map<string, number>();
  private readonly pictures = new Map<string, Promise<ImageNodeData>>();

  constructor(
    doc: Document,
    source: LinkSource,
    needed: readonly ReadonlyMap<string, boolean>[],
    drawnSoon: boolean,
  ) {
    this.drawnSoon = drawnSoon;
    this.doc = doc;
    this.source = source;
    this.needed = needed;
    for (const [i, paths] of needed.entries()) for (const path of paths.keys()) this.lastUse.set(path, i);
  }

  /**
   * Returns the pictures of a data set. Reloads even those that the design shows, since their files may have
   * changed. If a file is missing, the design's picture is kept.
   */
  async at(index: number): Promise<Map<string, ImageNodeData>> {
    for (const [path, last] of this.lastUse) if (last < index) this.pictures.delete(path);
    const loaded = new Map<string, ImageNodeData>();
    const missed: string[] = [];
    const coming = [...this.needed[index]].map(async ([path, isShown]) => {
      try {
        loaded.set(path, await this.load(path));
      } catch (error) {
        if (!isShown) missed.push((error as Partial<Error>)?.message || `Could not load ${path}.`);
      }
    });
    await Promise.all(coming);
    if (missed.length) throw new UserError(missed.join(' '));
    // Loading ahead starts only now, so that it doesn't delay the first file.
    for (const paths of this.needed.slice(index + 1, index + 1 + AHEAD))
      for (const path of paths.keys()) this.load(path).catch(() => {});
    return loaded;
  }

  private load(path: string): Promise<ImageNodeData> {
    const known = this.pictures.get(path);
    if (known) return known;
    const picture = loadLinkedPicture(this.source, path, { drawnSoon: this.drawnSoon }).then(found => {
      this.doc.assets.set(found.assetId, found.asset);
      // Starts decoding in the background.
      decodedImage(this.doc, found.assetId);
      return found;
    });
    this.pictures.set(path, picture);
    return picture;
  }
}
