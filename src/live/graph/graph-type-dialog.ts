import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
import { previewForm } from '../../shell/ui/preview-form';
import { choices } from '../../shell/ui/small-controls';
import {
  type CategoryAxisOptions,
  GRAPH_TYPE_LABELS,
  type GraphOptions,
  type GraphRecord,
  type GraphType,
  graphOptions,
  isHorizontal,
  type ValueAxisOptions,
} from './graph-record';
import { updateGraph } from './legend-keys';
import { rememberLook } from './new-graphs';
import { selectedGraphs } from './selected-graphs';

/** All options side by side: those of the axes have their axis in front. */
type Answer = { type: GraphType; barAxis: GraphOptions['valueAxis'] } & Omit<
  GraphOptions,
  'value' | 'category' | 'series'
> & { [K in keyof ValueAxisOptions as `value.${K}`]: ValueAxisOptions[K] } & {
    [K in keyof CategoryAxisOptions as `category.${K}`]: CategoryAxisOptions[K];
  };

type Field = FormField<Answer>;

/** Asks what the selected graphs look like. Of several, only what is changed becomes the same. */
export async function openGraphTypeDialog(app: App): Promise<boolean> {
  const { editor } = app;
  const targets = selectedGraphs(editor);
  if (!editor || !targets.length) {
    app.notify('Select a graph first.');
    return false;
  }
  const { doc } = editor;
  const before = answerOf(targets[0].live);
  const patchOf = (live: GraphRecord, answer: Answer): Partial<GraphRecord> => {
    const changed = Object.entries(answer).filter(([key, value]) => value !== before[key as keyof Answer]);
    const options: Record<string, unknown> = { ...live.options };
    let { type } = live;
    for (const [key, value] of changed) {
      const [axis, field] = key.split('.');
      if (key === 'type') type = value as GraphType;
      else if (field) options[axis] = { ...(options[axis] as object), [field]: value };
      else options[key === 'barAxis' ? 'valueAxis' : key] = value;
    }
    return { type, options };
  };
  const answer = await previewForm<Answer>(app, doc, {
    title: 'Graph Type',
    fields: fieldsFor(before),
    describes: true,
    apply(values) {
      for (const { id, live } of targets) updateGraph(doc, id, patchOf(live, values));
    },
    remember: values => rememberLook(app, patchOf(targets[0].live, values).options ?? {}),
  });
  return !!answer;
}

function answerOf({ type = 'column', options }: GraphRecord): Answer {
  const { value, category, series: _, ...others } = graphOptions(options);
  const named = (axis: string, fields: object) =>
    Object.fromEntries(Object.entries(fields).map(([key, field]) => [`${axis}.${key}`, field]));
  return {
    type,
    barAxis: others.valueAxis,
    ...others,
    ...named('value', value),
    ...named('category', category),
  } as Answer;
}

type When = (type: GraphType) => boolean;
const among =
  (...types: GraphType[]): When =>
  type =>
    types.includes(type);

const IS_PIE = among('pie');
const HAS_AXIS: When = type => !IS_PIE(type);
const HAS_BARS = among('column', 'stacked-column', 'bar', 'stacked-bar');
const HAS_POINTS = among('line', 'scatter', 'radar');
const HAS_TICKS: When = type => !among('pie', 'scatter', 'radar')(type);
const TICKS = choices({ none: 'None', short: 'Short', full: 'Full Width' });

function fieldsFor(before: Answer): Field[] {
  const field = (key: keyof Answer, label: string, when: When, more: Partial<Field> = {}): Field => ({
    key,
    label,
    type: 'checkbox',
    value: before[key],
    hidden: ({ type }) => !when(type),
    ...more,
  });
  const heading = (label: string, when: When = () => true): Field => ({
    label,
    type: 'heading',
    hidden: ({ type }) => !when(type),
  });
  const select = (labels: Record<string, string>): Partial<Field> => ({
    type: 'select',
    options: choices(labels),
  });
  const number = (min: number, max: number, kind: 'number' | 'percent' = 'number'): Partial<Field> => ({
    type: kind,
    min,
    max,
  });
  const manual = (limits: Partial<Field>): Partial<Field> => ({
    ...limits,
    hidden: values => !HAS_AXIS(values.type) || !values['value.manual'],
  });
  const all: When = () => true;
  return [
    field('type', 'Type', all, select(GRAPH_TYPE_LABELS)),
    field('valueAxis', 'Value axis', type => HAS_AXIS(type) && type !== 'radar' && !isHorizontal(type), {
      ...select({ left: 'On Left Side', right: 'On Right Side', both: 'On Both Sides' }),
    }),
    field('barAxis', 'Value axis', isHorizontal, {
      ...select({ left: 'On Bottom', right: 'On Top', both: 'On Both Sides' }),
    }),
    heading('Style'),
    field('shadow', 'Drop shadow', all),
    field('legendTop', 'Legend across top', all),
    field('firstRowFront', 'First row in front', all),
    field('firstColumnFront', 'First column in front', all),
    field('fontSize', 'Label size', all, number(4, 72)),
    heading('Options', type => type !== 'area'),
    field('columnWidth', 'Column width', HAS_BARS, {
      ...number(1, 1000, 'percent'),
      caption: ({ type }) => (isHorizontal(type) ? 'Bar width' : 'Column width'),
    }),
    field('clusterWidth', 'Cluster width', HAS_BARS, number(1, 1000, 'percent')),
    field('markPoints', 'Mark data points', HAS_POINTS),
    field('connectPoints', 'Connect data points', HAS_POINTS),
    field('edgeToEdge', 'Edge-to-edge lines', among('line')),
    field('filledLines', 'Draw filled lines', HAS_POINTS),
    field('lineWidth', 'Line width', HAS_POINTS, number(0.1, 100)),
    field('markerSize', 'Marker size', HAS_POINTS, number(1, 100)),
    field('pieLegend', 'Legend', IS_PIE, {
      ...select({ standard: 'Standard Legend', wedges: 'Legends in Wedges', none: 'No Legend' }),
    }),
    field('piePosition', 'Position', IS_PIE, select({ ratio: 'Ratio', even: 'Even', stacked: 'Stacked' })),
    field('pieSort', 'Sort', IS_PIE, select({ none: 'None', all: 'All', first: 'First' })),
    heading('Value Axis', HAS_AXIS),
    field('value.manual', 'Override calculated values', HAS_AXIS),
    field('value.min', 'Min', all, manual({ type: 'number' })),
    field('value.max', 'Max', all, manual({ type: 'number' })),
    field('value.divisions', 'Divisions', all, manual(number(1, 100))),
    field('value.tickLength', 'Tick marks', HAS_AXIS, { type: 'select', options: TICKS }),
    field('value.tickCount', 'Tick marks per division', HAS_AXIS, number(1, 20)),
    field('value.prefix', 'Prefix', HAS_AXIS, { type: 'text' }),
    field('value.suffix', 'Suffix', HAS_AXIS, { type: 'text' }),
    heading('Category Axis', HAS_TICKS),
    field('category.tickLength', 'Tick marks', HAS_TICKS, { type: 'select', options: TICKS }),
    field('category.tickCount', 'Tick marks per category', HAS_TICKS, number(1, 20)),
    field('category.between', 'Draw tick marks between labels', HAS_TICKS),
  ];
}
