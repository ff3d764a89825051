import type { CompoundNode, PathNode } from '../../core/document/node';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import type { WidthPoint } from '../../engines/brushes/width-profile';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { fieldControl } from '../../shell/ui/form-fields';
import { storeWidths, widthLines, withPoint } from './width-strokes';

interface EditedPoint {
  node: PathNode | CompoundNode;
  points: readonly WidthPoint[];
  index: number;
  /** Whether the point isn't in the document yet. */
  inserted: boolean;
  /** The index of the outline that was clicked. */
  line: number;
}

interface WidthAnswer extends Pick<WidthPoint, 'l' | 'r'> {
  /** Whether neighboring points are adjusted, too. */
  adjoining: boolean;
}

/** Asks for the exact widths of a point, with a preview. Returns null if the user cancels. */
export async function widthPointDialog(
  app: App,
  { doc }: Editor,
  { node, line, points, index, inserted }: EditedPoint,
): Promise<'ok' | 'delete' | null> {
  const { half, spine } = widthLines(doc, node)[line];
  const { l, r } = points[index];
  const unit = doc.root.units ?? 'pt';
  const length = (label: string, value: number) => {
    const { el, input, get, set } = fieldControl({ label, type: 'length', value: value * half }, unit);
    return { el, input, get: () => (get() as number) / half, set: (factor: number) => set(factor * half) };
  };
  const check = (label: string, value: boolean) => fieldControl({ label, type: 'checkbox', value }, unit);
  const sides = [length('Side 1', l), length('Side 2', r)] as const;
  const equal = check('Keep sides equal', Math.abs(l - r) < 1e-6);
  const total = length('Total Width', l + r);
  const adjoining = check('Adjust adjoining width points', false);
  const error = buildElement('p.form-error', { role: 'alert' });
  const rows = [sides[0], sides[1], equal, total, adjoining].map(({ el }) => el);
  const body = buildElement('div.dialog-form', buildElement('div.form-rows', rows), error);

  const preview = new PreviewTransaction(doc, inserted ? 'Add Width Point' : 'Width Point');
  const read = (): WidthAnswer => ({
    l: sides[0].get(),
    r: sides[1].get(),
    adjoining: adjoining.get() as boolean,
  });
  const show = ({ adjoining: withOthers, ...widths }: WidthAnswer) => {
    const others = withOthers ? withNeighbors(points, index, widths) : points;
    const edited = withPoint(others, index, { ...points[index], ...widths }, spine.closed);
    preview.show(() => storeWidths(doc, node.id, edited));
  };
  const apply = (): boolean => {
    const answer = read();
    const valid = answer.l >= 0 && answer.r >= 0;
    error.textContent = valid ? '' : 'Enter widths of 0 or more.';
    if (valid) show(answer);
    return valid;
  };
  body.addEventListener('input', ({ target }) => {
    const side = sides.findIndex(({ input }) => input === target);
    const [left, right] = sides.map(({ get }) => get());
    if (side >= 0) {
      if (equal.get()) sides[1 - side].set(sides[side].get());
      total.set(sides[0].get() + sides[1].get());
    } else if (target === total.input && total.get() >= 0) {
      const sum = left + right;
      sides[0].set(sum > 0 ? (total.get() * left) / sum : total.get() / 2);
      sides[1].set(sum > 0 ? (total.get() * right) / sum : total.get() / 2);
    }
    apply();
  });

  try {
    if (inserted) apply();
    const answer = (await app.dialogs.open({
      title: 'Width Point',
      body,
      hasPreview: true,
      buttons: [
        ...(inserted ? [] : [{ label: 'Delete', value: 'delete', danger: true, left: true }]),
        { label: 'Cancel' },
        { label: 'OK', value: read, primary: true, validate: apply },
      ],
    })) as WidthAnswer | 'delete' | undefined;
    if (!answer) return null;
    if (answer === 'delete') preview.show(() => storeWidths(doc, node.id, points.toSpliced(index, 1)));
    else show(answer);
    preview.commit();
    return answer === 'delete' ? answer : 'ok';
  } finally {
    preview.dispose();
  }
}

/** Returns the points with the neighbors of one changed by half of its relative change. */
function withNeighbors(
  points: readonly WidthPoint[],
  index: number,
  widths: Pick<WidthPoint, 'l' | 'r'>,
): WidthPoint[] {
  const follow = (side: 'l' | 'r', neighbor: WidthPoint): number => {
    const old = points[index][side];
    if (old < 1e-9) return neighbor[side];
    return Math.max(0, neighbor[side] * (1 + (widths[side] / old - 1) / 2));
  };
  return points.map((point, i) =>
    Math.abs(i - index) === 1 ? { ...point, l: follow('l', point), r: follow('r', point) } : point,
  );
}
