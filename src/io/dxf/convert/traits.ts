import { opacityOf } from '../colors';
import { type DxfRecord, plainLetters } from '../read/records';

/** What any object may say about its look; what isn't said is as the format has it. */
export interface DxfTraits {
  layer: string;
  /** An index of the palette: 0 stands for the color of the block, 256 for that of the layer. */
  color: number;
  trueColor: number | null;
  /** In capitals. */
  lineType: string;
  dashScale: number;
  /** Hundredths of a millimetre; -1 stands for that of the layer. */
  lineweight: number;
  /** Null stands for that of the layer. */
  opacity: number | null;
  invisible: boolean;
  /** Lies in a plane of its own. */
  tilted: boolean;
}

/** Reads all of it in one go, since every object is asked for most. The first of two values counts. */
export function traitsOf({ pairs, from, to }: DxfRecord): DxfTraits {
  const traits: DxfTraits = {
    ...{ layer: '0', color: 256, trueColor: null, lineType: 'BYLAYER', dashScale: 1, lineweight: -1 },
    ...{ opacity: null, invisible: false, tilted: false },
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
    else if (code === 60) traits.invisible = pairs.number(at) === 1;
    else if (code === 230) traits.tilted = true;
  }
  return traits;
}
