import type { Editor } from '../../core/editor/editor';
import { isPieShape } from '../../core/geometry/shapes';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import {
  changeCorners,
  type LiveShapeKind,
  liveShapeTarget,
  type ShapedPath,
  updateLiveShape,
} from './live-shape-edit';
import { radiiOf, type ShapeField, shapeFields, typesOf } from './live-shape-fields';
import './live-shape-properties.css';

const LIVE_SHAPE_TITLES: Readonly<Record<LiveShapeKind, string>> = {
  rect: 'Rectangle Properties',
  ellipse: 'Ellipse Properties',
  polygon: 'Polygon Properties',
  star: 'Star Properties',
  line: 'Line Properties',
};

export interface LiveShapeProperties {
  el: HTMLElement;
  /** The title for the last displayed shape. */
  readonly title: string;
  /** Shows the selected live shape. Returns false if there is none. */
  update(editor: Editor | null): boolean;
}

/**
 * Creates the fields of a single live shape, such as size, corners and angle. `kinds` limits the supported
 * shapes.
 */
export function liveShapeProperties(
  app: App,
  { kinds }: { kinds?: readonly LiveShapeKind[] } = {},
): LiveShapeProperties {
  const el = buildElement('div.live-shape');
  let title = '';
  let linked = true;
  let shownId = '';
  let builtFor: string | null = null;
  let fields: ShapeField[] = [];

  const update = (editor: Editor | null): boolean => {
    const target = liveShapeTarget(editor);
    if (!editor || !target || (kinds && !kinds.includes(target.shape.kind))) {
      builtFor = null;
      return false;
    }
    const { id, shape } = target;
    title = LIVE_SHAPE_TITLES[shape.kind];
    if (id !== shownId) linked = hasEqualCorners(target);
    shownId = id;
    const unit = editor.doc.root.units ?? 'pt';
    const key = [id, shape.kind, linked, isPieShape(shape), unit].join();
    if (key !== builtFor) {
      builtFor = key;
      build(editor, id, unit);
    }
    for (const field of fields) field.refresh?.();
    return true;
  };

  const build = (editor: Editor, id: string, unit: string): void => {
    let last = editor.doc.get(id) as ShapedPath;
    fields = shapeFields({
      unit,
      linked,
      flipLinked: () => {
        linked = !linked;
        update(app.editor);
      },
      // A field can lose the focus after its shape was expanded or deleted. It then needs the last node.
      node: () => {
        const now = editor.doc.get(id);
        return now?.type === 'path' && now.shape ? (last = now as ShapedPath) : last;
      },
      change: (patch, live) => updateLiveShape(editor.doc, id, patch, live),
      changeCorners: (patch, live) => changeCorners(editor.doc, id, patch, live),
    });
    const expand = buildElement(
      'button.btn.small',
      { type: 'button', onclick: () => app.commands.run('shape.expand') },
      'Expand Shape',
    );
    el.replaceChildren(
      buildElement(
        'div.shape-fields',
        fields.filter(field => !field.row).map(field => field.el),
      ),
      ...fields.filter(field => field.row).map(field => field.el),
      expand,
    );
  };

  return {
    el,
    get title() {
      return title;
    },
    update,
  };
}

function hasEqualCorners({ shape }: ShapedPath): boolean {
  if (shape.kind !== 'rect') return true;
  return new Set(radiiOf(shape)).size === 1 && new Set(typesOf(shape)).size === 1;
}
