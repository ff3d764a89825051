import { makeAnchor } from '../../../core/geometry/curves';
import { applyMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import type { PdfDict, PdfStream } from '../../../engines/pdf/objects/values';
import type { GroupExtras } from '../../import-tree/import-tree-builder';
import type { ClipEntry } from '../../import-tree/wrap-entries';
import type { PdfContentInterpreter } from './content-interpreter';
import type { PdfGraphicsState } from './graphics-state';
import { ownMatrix, ownResources, type RunContext, type Work } from './operators';

export interface FormOptions {
  name?: string;
  /** Whether the form is a mask, for which its own transparency settings are ignored. */
  isMask?: boolean;
  hidden?: boolean;
  context: RunContext;
}

/** Returns a clip to a rectangle in user space. */
export function rectangleClip([x0, y0, x1, y1]: readonly number[], matrix: Matrix): ClipEntry {
  const anchors = [
    [x0, y0],
    [x1, y0],
    [x1, y1],
    [x0, y1],
  ].map(([x, y]) => {
    const at = applyMatrix(matrix, x, y);
    return makeAnchor(at.x, at.y);
  });
  return { type: 'clip', subpaths: [{ anchors, closed: true }], evenOdd: false };
}

/** Draws a form as a group. Returns the id of the group, or null if it is empty. */
export function* drawForm(
  it: PdfContentInterpreter,
  form: PdfStream,
  gs: PdfGraphicsState,
  resources: PdfDict,
  { name = '', isMask = false, hidden = false, context }: FormOptions,
): Work<string | null> {
  if (it.isTooDeep(form)) return null;
  const { dict } = form;
  const inner = gs.clone();
  inner.ctm = multiplyMatrix(gs.ctm, ownMatrix(dict));
  // Removing a mask inside the form must not remove the caller's mask.
  inner.smaskEntry = null;
  const extra: GroupExtras = { ...(name && { name }), ...(hidden && { hidden }) };
  const group = dict.dict('Group');
  const isGroup = group?.name('S') === 'Transparency' && !isMask;
  const knockout = isGroup && group.get('K') === true;
  if (isGroup) {
    if (gs.ca < 1) extra.opacity = gs.ca;
    if (gs.bm !== 'normal') extra.blendMode = gs.bm;
    if (group.get('I') === true) extra.isolate = true;
    if (knockout) extra.knockout = true;
    Object.assign(inner, { ca: 1, CA: 1, bm: 'normal' });
  }
  it.out.beginGroup(gs.wraps, extra);
  const box = dict.numbers('BBox', 4);
  if (box) inner.wraps = [...inner.wraps, rectangleClip(box, inner.ctm)];
  const { uncolored } = context;
  yield* it.within(form, () =>
    it.run(form, ownResources(form, resources), inner, {
      base: inner.ctm,
      inForm: true,
      uncolored,
      knockout,
    }),
  );
  return it.out.endGroup();
}
