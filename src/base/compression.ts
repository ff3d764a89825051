import { joinBytes } from './bytes';
import { timeSlices } from './time-slices';

/** Thrown when compressing or decompressing gives more bytes than allowed. */
export class SizeLimitError extends RangeError {
  override name = 'SizeLimitError';
}

/** Takes bytes piece by piece and answers what they became in the end. */
export interface ByteSink {
  write(bytes: Uint8Array): Promise<void>;
  finish(): Promise<Uint8Array<ArrayBuffer>>;
  /** Drops everything; the sink can't be used any more. */
  abort(): void;
}

/** Small enough that even the most compressible piece can't unpack to much before it is counted. */
const PIECE = 32_768;

/** Whether the platform can both compress and decompress this format. */
export function canCompress(format: CompressionFormat = 'gzip'): boolean {
  if (typeof CompressionStream === 'undefined' || typeof DecompressionStream === 'undefined') return false;
  try {
    return !!new CompressionStream(format);
  } catch {
    return false;
  }
}

/** A sink that compresses, in slices that keep the page fluid, and stops when the output passes the limit. */
export function compressor(format: CompressionFormat, limit = Number.POSITIVE_INFINITY): ByteSink {
  return streamSink(new CompressionStream(format), limit);
}

export async function compress(bytes: Uint8Array, format: CompressionFormat, limit?: number) {
  return throughSink(compressor(format, limit), bytes);
}

/** Unpacks bytes; throws `SizeLimitError` as soon as the output passes the limit, without keeping the rest. */
export async function decompress(bytes: Uint8Array, format: CompressionFormat, limit?: number) {
  return throughSink(streamSink(new DecompressionStream(format), limit), bytes);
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
  // Whoever writes or finishes meets the failure; until then it must not count as unhandled.
  output.catch(() => {});
  writer.closed.catch(() => {});
  const pause = timeSlices();
  /** A failure of the reading side, which also breaks the writing side, is the one to tell. */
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
