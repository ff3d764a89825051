import { opacityOf } from '../colors';
import { type DxfRecord, plainLetters } from '../read/records';

/** Common properties of all objects. Missing ones have the defaults of the format. */
export interface DxfTraits {
  layer: string;
  /** A palette index; 0 means the color of the block, 256 that of the layer. */
  color: number;
  trueColor: number | null;
  /** In uppercase. */
  lineType: string;
  dashScale: number;
  /** In hundredths of a millimeter; -1 means that of the layer. */
  lineweight: number;
  /** Null means that of the layer. */
  opacity: number | null;
  invisible: boolean;
  /** The object has its own plane. */
  tilted: boolean;
}

/**
 * Reads all properties in one pass, since most are needed for every object. If a value occurs twice, the
 * first one counts.
 */
export function traitsOf({ pairs, from, to }: DxfRecord): DxfTraits {
  const traits: DxfTraits = {
    layer: '0',
    color: 256,
    trueColor: null,
    lineType: 'BYLAYER',
    dashScale: 1,
    lineweight: -1,
    opacity: null,
    invisible: false,
    tilted: false,
  };
  for (let at = to - 1; at >= from; at--) {
    const code = pairs.codes[at];
    if (code === 8) traits.layer = plainLetters(pairs.value(at));
    else if (code === 62) traits.color = pairs.number(at, 256);
    else if (code === 420) traits.trueColor = pairs.number(at);
    else if (code === 6) traits.lineType = plainLetters(pairs.value(at)).toUpperCase();
    else if (code === 48) traits.dashScale = pairs.number(at, 1);
    else if (code === 370) traits.lineweight = pairs.number(at, -1);
    else if (code === 440) traits.opacity = opacityOf(pairs.number(at));
    // 67 marks objects that are only on a printed page of the drawing.
    else if (code === 60 || code === 67) traits.invisible ||= pairs.number(at) === 1;
    else if (code === 230) traits.tilted = true;
  }
  return traits;
}
