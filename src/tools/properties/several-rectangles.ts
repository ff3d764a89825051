import type { Editor } from '../../core/editor/editor';
import type { RectShape } from '../../core/geometry/types';
import type { App } from '../../shell/app/app';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { propertyRow, selectField } from '../../shell/ui/small-controls';
import { changeShapes, type ShapedPath } from './live-shape-edit';
import { CORNER_TYPE_OPTIONS, cutRadii, typesOf } from './live-shape-fields';

/** The selected objects where all of them are rectangles, and more than one; else nothing. */
export function severalRectangles(editor: Editor): ShapedPath<RectShape>[] {
  if (editor.selection.size < 2) return [];
  const nodes = editor.selectedNodes();
  const isRectangle = (node: unknown): node is ShapedPath<RectShape> =>
    (node as Partial<ShapedPath>).shape?.kind === 'rect';
  return nodes.every(isRectangle) ? (nodes as ShapedPath<RectShape>[]) : [];
}

/** The corners of several rectangles, which are given one look. */
export function severalRectanglesSection(app: App): SectionContent {
  const shapes = () => (app.editor ? severalRectangles(app.editor) : []);
  const ids = () => shapes().map(({ id }) => id);
  const radius = numberField({
    label: 'Corner radius',
    icon: 'tool-rounded-rectangle',
    min: 0,
    onCommit: (r, { live }) => app.editor && changeShapes(app.editor, ids(), { radii: [r, r, r, r] }, live),
    onStep: amount =>
      app.editor &&
      changeShapes(
        app.editor,
        ids(),
        shape => ({
          radii: cutRadii(shape as RectShape).map(r => Math.max(0, r + amount)) as RectShape['radii'],
        }),
        true,
      ),
  });
  const type = selectField('Corner type', CORNER_TYPE_OPTIONS, 'round', value => {
    const option = CORNER_TYPE_OPTIONS.find(each => each.value === value)!.value;
    const cornerTypes = option === 'round' ? undefined : [option, option, option, option];
    if (app.editor) changeShapes(app.editor, ids(), { cornerTypes });
  });
  return {
    el: buildElement(
      'div.live-shape',
      buildElement('div.shape-fields', radius.el),
      propertyRow('Corners', type.el),
    ),
    refresh() {
      const corners = shapes().map(({ shape }) => shape);
      radius.setUnit(app.editor?.doc.root.units || 'pt');
      radius.set(common(corners.flatMap(cutRadii)) ?? 'mixed');
      type.set(common(corners.flatMap(typesOf)));
    },
  };
}

/** What all values are; undefined where they differ. */
function common<T>(values: readonly T[]): T | undefined {
  return values.every(value => value === values[0]) ? values[0] : undefined;
}
