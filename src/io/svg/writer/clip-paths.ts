import { sharedBounds } from '../../../core/bounds/node-bounds';
import { childRecords } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { clipsAsShown } from '../../../core/live/clipping-parts';
import { hasPathEffects, rawSubpaths } from '../../../core/live/path-effects';
import { unbaked } from '../../baked-document';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';
import { ruleAttr } from './write-paths';
import { textShapes } from './write-text';

/** Writes a clip path with the area of a node and returns its id; null if the node has no area. */
export function clipDef(writer: SvgFileWriter, node: Node): string | null {
  const shapes = clipShapes(writer, node).map(shape => writer.nl(3) + shape);
  if (!shapes.length) return null;
  return writer.def(
    'c',
    id => `${writer.nl(2)}<clipPath id="${id}">${shapes.join('')}${writer.nl(2)}</clipPath>`,
  );
}

/**
 * Returns the shapes by which a node clips. As on the canvas, a path clips with the outline after its path
 * effects, not with its painted appearance.
 */
function clipShapes(writer: SvgFileWriter, baked: Node): Markup[] {
  const source = unbaked(baked);
  const node = clipsAsShown(source) || hasPathEffects(source) ? baked : source;
  switch (node.type) {
    case 'path':
    case 'compound': {
      const data = writer.d(rawSubpaths(writer.doc, node));
      return data ? [`<path d="${data}"${ruleAttr('clip-rule', node)}/>`] : [];
    }
    case 'group':
      return childRecords(writer.doc, node).flatMap(child => clipShapes(writer, child));
    case 'text':
      return textShapes(writer, node);
    case 'image': {
      const box = sharedBounds(writer.doc, node, 'geometric');
      return box ? [`<rect${writer.boxAttrs(box)}/>`] : [];
    }
    default:
      return [];
  }
}
