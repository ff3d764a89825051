import type { IccTag } from './icc-profile';
import { IccWriter } from './icc-writer';
import { writeIccTag } from './write-tag';

export interface IccProfileOptions {
  /** The major version of the format, 2 or 4. */
  version?: number;
  /** ICC signatures, as in `IccProfile`. */
  deviceClass: string;
  colorSpace: string;
  pcs?: string;
  /** In the order in which they are written. */
  tags: readonly (readonly [signature: string, tag: IccTag])[];
  date?: Date;
}

const HEADER = 128;

/** Writes an ICC profile. Tags with identical data share one block. */
export function writeIccProfile({
  version = 2,
  deviceClass,
  colorSpace,
  pcs = 'XYZ ',
  tags,
  date = new Date(),
}: IccProfileOptions): Uint8Array<ArrayBuffer> {
  const bodyStart = HEADER + 4 + 12 * tags.length;
  const table = new IccWriter().u32(tags.length);
  const body = new IccWriter();
  const blocks: { bytes: Uint8Array; offset: number }[] = [];
  for (const [signature, tag] of tags) {
    const bytes = writeIccTag(tag, version, signature);
    let block = blocks.find(each => isSame(each.bytes, bytes));
    if (!block) {
      body.pad4();
      blocks.push((block = { bytes, offset: bodyStart + body.length }));
      body.add(bytes);
    }
    table.sig(signature).u32(block.offset).u32(bytes.length);
  }
  body.pad4();

  const header = new IccWriter();
  header.u32(bodyStart + body.length).zeros(4);
  header.u32(version >= 4 ? 0x04300000 : 0x02100000);
  header.sig(deviceClass).sig(colorSpace).sig(pcs);
  header
    .u16(date.getUTCFullYear())
    .u16(date.getUTCMonth() + 1)
    .u16(date.getUTCDate());
  header.u16(date.getUTCHours()).u16(date.getUTCMinutes()).u16(date.getUTCSeconds());
  header.sig('acsp').zeros(28);
  // The D50 white point, encoded exactly as the format requires.
  header.u32(63190).u32(65536).u32(54061);
  header.sig('tsRy');
  header.zeros(HEADER - header.length);
  return header.add(table.out()).add(body.out()).out();
}

const isSame = (a: Uint8Array, b: Uint8Array): boolean =>
  a.length === b.length && a.every((byte, i) => byte === b[i]);
