/** Exports everything about the `.tessary` format, for features that load it on demand. */
export { canCompress } from '../../base/compression';
export { normalizeBleed } from './bleed';
export * from './file-format-error';
export * from './file-names';
export * from './read-document';
export { validateData } from './validate-data';
export {
  documentData,
  FORMAT_VERSION,
  MAX_DECODED_BYTES,
  serializeDocument,
} from './write-document';
