import type { ImageNode } from '../../core/document/node';
import { isGraph } from '../../live/graph/graph-record';
import { linkedPath } from '../../pictures/links/linked-file';
import { tableToTsv } from './data-tables';
import type { Binding, DataSet, ShownPicture, Variable, VariableValue } from './variable-types';

/** Returns the current value of a bound slot. */
export function currentVariableValue({ type }: Pick<Variable, 'type'>, { node }: Binding): VariableValue {
  if (type === 'visibility') return !node.hidden;
  if (type === 'text') return node.type === 'text' ? node.text : '';
  if (type === 'image') return node.type === 'image' ? linkedPath(node.link) : '';
  return isGraph(node) ? tableToTsv(node.live.data) : '';
}

export function shownPicture({ link, asset }: ImageNode): ShownPicture {
  const { modified } = link ?? {};
  return { asset, path: linkedPath(link), ...(modified && { modified }) };
}

/** Whether an image still shows the same picture. */
export function stillShows(image: ImageNode, before: ShownPicture | undefined): boolean {
  const now = shownPicture(image);
  return !!before && (now.path && before.path ? now.path === before.path : now.asset === before.asset);
}

/** Returns the decimal sign of the first graph that specifies one. */
export function shownDecimal(bindings: Iterable<Binding>): Pick<DataSet, 'decimal'> {
  const decimal = Array.from(bindings, ({ node }) => node).find(isGraph)?.live.decimal;
  return decimal ? { decimal } : {};
}
