import { loadCodecEngine } from './codec-engine';
import type { FaxOptions, FaxPicture } from './fax';
import type { Jbig2Picture } from './jbig2';
import type { JpxPicture } from './jpeg2000';

/** A scanned picture, under the name that PDF files have for its code. */
export type Scan =
  | { filter: 'CCITTFaxDecode'; bytes: Uint8Array; options?: FaxOptions }
  | { filter: 'JBIG2Decode'; bytes: Uint8Array; globals?: Uint8Array | null }
  | { filter: 'JPXDecode'; bytes: Uint8Array };

interface Pictures {
  CCITTFaxDecode: FaxPicture;
  JBIG2Decode: Jbig2Picture;
  JPXDecode: JpxPicture;
}

export type ScanPicture<F extends Scan['filter'] = Scan['filter']> = Pictures[F];

/** Decodes a picture where it is called. Each decoder is loaded when the first picture needs it. */
export async function decodeHere(scan: Scan): Promise<ScanPicture> {
  await loadCodecEngine();
  switch (scan.filter) {
    case 'CCITTFaxDecode':
      return (await import('./fax')).decodeCCITT(scan.bytes, scan.options);
    case 'JBIG2Decode':
      return (await import('./jbig2')).decodeJBIG2(scan.bytes, scan.globals);
    case 'JPXDecode':
      return (await import('./jpeg2000')).decodeJPX(scan.bytes);
  }
}
