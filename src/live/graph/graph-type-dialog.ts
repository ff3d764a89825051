/*
 * Shows one dialog for the type and options of all selected graphs, and writes back just what was
 * changed. Each graph's nested options are flattened into an `Answer`, which `SharedFields`
 * combines into common fields; changes take the opposite way through `patched`. Field edits
 * refresh the visible tabs and tell the dialog, whose preview applies them to the graphs. The
 * group functions describe the rows, along with the conditions under which they are shown.
 */
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { headedGroup } from '../../shell/ui/form-dialog';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { settingsTabs } from '../../shell/ui/settings-tabs';
import { choices } from '../../shell/ui/small-controls';
import { openOptionsDialog } from '../options-dialog';
import './graph-data.css';
import {
  type CategoryAxisOptions,
  GRAPH_TYPE_LABELS,
  GRAPH_TYPES,
  type GraphOptions,
  type GraphRecord,
  type GraphType,
  graphOptions,
  isGraph,
  isHorizontal,
  type ValueAxisOptions,
} from './graph-record';
import { updateGraph } from './legend-keys';
import { rememberLook } from './new-graphs';
import { selectedGraphs } from './selected-graphs';
import { type SharedField, SharedFields } from './shared-fields';

/** All options in one flat object; axis options are prefixed with `value.` or `category.`. */
type Answer = { type: GraphType } & Omit<GraphOptions, 'value' | 'category' | 'series'> & {
    /**
     * Prefixing keeps equally named options of the two axes apart: `tickLength` becomes
     * `value.tickLength` and `category.tickLength`.
     */
    [K in keyof ValueAxisOptions as `value.${K}`]: ValueAxisOptions[K];
  } & { [K in keyof CategoryAxisOptions as `category.${K}`]: CategoryAxisOptions[K] };

type Field = SharedField<Answer>;

const VALUE_AXIS = 'Value Axis';
const CATEGORY_AXIS = 'Category Axis';

/** Opens the options of the selected graphs. Only changed options are applied to all of them. */
export async function openGraphTypeDialog(app: App): Promise<boolean> {
  const { editor } = app;
  const targets = selectedGraphs(editor);
  if (!editor || !targets.length) {
    app.notify('Select a graph first.');
    return false;
  }
  const { doc } = editor;
  // Declared ahead because the callback below refers to it, while the dialog itself needs the
  // finished fields. The optional call covers changes made before it is opened.
  let dialog: ReturnType<typeof openOptionsDialog<Partial<Answer>>> | undefined;
  const fields = new SharedFields(
    targets.map(({ live }) => answerOf(live)),
    () => {
      showType();
      dialog?.changed();
    },
  );
  const types = segmentedControl(
    'Graph type',
    GRAPH_TYPES.map(value => ({ value, label: GRAPH_TYPE_LABELS[value], icon: `tool-graph-${value}` })),
    null,
    type => fields.set('type', type),
  );
  /** If the graphs have different types, options are shown if any of the types uses them. */
  const isOneOf: IsOneOf = (test, { type }) =>
    type ? test(type) : targets.some(({ live }) => test(live.type ?? 'column'));
  const group = ([heading, ...rows]: Group) => {
    const el = headedGroup(heading);
    el.append(...rows.map(row => fields.row(row)));
    return el;
  };
  const [general, ...others] = optionGroups(isOneOf);
  const areaNote = buildElement('p.form-help', 'Area graphs have no further options.');
  const tabs = settingsTabs('Graph settings', [
    {
      title: 'Graph Options',
      content: [
        types.el,
        ...general.slice(1).map(row => fields.row(row as Field)),
        ...others.map(group),
        areaNote,
      ],
    },
    { title: VALUE_AXIS, content: valueGroups().map(group) },
    { title: CATEGORY_AXIS, content: categoryGroups().map(group) },
  ]);
  tabs.el.classList.add('graph-options');
  const showType = () => {
    // The type is unset while the selected graphs differ. With a pie and a column graph selected,
    // both axis tabs stay because the column graph uses them; choosing pie for all hides both.
    const { type } = fields.values;
    types.set(type);
    areaNote.hidden = type !== 'area';
    tabs.hide(VALUE_AXIS, !isOneOf(hasAxis, fields.values));
    tabs.hide(CATEGORY_AXIS, !isOneOf(hasCategories, fields.values));
  };
  // The control was created without a selection, so this first call sets the type, the note and
  // the tabs to match the selected graphs.
  showType();

  const apply = (answer: Partial<Answer>) => {
    const changes = fields.changes(answer);
    for (const { id } of targets) {
      // Each graph is read afresh by its id, so changes are merged into its current state rather
      // than the one from when the dialog opened. Ids that no longer belong to a graph are
      // skipped.
      const graph = doc.get(id);
      if (isGraph(graph)) updateGraph(doc, id, patched(graph.live, changes));
    }
  };
  dialog = openOptionsDialog<Partial<Answer>>(app, {
    title: 'Graph Type',
    step: 'Graph Type',
    controls: tabs.el,
    fields: [
      {
        key: 'type',
        label: 'Type',
        value: fields.values.type,
        // An empty type has to pass, since it stands for a selection of differing types that
        // should keep them.
        accepts: type => !type || String(type) in GRAPH_TYPE_LABELS,
      },
      ...fields.answerFields(),
    ],
    answer: () => fields.values,
    preview: () => apply(fields.values),
    // The first selected graph provides the remembered look, with the changes merged in.
    remember: answer => rememberLook(app, patched(targets[0].live, fields.changes(answer)).options ?? {}),
  });
  const answer = await dialog.answered;
  if (!answer) return false;
  // One transaction covers all the graphs. Without an answer, the function has already returned
  // and nothing is applied here.
  doc.transact('Graph Type', () => apply(answer));
  editor.select(targets.map(({ id }) => id));
  return true;
}

function answerOf({ type = 'column', options }: GraphRecord): Answer {
  // The designs of the series are left out on purpose: they belong to a single graph and must not
  // be spread over the selection.
  const { value, category, series: _, ...others } = graphOptions(options);
  const named = (axis: string, fields: object) =>
    Object.fromEntries(Object.entries(fields).map(([key, field]) => [`${axis}.${key}`, field]));
  return { type, ...others, ...named('value', value), ...named('category', category) } as Answer;
}

/** Returns the type and options of a graph with changes applied; keeps the designs of its series. */
function patched(live: GraphRecord, { type = live.type, ...changes }: Partial<Answer>): Partial<GraphRecord> {
  // Copies the options, and below also the axis object being changed, so the record passed in is
  // never modified.
  const options: Record<string, unknown> = { ...live.options };
  for (const [key, value] of Object.entries(changes)) {
    // A key with a dot goes into an axis object: `value.max` set to 50 replaces `max` in
    // `options.value` and keeps its other fields. A key such as `shadow` has no second part and is
    // set directly. Option names must therefore not contain dots themselves.
    const [axis, field] = key.split('.');
    if (field) options[axis] = { ...(options[axis] as object), [field]: value };
    else options[key] = value;
  }
  return { type, options };
}

type TypeTest = (type: GraphType) => boolean;
type IsOneOf = (test: TypeTest, values: Partial<Answer>) => boolean;
type Group = [heading: string, ...rows: Field[]];

const among =
  (...types: GraphType[]): TypeTest =>
  type =>
    types.includes(type);
const isPie = among('pie');
const hasAxis: TypeTest = type => !isPie(type);
/**
 * Scatter graphs have a value axis but no category axis, so they lose just one of the two tabs.
 */
const hasCategories: TypeTest = type => !among('pie', 'scatter')(type);
const hasBars = among('column', 'stacked-column', 'bar', 'stacked-bar');
const hasPoints = among('line', 'scatter', 'radar');

const select = (labels: Readonly<Record<string, string>>) =>
  ({ type: 'select', options: choices(labels) }) as const;
const PERCENT = { type: 'percent', min: 1, max: 1000 } as const;

/** The first group is shown right below the graph type, without a heading. */
function optionGroups(isOneOf: IsOneOf): Group[] {
  // Attaches the type test to each row as a condition on the current values, so rows can appear
  // and vanish as another type is picked.
  const when = (test: TypeTest, ...rows: Field[]): Field[] =>
    rows.map(row => ({ ...row, when: values => isOneOf(test, values) }));
  // Both rows below edit the same option with different wording: the stored 'left' reads "On
  // Bottom" for horizontal graphs. A selection that mixes both directions shows both rows.
  // `columnWidth` is handled the same way.
  const axis = { key: 'valueAxis', label: 'Value axis' } as const;
  const sides = select({ left: 'On Left Side', right: 'On Right Side', both: 'On Both Sides' });
  const ends = select({ left: 'On Bottom', right: 'On Top', both: 'On Both Sides' });
  return [
    [
      '',
      ...when(type => hasAxis(type) && !isHorizontal(type), { ...axis, ...sides }),
      ...when(isHorizontal, { ...axis, ...ends }),
    ],
    [
      'Style',
      { key: 'shadow', label: 'Drop shadow', type: 'checkbox' },
      { key: 'legendTop', label: 'Legend across top', type: 'checkbox' },
      { key: 'firstRowFront', label: 'First row in front', type: 'checkbox' },
      { key: 'firstColumnFront', label: 'First column in front', type: 'checkbox' },
      { key: 'fontSize', label: 'Label size', type: 'length', min: 4, max: 72 },
    ],
    [
      'Options',
      ...when(among('column', 'stacked-column'), { key: 'columnWidth', label: 'Column width', ...PERCENT }),
      ...when(isHorizontal, { key: 'columnWidth', label: 'Bar width', ...PERCENT }),
      ...when(hasBars, { key: 'clusterWidth', label: 'Cluster width', ...PERCENT }),
      ...when(
        hasPoints,
        { key: 'markPoints', label: 'Mark data points', type: 'checkbox' },
        { key: 'connectPoints', label: 'Connect data points', type: 'checkbox' },
      ),
      ...when(among('line'), { key: 'edgeToEdge', label: 'Edge-to-edge lines', type: 'checkbox' }),
      ...when(
        hasPoints,
        { key: 'filledLines', label: 'Draw filled lines', type: 'checkbox' },
        { key: 'lineWidth', label: 'Line width', type: 'length', min: 0.1, max: 100 },
        { key: 'markerSize', label: 'Marker size', type: 'length', min: 1, max: 100 },
      ),
      ...when(
        isPie,
        {
          key: 'pieLegend',
          label: 'Legend',
          ...select({ standard: 'Standard Legend', wedges: 'Legends in Wedges', none: 'No Legend' }),
        },
        {
          key: 'piePosition',
          label: 'Position',
          ...select({ ratio: 'Ratio', even: 'Even', stacked: 'Stacked' }),
        },
        { key: 'pieSort', label: 'Sort', ...select({ none: 'None', all: 'All', first: 'First' }) },
      ),
    ],
  ];
}

/**
 * Shared by both axes. In radar graphs, 'full' on the value axis draws closed rings through all
 * spokes, while 'short' draws small ticks on the first spoke.
 */
const TICK_LENGTH = {
  label: 'Length',
  ...select({ none: 'None', short: 'Short', full: 'Full Width' }),
} as const;
const TICK_COUNT = { type: 'number', min: 1, max: 20, integer: true } as const;

function valueGroups(): Group[] {
  // The limits are shown just while the override is on, as `valueAxisScale` ignores them
  // otherwise. With a minimum of 0, a maximum of 100 and 4 divisions, it returns a step of 25; a
  // maximum not above the minimum is replaced by a larger one.
  const when = (values: Partial<Answer>) => !!values['value.manual'];
  return [
    [
      'Tick values',
      { key: 'value.manual', label: 'Override calculated values', type: 'checkbox' },
      { key: 'value.min', label: 'Min', type: 'number', when },
      { key: 'value.max', label: 'Max', type: 'number', when },
      { key: 'value.divisions', label: 'Divisions', type: 'number', min: 1, max: 100, integer: true, when },
    ],
    [
      'Tick marks',
      { key: 'value.tickLength', ...TICK_LENGTH },
      { key: 'value.tickCount', label: 'Tick marks per division', ...TICK_COUNT },
    ],
    [
      'Labels',
      { key: 'value.prefix', label: 'Prefix', type: 'text' },
      { key: 'value.suffix', label: 'Suffix', type: 'text' },
    ],
  ];
}

function categoryGroups(): Group[] {
  // These rows need no condition of their own, because `showType` hides the whole tab when no type
  // concerned has categories on an axis.
  return [
    [
      'Tick marks',
      { key: 'category.tickLength', ...TICK_LENGTH },
      { key: 'category.tickCount', label: 'Tick marks per category', ...TICK_COUNT },
      { key: 'category.between', label: 'Draw tick marks between labels', type: 'checkbox' },
    ],
  ];
}
