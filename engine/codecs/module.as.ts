/** What the codecs offer to `src/io/codecs`: bit loops over memory that the caller fills and reads. */
export { mark, release, take } from './memory.as';
export { decodeFax, faxConsumed, faxRows } from './fax.as';
export { startDecoding } from './mq.as';
