import type { WorkControls } from '../../base/long-work';
import type { RasterImage } from '../../base/raster-image';
import { nextTask, runInSlices, untilIdle } from '../../base/time-slices';
import { UserError } from '../../base/user-error';
import { newId } from '../../core/document/ids';
import type { ImageNode } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { picturePreviews } from '../../core/render/picture-previews';
import { selectedImages } from '../../live/trace/trace-object';
import { loadImagePixels, naturalImageSize } from '../../raster/image-pixels';
import type { App } from '../../shell/app/app';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import { type BackgroundOptions, backgroundMask } from './background-mask';
import { clipToSubject } from './clip-to-subject';
import { cutOut } from './cut-out';
import { type NewPicture, replacePixels } from './replace-pixels';

export interface RemoveBackgroundOptions extends BackgroundOptions {
  /** Transparent pixels, or an outline that clips the image. */
  mode: 'alpha' | 'clip';
  smooth: boolean;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    removeBackground: RemoveBackgroundOptions;
  }
}
declarePreferences({ removeBackground: { mode: 'alpha', tolerance: 30, enclosed: true, smooth: true } });

/** The longest side on which the background is looked for. */
const MAX_SIDE = 1024;

/**
 * Takes the backgrounds of the selected photos away, one after the other, as one undo step, and selects what is left. Photos
 * without one stay as they are, which is told.
 */
export async function removeBackgrounds(app: App): Promise<string[]> {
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
        ...{ key: 'mode', type: 'radio', label: 'Result', value: saved.mode },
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
  const { selectionChanges } = editor;
  const step = newId('step');
  const failures: UserError[] = [];
  const results = await runWithProgress(
    app,
    'Removing background',
    async (onProgress, signal) => {
      const done: string[] = [];
      for (const [i, { id }] of images.entries()) {
        const onShare = (share: number) => onProgress((i + share) / images.length);
        const controls = { step, signal, onProgress: onShare };
        const result = await removeBackground(editor, id, options, controls).catch(error => {
          if (!(error instanceof UserError)) throw error;
          failures.push(error);
        });
        if (result) done.push(result);
      }
      return done;
    },
    { delay: 0 },
  );
  if (!results) return [];
  const [failure] = failures;
  if (failures.length === images.length) throw failure;
  if (failure)
    app.notify(`${failures.length} of ${images.length} images stay as they are. ${failure.message}`, {
      error: true,
    });
  const left = results.filter(id => editor.doc.has(id));
  // Whoever has selected something else meanwhile works on that.
  if (left.length && editor.selectionChanges === selectionChanges) editor.select(left);
  return left;
}

/** Answers the image, or the group that clips it; null where it has changed in the meantime. */
export async function removeBackground(
  editor: Editor,
  id: string,
  { mode, smooth, ...options }: RemoveBackgroundOptions,
  { step, onProgress, signal }: WorkControls & Pick<NewPicture, 'step'> = {},
): Promise<string | null> {
  const { doc } = editor;
  const image = doc.get(id) as ImageNode | undefined;
  if (image?.type !== 'image') throw new UserError('Select a placed image.');
  const natural = await naturalImageSize(doc, image.asset);
  const scale = Math.min(1, MAX_SIDE / Math.max(natural.width, natural.height));
  const size = {
    width: Math.max(1, Math.round(natural.width * scale)),
    height: Math.max(1, Math.round(natural.height * scale)),
  };
  const small = await loadImagePixels(doc, image.asset, size);
  onProgress?.(0.15);
  await pageShown(signal);
  const mask = backgroundMask(small, options);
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
    const traced = (share: number) => onProgress?.(0.4 + 0.5 * share);
    return clipToSubject(editor, image, mask, size, { step, signal, onProgress: traced });
  }
  const endPreview = await showInstead(editor, image, await runInSlices(cutOut(small, mask, size, smooth)));
  try {
    // What is on the canvas now is as fine as the mask. The photo itself takes a while.
    await untilIdle(100);
    signal?.throwIfAborted();
    const photo = await loadImagePixels(doc, image.asset);
    const subject = await runInSlices(cutOut(photo, mask, size, smooth));
    onProgress?.(0.6);
    const replaced = await replacePixels(doc, image, subject, { label: 'Remove Background', step, signal });
    return replaced ? id : null;
  } finally {
    endPreview();
  }
}

/** Lets the page answer between two pieces of work, so that people can cancel. */
async function pageShown(signal?: AbortSignal): Promise<void> {
  await nextTask();
  signal?.throwIfAborted();
}

/** Has the canvas show other pixels in place of an image's own; answers how to end that. */
async function showInstead(
  editor: Editor,
  { id, asset }: ImageNode,
  pixels: RasterImage,
): Promise<() => void> {
  const { width, height, data } = pixels;
  const preview = { asset, image: await createImageBitmap(new ImageData(data, width, height)) };
  picturePreviews.set(id, preview);
  editor.invalidate();
  return () => {
    if (picturePreviews.get(id) === preview) picturePreviews.delete(id);
    preview.image.close();
    editor.invalidate();
  };
}
