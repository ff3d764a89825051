import type { WorkControls } from '../../base/long-work';
import { UserError } from '../../base/user-error';
import { createCompound, createGroup, createPath } from '../../core/document/create-node';
import type { ImageNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { transformAnchors } from '../../core/geometry/curves';
import { IDENTITY_MATRIX, multiplyMatrix, scaleMatrix } from '../../core/geometry/matrix';
import { gatherInto } from '../../editing/operations/selected-objects';
import { parseTracePath } from '../../live/trace/parse-trace-path';
import { traceInWorker } from '../../live/trace/trace-image-asset';

/** Traces black and ignores white. */
const OUTLINE = {
  mode: 'bw',
  threshold: 128,
  ignoreWhite: true,
  paths: 82,
  corners: 55,
  noise: 6,
  detail: 1,
};

/**
 * Traces the subject of a placed image. Returns a function that clips the image with the editable outline, to
 * be called inside a transaction. That function returns the id of the clipping group, or null if the image
 * has changed in the meantime.
 */
export async function clipToForeground(
  editor: Editor,
  { id, asset }: ImageNode,
  mask: Uint8Array,
  { width, height }: { width: number; height: number },
  { onProgress, signal }: WorkControls = {},
): Promise<() => string | null> {
  const { doc } = editor;
  const data = new Uint8ClampedArray(4 * mask.length).fill(255);
  for (const [i, kept] of mask.entries()) if (kept) data.fill(0, 4 * i, 4 * i + 3);
  const trace = await traceInWorker({ width, height, data }, OUTLINE, {}, { onProgress, signal });
  signal?.throwIfAborted();
  const outlines = trace.shapes
    .flatMap(shape => ('f' in shape ? parseTracePath(shape.d) : []))
    .filter(({ anchors }) => anchors.length > 1);
  if (!outlines.length)
    throw new UserError('No foreground outline was found. Lower the tolerance and try again.');
  return () => {
    const image = doc.get(id);
    if (image?.type !== 'image' || image.asset !== asset) return null;
    const toPage = multiplyMatrix(
      image.transform ?? IDENTITY_MATRIX,
      scaleMatrix(image.width / trace.w, image.height / trace.h),
    );
    const group = gatherInto(editor, createGroup([], { name: 'Background Removed' }), [id]);
    const look = { fill: null, stroke: null };
    const subject = doc.insert(createCompound([], look, { name: 'Foreground', fillRule: 'evenodd' }), group);
    for (const { anchors } of outlines)
      doc.insert(createPath(transformAnchors(anchors, toPage), true), subject.id);
    doc.update(group, { clip: true });
    return group;
  };
}
