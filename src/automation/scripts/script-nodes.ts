import { UserError } from '../../base/user-error';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { createGroup, createPath, createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Node, NodePatch } from '../../core/document/node';
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../../core/document/node-defaults';
import type { Rect } from '../../core/geometry/types';
import { cleanText } from '../../engines/type/layout/characters';
import { rewordText } from '../../engines/type/layout/reword-text';
import { soundAnchors } from '../../files/format/check-path';
import { checkRecord } from '../../files/format/check-records';
import { isRecord, type Raw } from '../../files/format/check-values';

/** Fields that scripts can't change. */
const SCRIPT_PROTECTED_FIELDS: readonly string[] = ['id', 'type', 'parent', 'children'];

/** Copies a node for a script and adds its bounding box without strokes, in points. */
export function cloneForScript(doc: Document, node: Node): Raw & { bounds: Rect | null } {
  return { ...JSON.parse(JSON.stringify(node)), bounds: geometricBounds(doc, node) };
}

/** Creates a node from a script's description. */
export function createScriptNode(description: unknown): Node {
  const { type, ...given } = isRecord(description) ? description : {};
  const own = withoutFields(given, [...SCRIPT_PROTECTED_FIELDS, 'bounds']);
  const make: Readonly<Record<string, () => Node>> = {
    path: () => createPath(anchorsOf(own.anchors ?? []), !!own.closed, {}, without(own, 'anchors closed')),
    text() {
      const [x, y] = [own.x, own.y].map(place => Number(place) || 0);
      return createText(cleanText(String(own.text ?? '')), x, y, {
        ...without(own, 'text x y'),
        char: { ...CHAR_DEFAULTS, ...asRecord(own.char) },
        para: { ...TEXT_PARA_DEFAULTS, ...asRecord(own.para) },
      });
    },
    group: () => createGroup([], own),
  };
  if (typeof type !== 'string' || !Object.hasOwn(make, type))
    throw new UserError(`Scripts can create path, text and group objects, not "${type}".`);
  return sound(make[type](), own);
}

/** Converts a script's patch for a node. Throws if the result would be invalid in a file. */
export function scriptPatch(node: Node, given: unknown): NodePatch {
  const patch = withoutFields(asRecord(given), [...SCRIPT_PROTECTED_FIELDS, 'bounds']);
  const fitted: Raw = { ...patch };
  if (node.type === 'path' && 'anchors' in patch) {
    fitted.anchors = anchorsOf(patch.anchors);
    // With new anchors, the path is no longer a live shape, such as a rectangle or star.
    if (node.shape && !('shape' in patch)) fitted.shape = undefined;
  }
  if (node.type === 'text') {
    for (const key of ['char', 'para'] as const)
      if (isRecord(patch[key])) fitted[key] = { ...node[key], ...patch[key] };
    // The new text keeps the formatting of the old one.
    if (typeof patch.text === 'string')
      Object.assign(fitted, rewordText(node, cleanText(patch.text)), without(patch, 'text'));
  }
  sound({ ...node, ...fitted } as Node, patch);
  return fitted as NodePatch;
}

/** Returns the node if it is valid. Otherwise, throws an error that names the invalid fields. */
function sound(node: Node, given: Raw): Node {
  if (checkRecord(node.id, node) === node) return node;
  const fits = (key: string) => {
    const rest = withoutFields(node as unknown as Raw, [key]);
    return checkRecord(node.id, rest) === (rest as unknown);
  };
  const fields = Object.keys(given);
  const bad = fields.filter(fits);
  throw new UserError(`The value of "${(bad.length ? bad : fields).join('", "')}" cannot be used.`);
}

/** Points without handles are corners. */
function anchorsOf(value: unknown) {
  const anchors = soundAnchors(value);
  if (!anchors || anchors.length !== (value as unknown[]).length)
    throw new UserError('The value of "anchors" cannot be used.');
  return anchors;
}

const asRecord = (value: unknown): Raw => (isRecord(value) ? value : {});

const without = (record: Raw, keys: string) => withoutFields(record, keys.split(' '));

function withoutFields(record: Raw, keys: readonly string[]): Raw {
  return Object.fromEntries(Object.entries(record).filter(([key]) => !keys.includes(key)));
}
