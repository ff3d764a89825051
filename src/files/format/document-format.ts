/** Everything about the `.tessary` file under one name, for features that load it on first use. */
export { canCompress } from '../../base/compression';
export * from './file-format-error';
export * from './file-names';
export * from './read-document';
export { normalizeBleed, validateData } from './validate-data';
export {
  documentData,
  FORMAT_VERSION,
  MAX_DECODED_BYTES,
  serializeDocument,
} from './write-document';
