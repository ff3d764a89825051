/*
 * Turns an encryption dictionary and a password into a function that decrypts parsed objects. The
 * file key and the methods for streams and strings are worked out once, and the returned closure
 * reuses them for each object it is given. It needs the object's own number and generation, since
 * revisions below 5 mix both into the key. Objects are changed in place, so each should pass
 * through only once.
 */
import { clamp } from '../../../base/numbers';
import { objectKey, rc4Crypt } from './encryption';
import { byteText, textBytes } from './lexer';
import { aesCbcDecrypt, fileKey } from './password-keys';
import { streamFilters } from './stream-filters';
import { PdfDict, PdfStream, type PdfValue } from './values';

type Method = 'rc4' | 'aes' | 'aes256' | 'none';

/** Decrypts all strings and data of an object in place, and returns it. */
export type Decryptor = (value: PdfValue, num: number, gen: number) => PdfValue;

/** Whether files with this encryption can be opened with a password. */
export function isSupportedEncryption(dict: PdfDict): boolean {
  const revision = dict.num('R', 2);
  return (
    dict.name('Filter') === 'Standard' &&
    [1, 2, 4, 5].includes(dict.num('V')) &&
    revision >= 2 &&
    revision <= 6
  );
}

/**
 * Returns null if the encryption isn't supported, or if the password is neither the user's nor the owner's.
 */
export function standardSecurityHandler(dict: PdfDict, id: string, password: string): Decryptor | null {
  if (!isSupportedEncryption(dict)) return null;
  const [version, revision] = [dict.num('V'), dict.num('R', 2)];
  // The entry counts bits, the key bytes: 128 gives 16, a missing entry 5, and 256 is cut to 16.
  const stated = clamp(Math.floor(dict.num('Length', 40) / 8), 5, 16);
  const encryptMetadata = dict.get('EncryptMetadata') !== false;
  const keyLength = version === 1 ? 5 : version === 4 ? 16 : stated;
  const key = fileKey(dict, { revision, keyLength, encryptMetadata, id: textBytes(id) }, password);
  if (!key) return null;

  const method = filterMethod(dict, version, 'StmF');
  const stringMethod = filterMethod(dict, version, 'StrF');
  const decrypt = (data: Uint8Array, way: Method, num: number, gen: number): Uint8Array => {
    if (way === 'none') return data;
    // From revision 5 on, the file key serves all objects. Before that, each object gets its own:
    // a 5-byte file key gives one of 10 bytes.
    const own = revision >= 5 ? key : objectKey(key, num, gen, way === 'aes');
    return way === 'rc4' ? rc4Crypt(own, data) : aesCbcDecrypt(own, data);
  };
  const isReadable = (stream: PdfStream): boolean => {
    const type = stream.dict.name('Type');
    return (
      type === 'XRef' ||
      (type === 'Metadata' && !encryptMetadata) ||
      streamFilters(stream.dict)[0]?.name === 'Crypt'
    );
  };
  return (value, num, gen) => {
    const seen = new Set<PdfValue>();
    const visit = (each: PdfValue): PdfValue => {
      if (typeof each === 'string') return byteText(decrypt(textBytes(each), stringMethod, num, gen));
      // Arrays and dictionaries can be shared or contain themselves. Decrypting their strings
      // again would garble them, and a cycle would never end.
      if (seen.has(each)) return each;
      if (Array.isArray(each)) {
        seen.add(each);
        for (const [i, inner] of each.entries()) each[i] = visit(inner);
      } else if (each instanceof PdfDict) {
        seen.add(each);
        for (const [name, inner] of each.map) each.map.set(name, visit(inner));
      } else if (each instanceof PdfStream) {
        visit(each.dict);
        if (!isReadable(each)) each.raw = decrypt(each.raw, method, num, gen);
      }
      return each;
    };
    return visit(value);
  };
}

/** Returns how a file encrypts its streams or strings. */
function filterMethod(dict: PdfDict, version: number, which: 'StmF' | 'StrF'): Method {
  if (version < 4) return 'rc4';
  const name = dict.name(which, 'Identity');
  // Without a usable filter the result is `none`, and data pass unchanged. With `/StmF /StdCF`,
  // the entry `StdCF` in `CF` is read, and its `/CFM /AESV2` gives `aes`.
  const filter = name === 'Identity' ? null : dict.dict('CF')?.dict(name);
  const method = filter?.name('CFM');
  return method === 'AESV2' ? 'aes' : method === 'AESV3' ? 'aes256' : method === 'V2' ? 'rc4' : 'none';
}
