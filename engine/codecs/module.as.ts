/** The functions that `src/engines/codecs` uses: bit-level loops over memory that the caller provides. */
export { mark, release, take } from './memory.as';
export { decodeFax, faxConsumed, faxRows } from './fax.as';
export { missingBytes, startDecoding } from './mq.as';
export { blacken, compose, newBitmap } from './bitmap.as';
export { decodeGeneric, movePixel, setTemplate } from './generic.as';
export { decodeInteger, decodeSymbolId } from './integers.as';
export { decodeRefinement, moveRefinementPixels } from './refinement.as';
export { decodeCodeBlock } from './blocks.as';
export { mixColors, writeSamples } from './samples.as';
export { prepareWavelet, raiseResolution } from './wavelet.as';
