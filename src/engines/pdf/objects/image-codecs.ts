import { decodeScan } from '../../codecs/decode-scan';
import type { DeviceFamily } from './color-spaces';
import { decodeStream, fullFilterName, IMAGE_CODEC_FILTERS, streamFilters } from './stream-filters';
import { PdfStream } from './values';

/** What a codec makes of its data. */
export interface ImageSamples {
  /** Packed as streams without a codec have them. */
  bytes: Uint8Array;
  /** Bits of each sample; absent where the file says it. */
  bpc?: number;
  /** As the data themselves say. */
  width?: number;
  height?: number;
  /** Samples of each pixel, where these aren't up to the file. */
  comps?: number;
  space?: DeviceFamily;
  /** Whether the last sample of a pixel is its opacity. */
  alpha?: boolean;
}

/** What the codecs have made of pictures, until somebody asks for it. */
const decoded = new WeakMap<PdfStream, ImageSamples | { error: unknown }>();

/** Decodes pictures beside the page, which goes on. */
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
      // A palette of the picture itself gives way to that of the file.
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

/** A picture and its masks, as far as codecs have yet to decode them. */
export function notYetDecoded(stream: PdfStream, { keepsJpeg = false } = {}): PdfStream[] {
  const masks = ['SMask', 'Mask'].map(key => stream.dict.get(key)).filter(each => each instanceof PdfStream);
  return [...(keepsJpeg ? [] : [stream]), ...masks].filter(
    each =>
      !decoded.has(each) &&
      streamFilters(each.dict).some(({ name }) => IMAGE_CODEC_FILTERS.has(fullFilterName(name))),
  );
}

/** The samples of a picture. What a codec has made of it is handed out once. */
export function decodeImageData(stream: PdfStream): ImageSamples {
  const found = decoded.get(stream);
  decoded.delete(stream);
  if (!found) return { bytes: decodeStream(stream).bytes };
  if ('error' in found) throw found.error;
  return found;
}
