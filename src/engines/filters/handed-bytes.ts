type Bytes = Uint8ClampedArray<ArrayBuffer>;

/** Maximum number of unused buffers, and how long they are kept, in milliseconds. */
const MOST = 16;
const REST = 3000;

let spare: ArrayBuffer[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Copies bytes to a buffer that can be transferred to a worker. Reuses buffers from earlier results, as
 * allocating memory is slow.
 */
export function bytesToHand(bytes: Bytes): Bytes {
  const fitting = spare.findIndex(({ byteLength }) => byteLength >= bytes.length);
  const [buffer] = fitting < 0 ? [new ArrayBuffer(bytes.length)] : spare.splice(fitting, 1);
  const copy = new Uint8ClampedArray(buffer, 0, bytes.length);
  copy.set(bytes);
  return copy;
}

/** Copies the result of a worker to its destination and keeps the buffer for later use. */
export function takeAnswer(answer: Bytes, to: Bytes, at = 0): void {
  to.set(answer, at);
  if (spare.length < MOST) spare.push(answer.buffer);
  clearTimeout(timer);
  timer = setTimeout(() => void (spare = []), REST);
}
