import { ICC_COLOR_SPACES, type IccProfile, IccProfileError, type IccTag, tagOf } from './icc-profile';
import { readSignature, readTag } from './read-tag';

const SMALLEST = 132;
const MOST_TAGS = 1000;

/**
 * Reads an ICC profile of version 2 or 4. Unreadable tags are marked as `bad`, since the profile may work
 * without them. Throws if the data isn't a profile.
 */
export function readIccProfile(data: Uint8Array): IccProfile {
  if (data.length < SMALLEST) throw new IccProfileError('This file is too small to be a color profile.');
  const header = viewOf(data);
  const declared = header.getUint32(0);
  const bytes = declared && declared < data.length ? data.subarray(0, declared) : data;
  if (readSignature(header, 36) !== 'acsp')
    throw new IccProfileError('This file is not an ICC color profile.');
  const colorSpace = readSignature(header, 16);
  if (!Object.hasOwn(ICC_COLOR_SPACES, colorSpace))
    throw new IccProfileError(`Unsupported color space “${colorSpace.trimEnd()}”.`);

  const tags = readTags(bytes, header.getUint32(128));
  const described = { tags };
  return {
    size: bytes.length,
    version: readVersion(data),
    deviceClass: readSignature(header, 12),
    colorSpace,
    pcs: readSignature(header, 20),
    channels: ICC_COLOR_SPACES[colorSpace],
    creator: readSignature(header, 80),
    tags,
    description: tagOf(described, 'desc', 'text')?.text || 'Unnamed profile',
    copyright: tagOf(described, 'cprt', 'text')?.text ?? '',
    whitePoint: tagOf(described, 'wtpt', 'XYZ')?.values[0],
  };
}

const viewOf = (bytes: Uint8Array): DataView =>
  new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

function readVersion(bytes: Uint8Array): IccProfile['version'] {
  const major = bytes[8];
  const minor = bytes[9] >> 4;
  const bugfix = bytes[9] & 15;
  return { major, text: `${major}.${minor}${bugfix ? `.${bugfix}` : ''}` };
}

function readTags(bytes: Uint8Array, count: number): Map<string, IccTag> {
  if (count > MOST_TAGS || SMALLEST + 12 * count > bytes.length)
    throw new IccProfileError('The profile’s tag table is damaged.');
  const view = viewOf(bytes);
  const tags = new Map<string, IccTag>();
  // Several tags often refer to the same block of data, which is only read once.
  const blocks = new Map<string, IccTag>();
  let sum = 0;
  for (let entry = SMALLEST; entry < SMALLEST + 12 * count; entry += 12) {
    const offset = view.getUint32(entry + 4);
    const size = view.getUint32(entry + 8);
    const block = `${offset} ${size}`;
    let tag = blocks.get(block);
    if (!tag) {
      sum += size;
      // Limits the total size, since a small file could define thousands of overlapping blocks and exhaust
      // the memory.
      blocks.set(block, (tag = sum > 2 * bytes.length ? OUT_OF_RANGE : tagAt(bytes, offset, size)));
    }
    tags.set(readSignature(view, entry), tag);
  }
  return tags;
}

const OUT_OF_RANGE: IccTag = { kind: 'bad', error: 'Tag out of range' };

function tagAt(bytes: Uint8Array, offset: number, size: number): IccTag {
  if (offset < 128 || offset + size > bytes.length || size < 8) return OUT_OF_RANGE;
  try {
    return readTag(viewOf(bytes.subarray(offset, offset + size)));
  } catch (error) {
    return { kind: 'bad', error: (error as Error).message };
  }
}
