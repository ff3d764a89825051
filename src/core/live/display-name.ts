import type { Node } from '../document/node';
import type { LiveShape } from '../geometry/types';
import { liveGeneratorOf } from './live-kinds';

const SHAPE_NAMES: Record<LiveShape['kind'], string> = {
  rect: '<Rectangle>',
  ellipse: '<Ellipse>',
  polygon: '<Polygon>',
  star: '<Star>',
  line: '<Line>',
};

/** The name that panels, menus and undo texts show: the user's own, else one made from what the node is. */
export function displayName(node: Node): string {
  if (node.name) return node.name;
  const label = liveGeneratorOf(node)?.label;
  if (label) return typeof label === 'function' ? label(node) : label;
  switch (node.type) {
    case 'path':
      return (node.shape && SHAPE_NAMES[node.shape.kind]) ?? '<Path>';
    case 'compound':
      return '<Compound Path>';
    case 'group':
      if (node.clip) return '<Clip Group>';
      return 'compoundShape' in node && node.compoundShape ? '<Compound Shape>' : '<Group>';
    case 'text':
      return node.text.split('\n', 1)[0].slice(0, 40) || '<Text>';
    case 'image':
      return '<Image>';
    case 'layer':
      return 'Layer';
    default:
      return node.type;
  }
}

/** The same for what goes on without the object, such as layers and files: without the brackets of "<Group>". */
export function plainName(node: Node): string {
  return displayName(node).replace(/^<(.*)>$/, '$1');
}
