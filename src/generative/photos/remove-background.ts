/*
 * Asks for options, then takes the selected images one at a time and separates subject from
 * background. A reduced copy of each image yields a mask, which either becomes a clip around the
 * image or is cut out of the full-size pixels that replace the image's asset. In alpha mode, a
 * quickly made preview covers the image on the canvas until the full-size result is in place. The
 * abort signal is checked between the long steps, and progress is reported as a share from 0 to 1.
 */
import type { WorkControls } from '../../base/long-work';
import type { RasterImage } from '../../base/raster-image';
import { nextTask, runInSlices, untilIdle } from '../../base/time-slices';
import { UserError } from '../../base/user-error';
import type { ImageNode } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { picturePreviews } from '../../core/render/picture-previews';
import { transactionsEnded } from '../../editing/operations/results';
import { selectedImages } from '../../live/trace/trace-object';
import { loadImagePixels, naturalImageSize } from '../../raster/image-pixels';
import type { App } from '../../shell/app/app';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import { type BackgroundOptions, backgroundMask } from './background-mask';
import { clipToForeground } from './clip-to-foreground';
import { cutOut } from './cut-out';
import { replacePixels } from './replace-pixels';

export interface RemoveBackgroundOptions extends BackgroundOptions {
  /** Makes pixels transparent, or clips the image with an outline. */
  mode: 'alpha' | 'clip';
  /**
   * Passed on to `cutOut`, so it matters in alpha mode only.
   */
  smooth: boolean;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    removeBackground: RemoveBackgroundOptions;
  }
}
declarePreferences({ removeBackground: { mode: 'alpha', tolerance: 30, enclosed: true, smooth: true } });

/** The longest side of the picture in which the background is searched. */
const MAX_SIDE = 1024;

/** Removes the backgrounds of the selected photos, each as one undo step, and selects the results. */
export async function runRemoveBackground(app: App): Promise<string[]> {
  const { editor } = app;
  const images = selectedImages(editor);
  if (!editor || !images.length) throw new UserError('Select a placed image.');
  const saved = app.prefs.get('removeBackground');
  const options = await app.dialogs.form<RemoveBackgroundOptions>({
    title: 'Remove Background',
    description: 'The background is found from the colors along the image edges, on this device.',
    okLabel: 'Remove',
    fields: [
      {
        key: 'mode',
        type: 'radio',
        label: 'Result',
        value: saved.mode,
        options: [
          { value: 'alpha', label: 'Transparent pixels' },
          { value: 'clip', label: 'Clipping path (editable)' },
        ],
      },
      { key: 'tolerance', type: 'range', label: 'Tolerance', min: 1, max: 100, value: saved.tolerance },
      {
        key: 'enclosed',
        type: 'checkbox',
        label: 'Remove enclosed background areas',
        value: saved.enclosed,
      },
      { key: 'smooth', type: 'checkbox', label: 'Smooth edges', value: saved.smooth },
    ],
    remember: values => app.prefs.set('removeBackground', values),
  });
  if (!options) return [];
  // Kept from before the work starts, so that the results aren't selected if the user has selected
  // something else meanwhile.
  const { selectionChanges } = editor;
  const left: string[] = [];
  const isDone = await runWithProgress(
    app,
    'Removing background',
    async (onProgress, signal) => {
      // Only the ids are used, because an image may have changed by the time its turn comes. Its
      // current record is read then.
      for (const [i, { id }] of images.entries()) {
        // Spreads the progress over all images: halfway through the third of four, this reports (2
        // + 0.5) / 4 = 0.625.
        const onShare = (share: number) => onProgress((i + share) / images.length);
        const result = await removeImageBackground(editor, id, options, { signal, onProgress: onShare });
        if (result) left.push(result);
      }
      return true;
    },
    { delay: 0 },
  );
  // Nothing here reverts images finished before a cancellation. They keep their own undo steps,
  // but aren't selected or returned.
  if (!isDone) return [];
  if (left.length && editor.selectionChanges === selectionChanges) editor.select(left);
  return left;
}

/**
 * Removes the background of an image as one undo step. Returns the id of the image or of its clipping group,
 * or null if the image has changed in the meantime.
 */
export async function removeImageBackground(
  editor: Editor,
  id: string,
  { mode, smooth, ...options }: RemoveBackgroundOptions,
  { onProgress, signal }: WorkControls = {},
): Promise<string | null> {
  const { doc } = editor;
  const label = 'Remove Background';
  const image = doc.get(id);
  if (image?.type !== 'image') throw new UserError('Select a placed image.');
  const natural = await naturalImageSize(doc, image.asset);
  // A 4000 × 3000 photo gets the scale 0.256 and is searched at 1024 × 768. Smaller pictures keep
  // their size, as the scale never exceeds 1.
  const scale = Math.min(1, MAX_SIDE / Math.max(natural.width, natural.height));
  // Very narrow pictures would round to zero: 5000 × 2 gives a height of 0.41, which is raised to
  // 1.
  const size = {
    width: Math.max(1, Math.round(natural.width * scale)),
    height: Math.max(1, Math.round(natural.height * scale)),
  };
  const small = await loadImagePixels(doc, image.asset, size);
  onProgress?.(0.15);
  await pageShown(signal);
  const mask = backgroundMask(small, options);
  // A mask with a single value is useless: if every pixel is kept there is nothing to remove, and
  // if none is kept nothing would be left.
  const first = mask[0];
  if (mask.every(kept => kept === first))
    throw new UserError(
      first
        ? 'No background was found. Raise the tolerance and try again.'
        : 'No foreground was found. Lower the tolerance and try again.',
    );
  onProgress?.(0.4);
  await pageShown(signal);
  if (mode === 'clip') {
    // Maps the share of the tracing to the range from 0.4 to 0.9, so half of it reports 0.65.
    const traced = (share: number) => onProgress?.(0.4 + 0.5 * share);
    const clip = await clipToForeground(editor, image, mask, size, { signal, onProgress: traced });
    await transactionsEnded(doc);
    return doc.transact(label, clip);
  }
  const endPreview = await showInstead(editor, image, await runInSlices(cutOut(small, mask, size, smooth)));
  try {
    // The preview is only as detailed as the mask. Processing the full photo takes longer.
    await untilIdle(100);
    signal?.throwIfAborted();
    // Without a size, the photo is loaded in full. The mask stays small, so `cutOut` also gets the
    // size that the mask belongs to.
    const photo = await loadImagePixels(doc, image.asset);
    const subject = await runInSlices(cutOut(photo, mask, size, smooth));
    onProgress?.(0.6);
    // The `await` keeps the preview up until the new pixels are in the document. Without it,
    // `finally` would end the preview while the replacement is still running.
    return (await replacePixels(doc, image, subject, { label, signal })) ? id : null;
  } finally {
    endPreview();
  }
}

/** Lets the page respond between two steps, so that the user can cancel. */
async function pageShown(signal?: AbortSignal): Promise<void> {
  // The order matters: a click on Cancel is handled during the pause, and the check after it then
  // sees the aborted signal.
  await nextTask();
  signal?.throwIfAborted();
}

/** Shows other pixels for an image on the canvas. Returns a function that ends the preview. */
async function showInstead(
  editor: Editor,
  { id, asset }: ImageNode,
  { width, height, data }: RasterImage,
): Promise<() => void> {
  const preview = { asset, image: await createImageBitmap(new ImageData(data, width, height)) };
  picturePreviews.set(id, preview);
  editor.invalidate();
  return () => {
    // A newer preview of the same image may have taken this one's place and must stay. The entry
    // is removed before the bitmap is closed, so that the map never offers a closed one.
    if (picturePreviews.get(id) === preview) picturePreviews.delete(id);
    preview.image.close();
    editor.invalidate();
  };
}
