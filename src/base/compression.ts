import { bigEndian, joinBytes } from './bytes';
import { timeSlices } from './time-slices';

/** Thrown when the output of compression or decompression exceeds the allowed size. */
export class SizeLimitError extends RangeError {
  override name = 'SizeLimitError';
}

/** Takes bytes piece by piece and returns the converted result at the end. */
export interface ByteSink {
  write(bytes: Uint8Array): Promise<void>;
  finish(): Promise<Uint8Array<ArrayBuffer>>;
  /** Discards everything. The sink can't be used afterwards. */
  abort(): void;
}

/** Small enough that even the most compressible piece can't expand too much before its output is counted. */
const PIECE = 16_384;

/** Whether the platform can both compress and decompress this format. */
export function canCompress(format: CompressionFormat = 'gzip'): boolean {
  if (typeof CompressionStream === 'undefined' || typeof DecompressionStream === 'undefined') return false;
  try {
    return !!new CompressionStream(format);
  } catch {
    return false;
  }
}

/**
 * Returns a sink that compresses. It keeps the page responsive and fails when the output exceeds the limit.
 */
export function compressor(format: CompressionFormat, limit = Number.POSITIVE_INFINITY): ByteSink {
  return streamSink(new CompressionStream(format), limit);
}

export async function compress(bytes: Uint8Array, format: CompressionFormat, limit?: number) {
  return throughSink(compressor(format, limit), bytes);
}

/** Decompresses bytes. Throws `SizeLimitError` as soon as the output exceeds the limit. */
export async function decompress(bytes: Uint8Array, format: CompressionFormat, limit?: number) {
  return throughSink(streamSink(new DecompressionStream(format), limit), bytes);
}

/**
 * Compresses bytes in the zlib format of PNG and PDF. Stores them uncompressed if the platform can't
 * compress.
 */
export async function deflateBytes(bytes: Uint8Array): Promise<Uint8Array> {
  if (canCompress('deflate')) {
    try {
      return await compress(bytes, 'deflate');
    } catch {
      // Store them uncompressed instead.
    }
  }
  return storedZlib(bytes);
}

/** Maximum size of an uncompressed block. */
const BLOCK = 65535;

/** Returns bytes as an uncompressed zlib stream. */
export function storedZlib(data: Uint8Array): Uint8Array {
  const parts: Uint8Array[] = [Uint8Array.of(0x78, 0x01)];
  let at = 0;
  do {
    const block = data.subarray(at, at + BLOCK);
    at += BLOCK;
    const { length } = block;
    const isLast = at >= data.length ? 1 : 0;
    parts.push(Uint8Array.of(isLast, length, length >> 8, ~length, ~length >> 8), block);
  } while (at < data.length);
  parts.push(bigEndian(adler32(data)));
  return joinBytes(parts);
}

function adler32(data: Uint8Array): number {
  let a = 1;
  let b = 0;
  for (const byte of data) {
    a = (a + byte) % 65521;
    b = (b + a) % 65521;
  }
  return b * 65536 + a;
}

async function throughSink(sink: ByteSink, bytes: Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  await sink.write(bytes);
  return sink.finish();
}

function streamSink(
  stream: CompressionStream | DecompressionStream,
  limit = Number.POSITIVE_INFINITY,
): ByteSink {
  const writer = stream.writable.getWriter();
  const output = collect(stream.readable as ReadableStream<Uint8Array>, limit);
  // Errors are thrown by `write` or `finish`. Until then they must not be reported as unhandled.
  output.catch(() => {});
  writer.closed.catch(() => {});
  const pause = timeSlices();
  /** If reading has failed, writing fails, too. Report the original error. */
  const step = async (action: () => Promise<unknown>) => {
    try {
      await action();
    } catch (error) {
      await output;
      throw error;
    }
  };
  return {
    async write(bytes) {
      for (let at = 0; at < bytes.length; at += PIECE) {
        const piece = bytes.subarray(at, at + PIECE) as Uint8Array<ArrayBuffer>;
        await step(() => writer.write(piece));
        await pause();
      }
    },
    async finish() {
      await step(() => writer.close());
      return output;
    },
    abort() {
      writer.abort().catch(() => {});
    },
  };
}

async function collect(stream: ReadableStream<Uint8Array>, limit: number): Promise<Uint8Array<ArrayBuffer>> {
  const reader = stream.getReader();
  const parts: Uint8Array[] = [];
  let total = 0;
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return joinBytes(parts);
    total += value.length;
    if (total > limit) {
      const error = new SizeLimitError(`More than ${limit} bytes`);
      reader.cancel(error).catch(() => {});
      throw error;
    }
    parts.push(value);
  }
}
