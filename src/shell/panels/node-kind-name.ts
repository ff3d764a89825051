import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { liveGeneratorOf } from '../../core/live/live-kinds';

const SHAPE_NAMES = { rect: 'Rectangle', ellipse: 'Ellipse', polygon: 'Polygon', star: 'Star', line: 'Line' };
const TEXT_NAMES = { point: 'Point Type', area: 'Area Type', path: 'Type on a Path' };

/** Returns the name of a node's type, as shown in panels and bars. */
function nodeKindName(node: Node): string {
  const { typeName, label } = liveGeneratorOf(node) ?? {};
  if (typeName) return typeName;
  if (label) return (typeof label === 'function' ? label(node) : label).replace(/^<|>$/g, '');
  switch (node.type) {
    case 'path':
      return (node.shape && SHAPE_NAMES[node.shape.kind]) || 'Path';
    case 'compound':
      return 'Compound Path';
    case 'group':
      return node.clip ? 'Clip Group' : 'Group';
    case 'text':
      return TEXT_NAMES[node.kind] ?? 'Point Type';
    case 'image':
      return 'Image';
    case 'layer':
      return 'Layer';
    default:
      return node.type;
  }
}

/** Returns the name of the selected type, or "Mixed Objects". */
export function selectionKindLabel(editor: Editor): string {
  return editor.summarize(
    'kindLabel',
    'all',
    nodes => new Set(nodes.map(nodeKindName)),
    parts => {
      const [kind, other] = new Set(parts.flatMap(kinds => [...kinds]));
      return other ? 'Mixed Objects' : (kind ?? 'No Selection');
    },
  );
}
