/*
 * Carries out the commands that trace images and that release or expand traces. Tracing runs first
 * and changes nothing in the document; the results are then put in by a single transaction, after
 * checking that the editor and the images are still there. The user can go on working during the
 * waits, so whatever was read before an await is compared or read again after it.
 */
import { artworkReady } from '../../base/artwork-modules';
import { pluralCount } from '../../base/plural-count';
import { transactionsEnded } from '../../editing/operations/results';
import type { App } from '../../shell/app/app';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import { dissolveGroups } from '../dissolve-groups';
import { expandTraceObject, makeTraceObject, releaseTraceObject } from './trace-edits';
import { traceImageAsset } from './trace-image-asset';
import { type KeyedTraceResult, selectedImages, selectedTraceObjects } from './trace-object';
import { savedTraceSettings, saveTraceSettings, type TraceSettings } from './trace-presets';
import { TRACE_FAILED } from './trace-service';

interface TraceRequest {
  /** Creates plain paths instead of live traces. */
  expand?: boolean;
  /** Defaults to the saved settings. */
  settings?: TraceSettings;
}

/** Traces the selected images, selects the results and returns their ids. */
export async function traceSelectedImages(
  app: App,
  { expand = false, settings = savedTraceSettings(app.prefs) }: TraceRequest = {},
): Promise<string[]> {
  const editor = app.editor;
  const images = selectedImages(editor);
  if (!editor || !images.length) return [];
  const { doc } = editor;
  // Remembered to find out after tracing whether the user has selected something else in the
  // meantime.
  const { selectionChanges } = editor;
  let results: KeyedTraceResult[] | null;
  try {
    results = await runWithProgress(app, 'Tracing image', async (onProgress, signal) => {
      const all: KeyedTraceResult[] = [];
      // The images are traced one after the other and share one progress bar: half way through the
      // second of four it stands at (1 + 0.5) / 4 = 0.375. The order also matters later, since
      // results are matched to images by index.
      for (const [i, image] of images.entries()) {
        const tell = (share: number) => onProgress((i + share) / images.length);
        all.push(await traceImageAsset(doc, image, settings.options, { onProgress: tell, signal }));
      }
      // Catches a cancellation that comes too late for the last image to notice, so that its
      // result isn't used.
      signal.throwIfAborted();
      return all;
    });
  } catch (error) {
    app.notify((error as Error).message || TRACE_FAILED, { error: true });
    return [];
  }
  if (!results) return [];
  // Expanding before the artwork code has loaded would result in the source image.
  await artworkReady();
  await transactionsEnded(doc);
  // The editor may have been closed during the waits above.
  if (!app.editors.includes(editor)) return [];
  const hasNewSelection = editor.selectionChanges !== selectionChanges;
  const made = doc.transact(expand ? 'Trace and Expand' : 'Trace Image', () => {
    // Returning an empty array drops an image from the ids, so one that can no longer be traced
    // doesn't stop the others.
    const ids = images.flatMap(({ id, asset }, i) => {
      const image = doc.get(id);
      // The image may have been replaced, moved or traced in the meantime.
      if (image?.type !== 'image' || image.asset !== asset || image.parent !== images[i].parent) return [];
      const trace = makeTraceObject(doc, id, { ...settings, result: results[i] });
      // Expanding goes through a trace object made just before, within the same transaction. If
      // either step gives nothing, the image adds no id.
      return (expand && trace ? expandTraceObject(doc, trace.id) : trace)?.id ?? [];
    });
    // A selection made while tracing was running is kept; the new objects are then only returned.
    if (!hasNewSelection) editor.select(ids);
    return ids;
  });
  // Reached only after tracing has succeeded, so cancelled or failed runs don't change the saved
  // settings.
  saveTraceSettings(app.prefs, settings);
  const sum = (count: 'paths' | 'anchors') => results.reduce((total, { stats }) => total + stats[count], 0);
  const found = `${pluralCount(sum('paths'), 'path')}, ${pluralCount(sum('anchors'), 'anchor')}`;
  app.notify(`Traced: ${found}.`, { polite: true });
  return made;
}

export async function releaseTraces(app: App): Promise<void> {
  const { doc } = app.editor!;
  const ids = selectedTraceObjects(app.editor).map(({ id }) => id);
  // A trace that gives nothing back on release adds nothing to the ids, unlike in expandTraces,
  // where it stands for itself.
  await dissolveGroups(app, 'Release Trace', ids, id => releaseTraceObject(doc, id) ?? []);
}

/** Expands the selected traces. Those without a result stay unchanged. */
export async function expandTraces(app: App): Promise<void> {
  const { editor } = app;
  await artworkReady();
  // Loading the artwork code may take a while. If another editor is active by then, its selection
  // isn't the one the command was meant for.
  if (!editor || app.editor !== editor) return;
  const { doc } = editor;
  const ids = selectedTraceObjects(app.editor).map(({ id }) => id);
  await dissolveGroups(app, 'Expand Trace', ids, id => expandTraceObject(doc, id)?.id ?? id);
}
