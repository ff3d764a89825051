import { loadCodecEngine } from './codec-engine';
import type { FaxOptions, FaxPicture } from './fax';
import type { Jbig2Picture } from './jbig2';
import type { JpegSamples } from './jpeg-samples';
import type { JpxOptions, JpxPicture } from './jpeg2000';

/** An encoded picture, with the name of its filter in PDF files. */
export type Scan =
  | { filter: 'CCITTFaxDecode'; bytes: Uint8Array; options?: FaxOptions }
  | { filter: 'JBIG2Decode'; bytes: Uint8Array; globals?: Uint8Array | null }
  | { filter: 'JPXDecode'; bytes: Uint8Array; options?: JpxOptions }
  | { filter: 'DCTDecode'; bytes: Uint8Array; colorTransform?: number };

interface Pictures {
  CCITTFaxDecode: FaxPicture;
  JBIG2Decode: Jbig2Picture;
  JPXDecode: JpxPicture;
  DCTDecode: JpegSamples;
}

export type ScanPicture<F extends Scan['filter'] = Scan['filter']> = Pictures[F];

/** Decodes a picture in the current thread. Each decoder is loaded when it is first needed. */
export async function decodeHere(scan: Scan): Promise<ScanPicture> {
  if (scan.filter === 'DCTDecode')
    return (await import('./jpeg-samples')).decodeJpegSamples(scan.bytes, scan.colorTransform);
  await loadCodecEngine();
  switch (scan.filter) {
    case 'CCITTFaxDecode':
      return (await import('./fax')).decodeCCITT(scan.bytes, scan.options);
    case 'JBIG2Decode':
      return (await import('./jbig2')).decodeJBIG2(scan.bytes, scan.globals);
    case 'JPXDecode':
      return (await import('./jpeg2000')).decodeJPX(scan.bytes, scan.options);
  }
}
