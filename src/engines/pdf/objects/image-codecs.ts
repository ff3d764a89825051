import { decodeScan } from '../../codecs/decode-scan';
import type { DeviceFamily } from './color-spaces';
import { decodeStream, fullFilterName, IMAGE_CODEC_FILTERS, streamFilters } from './stream-filters';
import { PdfStream } from './values';

/** The samples that a codec returns. */
export interface ImageSamples {
  /** Packed like in streams without a codec. */
  bytes: Uint8Array;
  /** Bits per sample. Absent if the file states it. */
  bpc?: number;
  /** The size that the data state. */
  width?: number;
  height?: number;
  /** Samples per pixel, unless the file states it. */
  comps?: number;
  space?: DeviceFamily;
  /** Whether the last sample of a pixel is its opacity. */
  alpha?: boolean;
}

/** Decoded pictures that haven't been requested yet. */
const decoded = new WeakMap<PdfStream, ImageSamples | { error: unknown }>();

/** Decodes pictures without blocking the page. */
export async function decodeAhead(streams: readonly PdfStream[]): Promise<void> {
  await Promise.all(
    streams.map(async stream => {
      decoded.set(stream, await runCodec(stream).catch(error => ({ error })));
    }),
  );
}

async function runCodec(stream: PdfStream): Promise<ImageSamples> {
  const { bytes, image, parms } = decodeStream(stream);
  const { dict } = stream;
  switch (image) {
    case 'CCITTFaxDecode': {
      const options = {
        K: parms?.num('K') ?? 0,
        columns: (parms?.num('Columns', 1728) ?? 1728) || dict.num('Width', dict.num('W')),
        rows: parms?.num('Rows') || dict.num('Height', dict.num('H')),
        blackIs1: parms?.get('BlackIs1') === true,
        byteAlign: parms?.get('EncodedByteAlign') === true,
        endOfBlock: parms?.get('EndOfBlock') !== false,
      };
      const { data, columns, rows } = await decodeScan({ filter: image, bytes, options });
      return { bytes: data, bpc: 1, width: columns, height: rows };
    }
    case 'JBIG2Decode': {
      const shared = parms?.get('JBIG2Globals');
      const globals = shared instanceof PdfStream ? shared.decoded : null;
      const { data, width, height } = await decodeScan({ filter: image, bytes, globals });
      return { bytes: data, bpc: 1, width, height };
    }
    case 'JPXDecode': {
      // A palette in the file replaces that of the picture.
      const space = dict.get('ColorSpace');
      const options = { isIndexed: Array.isArray(space) && String(space[0]) === '/Indexed' };
      const { data, colorSpace, ...rest } = await decodeScan({ filter: image, bytes, options });
      return { ...rest, bytes: data, bpc: 8, space: colorSpace };
    }
    case 'DCTDecode': {
      const colorTransform = parms?.num('ColorTransform', -1);
      const { data, ...rest } = await decodeScan({ filter: image, bytes, colorTransform });
      return { ...rest, bytes: data, bpc: 8 };
    }
  }
  return { bytes };
}

/** Returns the picture and those of its masks that a codec still has to decode. */
export function notYetDecoded(stream: PdfStream, { keepsJpeg = false } = {}): PdfStream[] {
  const masks = ['SMask', 'Mask'].map(key => stream.dict.get(key)).filter(each => each instanceof PdfStream);
  return [...(keepsJpeg ? [] : [stream]), ...masks].filter(
    each =>
      !decoded.has(each) &&
      streamFilters(each.dict).some(({ name }) => IMAGE_CODEC_FILTERS.has(fullFilterName(name))),
  );
}

/** Returns the samples of a picture. Results of `decodeAhead` can only be requested once. */
export function decodeImageData(stream: PdfStream): ImageSamples {
  const found = decoded.get(stream);
  decoded.delete(stream);
  if (!found) return { bytes: decodeStream(stream).bytes };
  if ('error' in found) throw found.error;
  return found;
}
