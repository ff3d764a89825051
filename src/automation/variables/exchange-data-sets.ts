import { isRecord } from '../../base/is-record';
import { UserError } from '../../base/user-error';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import { cleanText } from '../../engines/type/layout/characters';
import { decimalSignBeside } from '../../live/graph/delimited-text';
import type { DecimalSign } from '../../live/graph/read-numbers';
import { isDecimal, isVariableType } from './check-variables';
import { dataSetsNow } from './corrections';
import { bareText, csvText, parseCsv, parseVisibilityValue, separatorOf } from './data-tables';
import { type DataSet, VARIABLE_TYPES, type Variable, type VariableValue } from './variable-types';
import {
  docDataSets,
  docVariables,
  nextDataSetNumber,
  sanitizeVariableName,
  variablesNamed,
} from './variables';

/** The prefixes of column headings, for types other than text. */
const VARIABLE_CSV_MARKERS = { visibility: '#', image: '@', graph: '%' } as const;

const markerOf = ({ type }: Pick<Variable, 'type'>) => (type === 'text' ? '' : VARIABLE_CSV_MARKERS[type]);

/**
 * Exports all data sets as CSV, with a column for each variable and a row for each data set. The separator is
 * a semicolon if graph data uses decimal commas.
 */
export function dataSetsToCsv(doc: DocumentView): string {
  const variables = docVariables(doc);
  const dataSets = dataSetsNow(doc);
  const hasCommas = dataSets.some(({ decimal }) => decimal === ',');
  return csvText(
    [
      variables.map(variable => markerOf(variable) + variable.name),
      ...dataSets.map(({ values }) => variables.map(({ id }) => values[id])),
    ],
    hasCommas ? ';' : ',',
  );
}

/** Limits for imported tables. Larger ones would take minutes and exhaust the memory. */
const MOST_COLUMNS = 10_000;
const MOST_CELLS = 1_000_000;

/**
 * Creates a data set from each row of a table, inside a transaction, and returns their number. `inDoubt` is
 * the decimal sign to assume if the separator doesn't determine it.
 */
export function importCsvDataSets(doc: Document, text: string, inDoubt?: DecimalSign): number {
  const [headings, ...rows] = withoutBlankEnds(parseCsv(text));
  if (!rows.length)
    throw new UserError('The file needs a header row of variable names and at least one row of values.');
  if (headings.length > MOST_COLUMNS || rows.length * headings.length > MOST_CELLS)
    throw new UserError('This table is too large to make data sets of it.');
  const columns = variablesOf(doc, headings);
  const dataSets = docDataSets(doc);
  const decimal = decimalSignBeside(text, separatorOf(text)) ?? inDoubt;
  const first = nextDataSetNumber(doc);
  const added = rows.map((row, i): DataSet => {
    const values = columns.map(({ id, type }, column): [string, VariableValue] => {
      const cell = row[column] ?? '';
      if (type === 'visibility') return [id, parseVisibilityValue(cell)];
      return [id, type === 'text' ? cleanText(cell) : cell.replace(/\r\n?/g, '\n')];
    });
    return {
      id: newId('ds'),
      name: `Data Set ${first + i}`,
      values: Object.fromEntries(values),
      ...(decimal && { decimal }),
    };
  });
  doc.updateRoot({ dataSets: [...dataSets, ...added] });
  return added.length;
}

/** Removes empty columns on the right, which spreadsheets often save. */
function withoutBlankEnds(rows: string[][]): string[][] {
  const width = Math.max(
    1,
    rows.reduce((most, row) => Math.max(most, row.findLastIndex(cell => cell.trim()) + 1), 0),
  );
  return rows.map(row => row.slice(0, width));
}

/** Returns a different variable for each column: an existing one with the same name, or else a new one. */
function variablesOf(doc: Document, headings: readonly string[]): Variable[] {
  const taken = new Set<string>();
  const numbers = new Map<string, number>();
  const wanted = headings.map(heading => {
    const text = bareText(heading);
    const type = VARIABLE_TYPES.find(
      each => markerOf({ type: each }) && text.startsWith(markerOf({ type: each })),
    );
    const plain = sanitizeVariableName(type ? text.slice(1) : text);
    let name = plain;
    let number = numbers.get(plain) ?? 2;
    while (taken.has(name)) name = plain + number++;
    numbers.set(plain, number);
    taken.add(name);
    return { name, type: type ?? ('text' as const) };
  });
  return variablesNamed(doc, wanted);
}

const VARIABLES_FORMAT = 'tessary-variables';

/** Returns the variables and data sets as the text of a library file. */
export function variableLibrary(doc: DocumentView): string {
  const content = { variables: docVariables(doc), dataSets: dataSetsNow(doc) };
  return JSON.stringify({ format: VARIABLES_FORMAT, version: 1, ...content }, null, 2);
}

/**
 * Loads a variable library into a document, inside a transaction. If the library has data sets, they replace
 * the document's. Returns the number of new variables and loaded data sets, or null if the text isn't a
 * variable library.
 */
export function loadVariableLibrary(doc: Document, text: string): { added: number; dataSets: number } | null {
  const file = parsed(text);
  if (!isRecord(file) || file.format !== VARIABLES_FORMAT || !Array.isArray(file.variables)) return null;
  const entries = file.variables.flatMap(entry =>
    isRecord(entry) && isVariableType(entry.type)
      ? [{ id: entry.id, name: sanitizeVariableName(String(entry.name ?? '')), type: entry.type }]
      : [],
  );
  const before = docVariables(doc).length;
  const variables = variablesNamed(doc, entries);
  const added = docVariables(doc).length - before;
  const ids = new Map(entries.map(({ id }, i) => [id, variables[i].id]));
  const given = (Array.isArray(file.dataSets) ? file.dataSets : []).filter(isRecord);
  const now = Date.now().toString(36);
  const dataSets = given.map(({ name, values, decimal }, i): DataSet => {
    const own = Object.entries(isRecord(values) ? values : {}).flatMap(([id, value]) => {
      const known = ids.get(id);
      return known && value !== null
        ? [[known, typeof value === 'boolean' ? value : String(value)] as const]
        : [];
    });
    return {
      id: `ds-${now}-${i}`,
      name: String(name ?? '') || `Data Set ${i + 1}`,
      values: Object.fromEntries(own),
      ...(isDecimal(decimal) && { decimal }),
    };
  });
  if (dataSets.length) doc.updateRoot({ dataSets, dataSet: undefined });
  return { added, dataSets: dataSets.length };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
