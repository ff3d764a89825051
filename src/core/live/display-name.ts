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

/** Returns the name shown in panels, menus and undo texts: the user's own, or one that describes the node. */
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

/**
 * Like `displayName`, without the angle brackets of "<Group>". For names that are used apart from the object,
 * such as those of layers and files.
 */
export function plainName(node: Node): string {
  return displayName(node).replace(/^<(.*)>$/, '$1');
}
