import { isEqual } from '../../base/equal';
import { pickWithInput } from '../../files/pick-files';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { smallButton } from '../../shell/ui/small-controls';
import { openOptionsDialog } from '../options-dialog';
import { DataGrid } from './data-grid';
import { decodeTableText, parseDelimitedText } from './delimited-text';
import {
  parseGraphData,
  sampleGraphData,
  swapGraphXY,
  transposeGraphTable,
  trimGraphTable,
} from './graph-data';
import { GRAPH_TYPE_LABELS, type GraphTable, isGraph } from './graph-record';
import { updateGraph } from './legend-keys';

const ACCEPTED = '.csv,.tsv,.txt,text/csv,text/tab-separated-values,text/plain';

/** A longer table takes too long to be drawn after each key: Apply shows it. */
const MOST_PREVIEWED_ROWS = 300;

interface Answer {
  data: GraphTable;
}

/** Shows the table of a graph, to be typed, pasted or imported; the graph follows while it changes. */
export async function openGraphData(app: App, id: string): Promise<boolean> {
  const doc = app.editor?.doc;
  const graph = doc?.get(id);
  if (!doc || !isGraph(graph)) return false;
  const { type = 'column' } = graph.live;
  const before = trimGraphTable(graph.live.data ?? []);
  const status = buildElement('p.graph-data-status', { role: 'status' });

  const changed = (news = '') => {
    if (grid.table.length <= MOST_PREVIEWED_ROWS) dialog?.changed();
    const { unread } = parseGraphData(grid.table, type);
    const missed =
      unread &&
      `${unread} ${unread === 1 ? 'cell is' : 'cells are'} left out: no number could be read there.`;
    status.textContent = [news, missed].filter(Boolean).join(' ');
  };
  const grid = new DataGrid(before, {
    changed: () => changed(),
    pasted: rows => changed(rows === 1 ? 'Pasted 1 row.' : `Pasted ${rows} rows.`),
  });
  grid.isSample = isEqual(before, trimGraphTable(sampleGraphData(type)));
  const replace = (table: string[][], news?: string) => {
    grid.show(table);
    changed(news);
  };
  const importFile = async () => {
    const [file] = await pickWithInput(ACCEPTED, { multiple: false });
    if (!file) return;
    const { name } = file;
    const bytes = await file.arrayBuffer().catch(() => null);
    if (!bytes) {
      app.notify(`Could not read ${name}.`, { error: true });
      return;
    }
    const delimiter = /\.tsv$/i.test(name) ? '\t' : undefined;
    const rows = parseDelimitedText(decodeTableText(new Uint8Array(bytes)), delimiter);
    if (!rows.length) app.notify(`${name} has no data.`, { error: true });
    else replace(rows, `Imported ${rows.length} ${rows.length === 1 ? 'row' : 'rows'} from ${name}.`);
  };

  const tools = buildElement(
    'div.graph-data-tools',
    { role: 'toolbar', 'aria-label': 'Graph data tools' },
    smallButton('Import Data...', importFile),
    smallButton('Transpose Row/Column', () => replace(transposeGraphTable(grid.table))),
    type === 'scatter' && smallButton('Switch X/Y', () => replace(swapGraphXY(grid.table))),
    smallButton('Revert', () => replace(before, 'Reverted to the graph’s data.')),
  );
  const hint = 'Enter moves down, Tab moves right. Paste rows from a spreadsheet.';
  const controls = buildElement('div.graph-data', tools, grid.el, status, buildElement('p.form-help', hint));
  let dialog: ReturnType<typeof openOptionsDialog<Answer>> | undefined;
  const apply = (data: GraphTable) => updateGraph(doc, id, { data });
  dialog = openOptionsDialog<Answer>(app, {
    title: `Graph Data: ${GRAPH_TYPE_LABELS[type]}`,
    okLabel: 'Apply',
    step: 'Graph Data',
    controls,
    answer: () => ({ data: trimGraphTable(grid.table) }),
    fields: [{ key: 'data', label: 'Data', value: before, accepts: isTable }],
    describes: true,
    preview: () => apply(trimGraphTable(grid.table)),
  });
  grid.layOut();
  grid.focus(0, 0);
  const answer = await dialog.answered;
  if (!answer) return false;
  doc.transact('Graph Data', () => apply(answer.data));
  return true;
}

function isTable(value: unknown): boolean {
  const isRow = (row: unknown) => Array.isArray(row) && row.every(cell => typeof cell === 'string');
  return Array.isArray(value) && value.every(isRow);
}
