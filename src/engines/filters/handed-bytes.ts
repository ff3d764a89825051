type Bytes = Uint8ClampedArray<ArrayBuffer>;

/** So many pieces of memory wait for the next pictures, for so many milliseconds. */
const MOST = 16;
const REST = 3000;

let spare: ArrayBuffer[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;

/** A copy that can be handed over to a worker. It lies in memory that came back from one, since fresh memory is slow. */
export function bytesToHand(bytes: Bytes): Bytes {
  const fitting = spare.findIndex(({ byteLength }) => byteLength >= bytes.length);
  const [buffer] = fitting < 0 ? [new ArrayBuffer(bytes.length)] : spare.splice(fitting, 1);
  const copy = new Uint8ClampedArray(buffer, 0, bytes.length);
  copy.set(bytes);
  return copy;
}

/** Copies what a worker has answered to where it belongs, and keeps its memory for the next one. */
export function takeAnswer(answer: Bytes, to: Bytes, at = 0): void {
  to.set(answer, at);
  if (spare.length < MOST) spare.push(answer.buffer);
  clearTimeout(timer);
  timer = setTimeout(() => void (spare = []), REST);
}
