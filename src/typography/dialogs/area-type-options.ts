import type { TextNode } from '../../core/document/node';
import type { AreaOptions } from '../../core/document/text-types';
import { hasAreaShape } from '../../engines/type/layout/area-shape';
import { runsFromRight } from '../../engines/type/layout/bidi-levels';
import { ownSizes, seenSizes } from '../../engines/type/layout/seen-sizes';
import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
import { previewForm } from '../../shell/ui/preview-form';
import { activeTypeSession } from '../../type/attributes/type-targets';
import { storyHead } from '../../type/stories/story-frames';
import { selectedAreaText } from '../commands/area-height';

interface AreaTypeValues extends Required<AreaOptions> {
  width: number;
  height: number;
}

const FIRST_BASELINES = [
  { value: 'ascent', label: 'Ascent' },
  { value: 'capHeight', label: 'Cap Height' },
  { value: 'leading', label: 'Leading' },
  { value: 'xHeight', label: 'x Height' },
  { value: 'fixed', label: 'Fixed' },
] as const;

const VERTICAL_ALIGNMENTS = [
  { value: 'top', label: 'Top' },
  { value: 'center', label: 'Center' },
  { value: 'bottom', label: 'Bottom' },
  { value: 'justify', label: 'Justify (spread the lines)' },
] as const;

function flowsOf(text: string) {
  const way = runsFromRight(text) ? 'Right to Left' : 'Left to Right';
  return [
    { value: 'rows', label: `By Rows, ${way}` },
    { value: 'columns', label: `By Columns, ${way}` },
  ];
}

/** Asks for the size, columns and margins of the targeted frames. Starts with those of the first one. */
export async function openAreaTypeOptions(app: App): Promise<AreaTypeValues | null> {
  const doc = app.editor?.doc;
  const targets = selectedAreaText(app);
  const [first] = targets;
  if (!doc || !first) return null;
  return previewForm<AreaTypeValues>(app, doc, {
    title: 'Area Type Options',
    fields: areaFields(first, storyHead(doc, first).text, !targets.every(hasAreaShape)),
    apply(_, entered) {
      for (const { id } of targets) {
        const frame = doc.get(id);
        if (frame?.type === 'text') doc.update(id, areaPatch(frame, entered));
      }
    },
    changed: () => activeTypeSession(app)?.changed(),
  });
}

/** Returns the initial field values for a frame. */
function valuesOf(frame: TextNode): AreaTypeValues {
  const { width, height, areaOptions } = frame;
  return seenSizes(frame, {
    rows: 1,
    columns: 1,
    rowGutter: 18,
    columnGutter: 18,
    inset: 0,
    firstBaseline: 'ascent',
    minBaseline: 0,
    flow: 'rows',
    verticalAlign: 'top',
    autoSize: false,
    ...areaOptions,
    width,
    height,
  });
}

/** Returns the changes for a frame. Values that weren't entered stay as they are. */
export function areaPatch(frame: TextNode, seen: Partial<AreaTypeValues>): Partial<TextNode> {
  const { width, height, ...entered } = ownSizes(frame, seen);
  const { verticalAlign, autoSize, ...others } = { ...frame.areaOptions, ...entered };
  const areaOptions: AreaOptions = {
    ...others,
    ...(verticalAlign && verticalAlign !== 'top' && { verticalAlign }),
    ...(autoSize && { autoSize }),
  };
  return {
    ...(Object.keys(entered).length && { areaOptions }),
    ...(width && !hasAreaShape(frame) && { width }),
    ...(height && !hasAreaShape(frame) && { height }),
  };
}

function areaFields(frame: TextNode, text: string, withSize: boolean): FormField<AreaTypeValues>[] {
  const shown = valuesOf(frame);
  const size: FormField<AreaTypeValues>[] = [
    { key: 'width', label: 'Width', type: 'length', value: shown.width, min: 1 },
    { key: 'height', label: 'Height', type: 'length', value: shown.height, min: 1 },
    {
      key: 'autoSize',
      label: 'Auto Size Height to Fit the Text',
      type: 'checkbox',
      value: shown.autoSize,
    },
  ];
  const count = (key: 'rows' | 'columns') =>
    ({ key, label: 'Number', type: 'number', integer: true, value: shown[key], min: 1, max: 100 }) as const;
  const gutter = (key: 'rowGutter' | 'columnGutter') =>
    ({ key, label: 'Gutter', type: 'length', value: shown[key], min: 0 }) as const;
  return [
    ...(withSize ? size : []),
    { label: 'Rows', type: 'heading' },
    count('rows'),
    gutter('rowGutter'),
    { label: 'Columns', type: 'heading' },
    count('columns'),
    gutter('columnGutter'),
    { label: 'Offset', type: 'heading' },
    { key: 'inset', label: 'Inset Spacing', type: 'length', value: shown.inset, min: 0 },
    {
      key: 'firstBaseline',
      label: 'First Baseline',
      type: 'select',
      value: shown.firstBaseline,
      options: FIRST_BASELINES,
    },
    { key: 'minBaseline', label: 'Min', type: 'length', value: shown.minBaseline, min: 0 },
    {
      key: 'verticalAlign',
      label: 'Align Vertically',
      type: 'select',
      value: shown.verticalAlign,
      options: VERTICAL_ALIGNMENTS,
    },
    { key: 'flow', label: 'Text Flow', type: 'select', value: shown.flow, options: flowsOf(text) },
  ];
}
