import { changedMembers } from '../../base/changed-members';
import type { TextNode } from '../../core/document/node';
import type { AreaOptions } from '../../core/document/text-types';
import { hasAreaShape } from '../../engines/type/layout/area-shape';
import { runsFromRight } from '../../engines/type/layout/bidi-levels';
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

/** Asks for size, columns and margins of the targeted frames; they begin with those of the first one. */
export async function openAreaTypeOptions(app: App): Promise<AreaTypeValues | null> {
  const doc = app.editor?.doc;
  const targets = selectedAreaText(app);
  const [first] = targets;
  if (!doc || !first) return null;
  return previewForm<AreaTypeValues>(app, doc, {
    title: 'Area Type Options',
    describes: true,
    fields: areaFields(first, storyHead(doc, first).text, !targets.every(hasAreaShape)),
    apply(values) {
      for (const target of targets) {
        const present = doc.get(target.id);
        if (present?.type === 'text') doc.update(present.id, areaPatch(target, values, first, present));
      }
    },
    changed: () => activeTypeSession(app)?.changed(),
  });
}

/** What a frame without options of its own has. */
const USUAL = {
  rows: 1,
  columns: 1,
  rowGutter: 18,
  columnGutter: 18,
  inset: 0,
  firstBaseline: 'ascent',
  minBaseline: 0,
  flow: 'rows',
} as const;

/**
 * What a frame takes over. Frames of other sizes than the first one keep theirs unless the person enters a size. `present`
 * is the frame as collaborators have left it since the dialog opened: they keep what the person doesn't change.
 */
export function areaPatch(
  target: TextNode,
  values: AreaTypeValues,
  first: TextNode,
  present = target,
): Partial<TextNode> {
  const { verticalAlign: _, autoSize: __, ...kept } = target.areaOptions ?? {};
  const { rows, columns, rowGutter, columnGutter, inset, firstBaseline, minBaseline, flow } = values;
  const wanted: AreaOptions = {
    ...kept,
    rows: Math.round(rows),
    columns: Math.round(columns),
    ...{ rowGutter, columnGutter, inset, firstBaseline, minBaseline, flow },
    ...(values.verticalAlign !== 'top' && { verticalAlign: values.verticalAlign }),
    ...(values.autoSize && { autoSize: true }),
  };
  const entered = changedMembers<AreaOptions>({ ...USUAL, ...target.areaOptions }, wanted);
  const merged = Object.entries({ ...present.areaOptions, ...entered });
  return {
    ...(Object.keys(entered).length && {
      areaOptions: Object.fromEntries(merged.filter(([, value]) => value !== undefined)),
    }),
    ...(!hasAreaShape(target) && enteredSize(values, first)),
  };
}

function enteredSize(values: AreaTypeValues, first: TextNode): Partial<TextNode> {
  return {
    ...(values.width !== first.width && { width: values.width }),
    ...(values.height !== first.height && { height: values.height }),
  };
}

function areaFields(
  { width, height, areaOptions = {} }: TextNode,
  text: string,
  withSize: boolean,
): FormField<AreaTypeValues>[] {
  const { rows, columns, rowGutter, columnGutter, inset, firstBaseline, minBaseline, verticalAlign, flow } = {
    ...USUAL,
    verticalAlign: 'top' as const,
    ...areaOptions,
  };
  const size: FormField<AreaTypeValues>[] = [
    { key: 'width', label: 'Width', type: 'length', value: width, min: 1 },
    { key: 'height', label: 'Height', type: 'length', value: height, min: 1 },
    {
      key: 'autoSize',
      label: 'Auto Size Height to Fit the Text',
      type: 'checkbox',
      value: !!areaOptions.autoSize,
    },
  ];
  const gutter = (key: 'rowGutter' | 'columnGutter', value: number) =>
    ({ key, label: 'Gutter', type: 'length', value, min: 0 }) as const;
  return [
    ...(withSize ? size : []),
    { label: 'Rows', type: 'heading' },
    { key: 'rows', label: 'Number', type: 'number', value: rows, min: 1, max: 100 },
    gutter('rowGutter', rowGutter),
    { label: 'Columns', type: 'heading' },
    { key: 'columns', label: 'Number', type: 'number', value: columns, min: 1, max: 100 },
    gutter('columnGutter', columnGutter),
    { label: 'Offset', type: 'heading' },
    { key: 'inset', label: 'Inset Spacing', type: 'length', value: inset, min: 0 },
    {
      key: 'firstBaseline',
      label: 'First Baseline',
      type: 'select',
      value: firstBaseline,
      options: FIRST_BASELINES,
    },
    { key: 'minBaseline', label: 'Min', type: 'length', value: minBaseline, min: 0 },
    {
      key: 'verticalAlign',
      label: 'Align Vertically',
      type: 'select',
      value: verticalAlign,
      options: VERTICAL_ALIGNMENTS,
    },
    { key: 'flow', label: 'Text Flow', type: 'select', value: flow, options: flowsOf(text) },
  ];
}
