/*
 * Turns the expand commands into calls of expandImage. Three commands find the image first, ask
 * for the options in a shared dialog, and hand a wanted area to a shared runner that shows
 * progress and can fall back to the device. The area is either margins in the image's own units or
 * a rectangle on the page. The fourth command only draws a frame, which carries the image's id
 * until the fill command reads and removes it. The last method and margins live in the
 * preferences, so each dialog starts from earlier answers.
 */
import { UserError } from '../../../base/user-error';
import { geometricBounds } from '../../../core/bounds/node-bounds';
import { inflateRect, unionRect } from '../../../core/bounds/rects';
import { createPath } from '../../../core/document/create-node';
import type { ImageNode, Sides } from '../../../core/document/node';
import { declarePreferences } from '../../../core/document/preferences';
import type { Editor } from '../../../core/editor/editor';
import { IDENTITY_MATRIX } from '../../../core/geometry/matrix';
import { roundedRectAnchors } from '../../../core/geometry/shapes';
import type { Rect } from '../../../core/geometry/types';
import { placeAbove } from '../../../editing/gestures/placement';
import { transactionsEnded } from '../../../editing/operations/results';
import type { App } from '../../../shell/app/app';
import type { FormField } from '../../../shell/ui/dialog-types';
import { runWithProgress } from '../../../shell/ui/notices/run-with-progress';
import { generativeAvailability, isServiceOffered, requireGenerative } from '../../service/access';
import { GenerativeError } from '../../service/failures';
import { type ExpandOptions, expandImage, type WantedArea } from './expand-image';
import { expandFrameTarget, singleUnlockedImage } from './expand-targets';
import { bleedRect } from './margins';

interface ExpandAnswer extends Sides {
  method: 'ai' | 'local';
  prompt: string;
}

declare module '../../../core/document/preferences' {
  interface PreferenceValues {
    /**
     * Both parts are optional because nothing is stored before the first answer. The margins are
     * in the units of the dialog, before the image's scale is taken out.
     */
    expandImage: { method?: 'ai' | 'local'; by?: Sides };
  }
}
declarePreferences({ expandImage: {} });

const FRAME_COLOR = '#2563eb';

function imageToExpand(app: App): ImageNode {
  const image = singleUnlockedImage(app.editor);
  if (!image) throw new UserError('Select one placed image.');
  return image;
}

/** Asks for margins and expands the selected image by them. */
export async function expandImageBy(app: App): Promise<void> {
  const image = imageToExpand(app);
  const answer = await expandImageDialog(app, 'Expand Image', true);
  // An answer without a positive margin ends quietly, because there would be nothing to add.
  if (!answer || !(answer.left > 0 || answer.right > 0 || answer.top > 0 || answer.bottom > 0)) return;
  const [a, b, c, d] = image.transform ?? IDENTITY_MATRIX;
  // The lengths of the two matrix columns are the scale along the image's own axes, even when it
  // is rotated. With a scale of 2, a margin of 36 on the page becomes 18 image units. A length of
  // zero counts as 1 to avoid a division by zero.
  const [across, down] = [Math.hypot(a, b) || 1, Math.hypot(c, d) || 1];
  const margins = {
    left: answer.left / across,
    right: answer.right / across,
    top: answer.top / down,
    bottom: answer.bottom / down,
  };
  await expandImageWithFallback(app, image.id, { margins }, answer, 'Expand Image');
}

/** Adds a frame around the selected image. The user resizes it to the area to be filled. */
export function makeExpandFrame(app: App): string {
  const { id } = imageToExpand(app);
  const { doc } = app.editor!;
  const bounds = geometricBounds(doc, doc.get(id))!;
  // The starting frame exceeds the image by a tenth of its longer side, so a box of 200 by 100 is
  // inflated by 20.
  const { x, y, w, h } = inflateRect(bounds, 0.1 * Math.max(bounds.w, bounds.h));
  const style = {
    fill: null,
    stroke: { type: 'solid' as const, color: FRAME_COLOR },
    strokeWidth: 1,
    dash: [4, 3],
  };
  // The stored id lets the fill command find the image when only the frame is selected.
  const extra = { name: 'Expand Frame', expandFrame: id };
  const frame = doc.transact('Make Expand Frame', () => {
    const place = placeAbove(doc, id)!;
    const path = createPath(roundedRectAnchors(x, y, w, h), true, style, extra);
    const made = doc.insert(path, place.parentId, place.index);
    app.editor!.select([made.id]);
    return made.id;
  });
  app.notify('Resize the frame to the area to fill, then choose Expand Image > Fill Frame.');
  return frame;
}

export async function fillExpandFrame(app: App): Promise<void> {
  const editor = app.editor!;
  const target = expandFrameTarget(editor);
  if (!target) throw new UserError('Select an expand frame (or a placed image and a rectangle around it).');
  const { doc } = editor;
  const { image, frame } = target;
  // The union with the image's own bounds keeps the whole image covered, even if the frame was
  // pulled inside one of its edges.
  const rect = unionRect(geometricBounds(doc, image), geometricBounds(doc, frame)) as Rect;
  const answer = await expandImageDialog(app, 'Fill Frame');
  // After a cancel or a failure the frame stays, so the same area can be tried again.
  if (!answer || !(await expandImageWithFallback(app, image.id, { rect }, answer, 'Expand Image'))) return;
  await transactionsEnded(doc);
  // The frame is looked up again because it may have been deleted during the waits. An ordinary
  // closed path that served as the frame has no such id, and stays in the document.
  if (doc.get(frame.id)?.expandFrame)
    doc.transact('Remove Expand Frame', () => {
      doc.remove(frame.id);
      editor.select([image.id]);
    });
}

/** Extends the selected image into the bleed wherever it touches an edge of its artboard. */
export async function fillBleed(app: App): Promise<void> {
  const image = imageToExpand(app);
  // This throws if there is no bleed or the image reaches no artboard edge, so the dialog does not
  // open in vain.
  const rect = bleedRect(app.editor!.doc, image);
  const answer = await expandImageDialog(app, 'Fill Bleed');
  if (answer) await expandImageWithFallback(app, image.id, { rect }, answer, 'Fill Bleed');
}

/**
 * Builds the form from what the service offers and fills gaps in the answer, so that callers get
 * complete values. Returns null if the dialog is canceled.
 */
async function expandImageDialog(app: App, title: string, withMargins = false): Promise<ExpandAnswer | null> {
  const { method, by } = app.prefs.get('expandImage');
  const available = generativeAvailability(app);
  const offersService = isServiceOffered(app);
  const side = (key: keyof Sides, label: string): FormField<ExpandAnswer> => ({
    key,
    label,
    type: 'length',
    min: 0,
    value: by?.[key] ?? 36,
  });
  const fields: FormField<ExpandAnswer>[] = [];
  if (withMargins)
    fields.push(side('top', 'Top'), side('bottom', 'Bottom'), side('left', 'Left'), side('right', 'Right'));
  // Without the service there is no choice of method and nothing to describe, so both fields are
  // left out.
  if (offersService)
    fields.push(
      {
        key: 'method',
        type: 'radio',
        label: 'Fill new areas',
        value: method ?? 'ai',
        options: [
          { value: 'ai', label: 'Generate with Cirrane AI' },
          { value: 'local', label: 'Continue the edges on this device' },
        ],
      },
      { key: 'prompt', type: 'text', label: 'Describe what to add (optional)', value: '' },
    );
  // Keeps what this dialog did not ask for: the earlier method if the service is not offered, and
  // the earlier margins if there are no margin fields. Using Fill Bleed thus does not lose the
  // margins entered in Expand Image.
  const keep = (answer: ExpandAnswer): void => {
    const { top = 0, bottom = 0, left = 0, right = 0 } = answer;
    const chosen = offersService ? answer.method : method;
    app.prefs.set('expandImage', {
      ...(chosen && { method: chosen }),
      ...(withMargins ? { by: { top, bottom, left, right } } : by && { by }),
    });
  };
  const device = 'mirrored and refined with matching patches of the image.';
  const answer = await app.dialogs.form<ExpandAnswer>({
    title,
    description: offersService
      ? `Cirrane AI paints the new areas to continue the picture; the original pixels stay as they are. On this device the edges are ${device}`
      : `${available.ok ? '' : available.message} The image is extended on this device instead: its edges are ${device}`,
    okLabel: 'Expand',
    fields,
    remember: keep,
  });
  if (!answer) return null;
  const { top = 0, bottom = 0, left = 0, right = 0, prompt = '' } = answer;
  // A remembered choice of the service has no effect while it is not offered.
  return { top, bottom, left, right, prompt, method: offersService ? (answer.method ?? 'ai') : 'local' };
}

/** Expands and selects an image. Returns whether that worked. If the service fails, offers the device. */
async function expandImageWithFallback(
  app: App,
  id: string,
  area: WantedArea,
  { method, prompt }: ExpandAnswer,
  label: string,
): Promise<boolean> {
  const editor = app.editor!;
  // Noted before the long work starts, to tell afterwards whether the selection has changed
  // meanwhile.
  const { selectionChanges } = editor;
  const attempt = (title: string, options: ExpandOptions) =>
    runWithProgress(
      app,
      title,
      (onProgress, signal) => expandImage(editor, id, area, { ...options, label, onProgress, signal }),
      { delay: 0 },
    );
  // Without a provider in the options, expandImage works on the device.
  const onDevice = () => attempt('Extending the image', {});
  let done: boolean | null;
  if (method === 'local') done = await onDevice();
  else {
    // Stands outside the try block: without a provider the command ends here, and the device is
    // not offered.
    const provider = await requireGenerative(app);
    if (!provider) return false;
    try {
      done = await attempt('Generating the new areas', { provider, prompt });
    } catch (error) {
      // Other errors go on to the caller. An image that would become too large, for example, would
      // fail on the device as well.
      if (!(error instanceof GenerativeError)) throw error;
      const agreed = await app.dialogs.confirm({
        title: 'Expand Image',
        message: `${error.message} Extend the image on this device instead?`,
        okLabel: 'Extend Here',
      });
      done = agreed === true && (await onDevice());
    }
  }
  // The result is selected only if its editor is still open and the selection was left alone, so
  // that finished work does not disturb what the user is doing now.
  const isFree = isOpen(app, editor) && editor.selectionChanges === selectionChanges;
  if (done && isFree && editor.doc.has(id)) editor.select([id]);
  // Reports success even if the image was not selected. A null result counts as failure.
  return !!done;
}

const isOpen = (app: App, editor: Editor) => app.editors.includes(editor);
