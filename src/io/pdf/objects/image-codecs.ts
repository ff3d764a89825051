import { jpegInfo } from '../../../base/image-bytes';
import type { DeviceFamily } from './color-spaces';
import { findText } from './lexer';
import { decodeStream, fullFilterName, streamFilters } from './stream-filters';
import { type PdfDict, PdfStream } from './values';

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
  /** Bits of the samples before they were brought to eight. */
  depth?: number;
  /** The codec that is still missing; the bytes are then its data. */
  image?: string;
}

interface ImageTask {
  bytes: Uint8Array;
  parms: PdfDict | null;
  width: number;
  height: number;
  /** Whether the samples are numbers of colours. */
  isIndexed: boolean;
}

type Codec = (task: ImageTask) => ImageSamples;

const LOADERS: Readonly<Record<string, () => Promise<Codec>>> = {
  CCITTFaxDecode: async () => {
    const [{ decodeCCITT }] = await Promise.all([import('../../codecs/fax'), loadEngine()]);
    return ({ bytes, parms, width, height }) => {
      const picture = decodeCCITT(bytes, {
        K: parms?.num('K') ?? 0,
        columns: (parms?.num('Columns', 1728) ?? 1728) || width,
        rows: parms?.num('Rows') || height,
        blackIs1: parms?.get('BlackIs1') === true,
        byteAlign: parms?.get('EncodedByteAlign') === true,
        endOfBlock: parms?.get('EndOfBlock') !== false,
      });
      return { bytes: picture.data, bpc: 1, width: picture.columns, height: picture.rows };
    };
  },
  JBIG2Decode: async () => {
    const [{ decodeJBIG2 }] = await Promise.all([import('../../codecs/jbig2'), loadEngine()]);
    return ({ bytes, parms }) => {
      const globals = parms?.get('JBIG2Globals');
      const picture = decodeJBIG2(bytes, globals instanceof PdfStream ? globals.decoded : null);
      return { bytes: picture.data, bpc: 1, width: picture.width, height: picture.height };
    };
  },
  JPXDecode: async () => {
    const [{ decodeJPX }] = await Promise.all([import('../../codecs/jpeg2000'), loadEngine()]);
    return ({ bytes, isIndexed }) => {
      // The marker of the codestream, then that of its size, in which the depth stands behind eight numbers of four bytes.
      const start = Math.max(0, findText(bytes, '\xff\x4f\xff\x51'));
      const depth = (bytes[start + 42] & 0x7f) + 1;
      // A palette of the picture itself gives way to that of the file.
      const source = isIndexed ? bytes.subarray(start) : bytes;
      const { data, width, height, comps, colorSpace, alpha } = decodeJPX(source);
      return { bytes: data, bpc: 8, width, height, comps, space: colorSpace, alpha, depth };
    };
  },
  DCTDecode: async () => {
    const { JpegImage } = await import('pdfjs-dist/image_decoders/pdf.image_decoders.mjs');
    return ({ bytes, parms }) => {
      const info = jpegInfo(bytes);
      if (!info || info.width * info.height > MOST_PIXELS)
        throw new Error('This JPEG has no size or too large a one.');
      const jpeg = new JpegImage({ colorTransform: parms?.num('ColorTransform', -1) ?? -1 });
      jpeg.parse(bytes);
      const { width, height, numComponents } = jpeg;
      // The samples are those of the file: other readers of JPEG would turn inks round.
      const samples = jpeg.getData({ width, height, isSourcePDF: true });
      return { bytes: new Uint8Array(samples.buffer), bpc: 8, width, height, comps: numComponents };
    };
  },
};

/** No picture in colour may have more. */
export const MOST_PIXELS = 2 ** 26;

async function loadEngine(): Promise<void> {
  await (await import('../../codecs/codec-engine')).loadCodecEngine();
}

const loaded = new Map<string, Codec>();

/** Loads the codecs of these names that aren't there yet; other names don't matter. */
export async function loadCodecs(names: Iterable<string>): Promise<void> {
  const missing = new Set(Array.from(names, fullFilterName).filter(name => !loaded.has(name)));
  await Promise.all(
    [...missing].map(async name => {
      if (Object.hasOwn(LOADERS, name)) loaded.set(name, await LOADERS[name]());
    }),
  );
}

export const loadedCodec = (name: string): Codec | undefined => loaded.get(fullFilterName(name));

/** The codecs that have to be loaded before a picture and its masks can be decoded. */
export function codecsNeeded(stream: PdfStream, { keepsJpeg = false } = {}): string[] {
  const masks = ['SMask', 'Mask'].map(key => stream.dict.get(key)).filter(each => each instanceof PdfStream);
  const names = [stream, ...masks].flatMap(each =>
    streamFilters(each.dict)
      .map(({ name }) => fullFilterName(name))
      .filter(name => Object.hasOwn(LOADERS, name) && !(keepsJpeg && each === stream)),
  );
  return names.filter(name => !loaded.has(name));
}

/** The samples of a picture. */
export function decodeImageData(stream: PdfStream, width: number, height: number): ImageSamples {
  const { bytes, image, parms } = decodeStream(stream);
  if (!image) return { bytes };
  const space = stream.dict.get('ColorSpace');
  const isIndexed = Array.isArray(space) && String(space[0]) === '/Indexed';
  const codec = loaded.get(image);
  return codec ? codec({ bytes, parms, width, height, isIndexed }) : { bytes, image };
}
