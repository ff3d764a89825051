import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { transactionsEnded } from '../../editing/operations/results';
import type { ImageNodeData } from '../../io/import-types';
import { isGraph } from '../../live/graph/graph-record';
import { updateGraph } from '../../live/graph/legend-keys';
import { decimalSignOf } from '../../live/graph/read-numbers';
import { linkedPath, linkSourceOf, linkToPath, loadLinkedPicture } from '../../pictures/links/linked-file';
import type { LinkPlacement } from '../../pictures/links/placement';
import { chosenPlacement, replacePicture } from '../../pictures/links/replace-image';
import type { App } from '../../shell/app/app';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import { boundBesideDrawing, fillBesideDrawing } from './beside-the-drawing';
import { dataSetsNow, filledBy } from './corrections';
import { bareText, parseTsv, parseVisibilityValue, tableToTsv } from './data-tables';
import { filledText, rememberLooks } from './fill-text';
import type { DataSet, ShownPicture, Variable, VariableType, VariableValue } from './variable-types';
import { allBindings, docDataSets, docVariables } from './variables';

/** The loaded pictures by path, and how they are fitted into image frames. */
export interface DataSetPictures {
  loaded: ReadonlyMap<string, ImageNodeData>;
  placement: LinkPlacement;
}

interface ShowingMeans extends DataSetPictures, Pick<DataSet, 'id' | 'decimal'> {
  /** The picture that the data set stores instead of the linked file. */
  kept?: ShownPicture;
}

/** Applies a value to an object, by variable type. Objects that already show the value aren't changed. */
const SHOW: Readonly<
  Record<VariableType, (doc: Document, node: Node, value: VariableValue, means: ShowingMeans) => void>
> = {
  text(doc, node, value, { id }) {
    const patch = node.type === 'text' && filledText(node, String(value), id);
    if (patch) doc.update(node.id, patch);
  },
  visibility(doc, node, value) {
    const hidden = !parseVisibilityValue(value);
    if (hidden !== !!node.hidden) doc.update(node.id, { hidden });
  },
  image(doc, node, value, { loaded, placement, kept }) {
    const picture = loaded.get(pictureAddress(doc, value, kept));
    if (node.type !== 'image' || !picture) return;
    const path = kept?.path ?? bareText(value);
    const isShown = linkedPath(node.link) === path && doc.assets.get(node.asset)?.data === picture.asset.data;
    const link = path ? linkToPath(path) : undefined;
    if (!isShown) replacePicture(doc, node, picture, { placement, link });
  },
  graph(doc, node, value, { decimal: inDoubt }) {
    if (!isGraph(node)) return;
    const data = parseTsv(String(value));
    const decimal = inDoubt ? decimalSignOf(data, inDoubt) : node.live.decimal;
    const isShown = node.live.decimal === decimal && tableToTsv(node.live.data) === tableToTsv(data);
    if (!isShown) updateGraph(doc, node.id, { data, decimal });
  },
};

/** Returns where to load a picture: the data URL of a stored picture, or else the path of its file. */
const pictureAddress = (doc: DocumentView, value: VariableValue, kept: ShownPicture | undefined): string =>
  (kept && doc.assets.get(kept.asset)?.data) || bareText(value);

/**
 * Applies a data set to all bound objects. Must run inside a transaction. Returns false for an unknown id.
 * Changes made by hand are first saved in the previous data set. An image whose picture is missing from
 * `pictures` isn't changed, but it is hidden if it would show the picture of another data set.
 */
export function applyDataSet(doc: Document, id: string, pictures: DataSetPictures): boolean {
  const dataSets = dataSetsNow(doc);
  if (dataSets !== docDataSets(doc)) doc.updateRoot({ dataSets });
  const set = dataSets.find(each => each.id === id);
  if (set) fillObjects(doc, set, pictures);
  return !!set;
}

/** Makes a data set the current one and fills all bound objects, inside a transaction. */
export function fillObjects(
  doc: Document,
  set: DataSet,
  pictures: DataSetPictures = { loaded: new Map(), placement: 'fit' },
): void {
  setBlanksHidden(doc, false);
  showValues(doc, set, pictures);
  doc.updateRoot({ dataSet: set.id, filled: filledBy(doc, set) });
  setBlanksHidden(doc, true);
}

/** Hides or shows the images that would show another data set's picture. */
function setBlanksHidden(doc: Document, hidden: boolean): void {
  for (const [id, { instead }] of Object.entries(doc.root.filled ?? {}))
    if (instead === 'nothing' && doc.get(id)) doc.update(id, { hidden });
}

/** Applies a data set's values to all bound objects. Skips images without a picture. */
function showValues(
  doc: Document,
  { id: dataSet, values, decimal, pictures: kept }: DataSet,
  pictures: DataSetPictures,
): void {
  rememberLooks(doc);
  const variables = docVariables(doc).filter(({ id }) => Object.hasOwn(values, id));
  const show = (piece: Document, node: Node, { id, type }: Variable) => {
    const means = { ...pictures, id: dataSet, decimal, kept: kept?.[id] };
    SHOW[type](piece, piece.get(node.id)!, values[id], means);
    // Mark even objects that already show the value: what others do to them belongs to this data set.
    if (type !== 'visibility' && piece.get(node.id)!.dataSet !== dataSet) piece.update(node.id, { dataSet });
  };
  const bindings = allBindings(doc);
  for (const each of variables)
    for (const { node, slot } of bindings.get(each.id) ?? []) if (slot === each.type) show(doc, node, each);
  fillBesideDrawing(doc, (piece, node) => {
    for (const each of variables) if (node.bindings?.[each.type] === each.id) show(piece, node, each);
  });
}

/** Returns the paths of a data set's pictures, and whether all of their images already show them. */
export function linkedFilesOf(doc: DocumentView, id: string): Map<string, boolean> {
  const dataSets = dataSetsNow(doc);
  const { values = {}, pictures } = dataSets.find(set => set.id === id) ?? {};
  const current = dataSets.find(set => set.id === doc.root.dataSet);
  const bindings = allBindings(doc);
  const beside = boundBesideDrawing(doc);
  const files = new Map<string, boolean>();
  for (const { id: variable, type } of docVariables(doc)) {
    if (type !== 'image' || !Object.hasOwn(values, variable)) continue;
    const kept = pictures?.[variable];
    const address = pictureAddress(doc, values[variable], kept);
    const images = [
      ...(bindings.get(variable) ?? []).map(({ node }) => node),
      ...beside.filter(({ bindings }) => bindings!.image === variable),
    ].filter(node => node.type === 'image');
    if (!address || !images.length) continue;
    // A picture that was edited for one data set differs from the linked file.
    const isFile = !current?.pictures?.[variable];
    const areShown = images.every(({ link, asset }) =>
      kept ? asset === kept.asset : isFile && linkedPath(link) === address,
    );
    files.set(address, areShown && files.get(address) !== false);
  }
  return files;
}

/** Returns the paths of pictures that at least one image doesn't show yet. */
export const changedLinkedFiles = (doc: DocumentView, id: string): Set<string> =>
  new Set([...linkedFilesOf(doc, id)].flatMap(([path, isShown]) => (isShown ? [] : path)));

/**
 * Applies a data set in an open document as one undo step. Reports missing files; their images aren't
 * changed. Returns false if, after loading, another document is active, `isWanted` returns false, or the user
 * has canceled.
 */
export async function showDataSet(
  app: App,
  editor: Editor,
  id: string,
  isWanted = () => true,
): Promise<boolean> {
  const { doc } = editor;
  const paths = changedLinkedFiles(doc, id);
  const loaded = paths.size ? await loadPictures(app, editor, paths) : new Map<string, ImageNodeData>();
  if (!loaded) return false;
  await transactionsEnded(doc);
  if (app.editor !== editor || !isWanted()) return false;
  const pictures = { loaded, placement: chosenPlacement(app) };
  return doc.transact('Apply Data Set', () => applyDataSet(doc, id, pictures));
}

/** Loads pictures and shows the progress. Returns null if the user cancels. */
function loadPictures(
  app: App,
  editor: Editor,
  paths: ReadonlySet<string>,
): Promise<Map<string, ImageNodeData> | null> {
  const source = linkSourceOf(app, editor);
  return runWithProgress(app, 'Loading pictures', async (onProgress, signal) => {
    const loaded = new Map<string, ImageNodeData>();
    let done = 0;
    const load = async (path: string) => {
      try {
        loaded.set(path, await loadLinkedPicture(source, path));
      } catch (error) {
        if (signal.aborted) return;
        app.notify((error as Partial<Error>)?.message || `Could not load ${path}.`, { error: true });
      }
      onProgress(++done / paths.size);
    };
    // Reading a file can't be aborted, but canceling ends the wait for it.
    const canceled = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason));
    });
    await Promise.race([Promise.all([...paths].map(load)), canceled]);
    return loaded;
  });
}
