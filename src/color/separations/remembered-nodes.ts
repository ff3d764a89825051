import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { isGrayPicture } from './gray-pictures';
import type { NodeOnPlate } from './plate-paints';

/** Returns a conversion that stores its results in `nodes`. */
export function remembering(
  doc: DocumentView,
  convert: NodeOnPlate,
  nodes = new WeakMap<Node, Node>(),
): NodeOnPlate {
  return source => {
    let node = nodes.get(source);
    if (node) return node;
    node = convert(source);
    // Grayscale images can't be recognized before they are decoded.
    if (isGrayPicture(doc, source) !== null) nodes.set(source, node);
    return node;
  };
}

const NO_SWATCHES = {};
/** Converted nodes by press, by swatches, and by everything else that they depend on. */
const known = new WeakMap<object, WeakMap<object, Map<string, WeakMap<Node, Node>>>>();

/**
 * Returns where to store converted nodes. They outlive changes of the document, as long as its inks are
 * unchanged, so that only changed artwork is converted and drawn again.
 */
export function convertedNodes(doc: DocumentView, press: object, plate: string): WeakMap<Node, Node> {
  const { swatches = NO_SWATCHES, spotColors, colorMode } = doc.root;
  const bySwatches = getOrMake(known, press, () => new WeakMap());
  const byPlate = getOrMake(bySwatches, swatches, () => new Map());
  const key = [plate, spotColors?.definition, colorMode].join();
  return getOrMake(byPlate, key, () => new WeakMap());
}
