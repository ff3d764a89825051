import { cbc } from '@noble/ciphers/aes.js';
import { md5 } from '@noble/hashes/legacy.js';
import { sha256, sha384, sha512 } from '@noble/hashes/sha2.js';
import { joinBytes } from '../../../base/bytes';
import { flagBytes, hashedOften, PAD, padPassword, rc4Crypt, rc4Rounds } from './encryption';
import { textBytes } from './lexer';
import type { PdfDict } from './values';

/** How a protected file derives its key, according to its encryption dictionary. */
export interface KeySettings {
  revision: number;
  /** In bytes. */
  keyLength: number;
  encryptMetadata: boolean;
  /** The first element of the file's identifier. */
  id: Uint8Array;
}

/** Returns the key of a file for the user's or the owner's password; null if the password is wrong. */
export function fileKey(dict: PdfDict, settings: KeySettings, password: string): Uint8Array | null {
  if (settings.revision < 5) return olderKey(dict, settings, password);
  return strongKey(dict, settings, password.normalize('NFKC'));
}

const bytesOf = (dict: PdfDict, key: string): Uint8Array => {
  const value = dict.get(key);
  return typeof value === 'string' ? textBytes(value) : new Uint8Array();
};

function olderKey(dict: PdfDict, settings: KeySettings, password: string): Uint8Array | null {
  const { revision, keyLength, encryptMetadata, id } = settings;
  const [O, U] = [bytesOf(dict, 'O').subarray(0, 32), bytesOf(dict, 'U').subarray(0, 32)];
  const permissions = flagBytes(dict.num('P') | 0);
  const isNewer = revision >= 3;

  const keyFor = (padded: Uint8Array): Uint8Array => {
    const rest = revision >= 4 && !encryptMetadata ? [new Uint8Array(4).fill(255)] : [];
    const all = joinBytes([padded, O, permissions, id, ...rest]);
    return (isNewer ? hashedOften(all, keyLength) : md5(all)).slice(0, keyLength);
  };
  const opens = (key: Uint8Array): boolean => {
    if (!isNewer) return isEqual(rc4Crypt(key, PAD), U, 32);
    return isEqual(rc4Rounds(key, md5(joinBytes([PAD, id]))), U, 16);
  };

  // Characters beyond Latin-1 were written as question marks.
  const given = padPassword(password.replace(/[^\0-\xff]/g, '?'));
  const key = keyFor(given);
  if (opens(key)) return key;
  const user = isNewer
    ? rc4Rounds(hashedOften(given).subarray(0, keyLength), O)
    : rc4Crypt(md5(given).subarray(0, 5), O);
  const behind = keyFor(user);
  return opens(behind) ? behind : null;
}

function strongKey(dict: PdfDict, { revision }: KeySettings, text: string): Uint8Array | null {
  const password = new TextEncoder().encode(text).subarray(0, 127);
  const hashed = revision === 5 ? simpleHash : slowHash;
  const [O, U] = [bytesOf(dict, 'O'), bytesOf(dict, 'U')];
  const open = (check: Uint8Array, entry: string, user: Uint8Array): Uint8Array | null => {
    if (!isEqual(hashed(password, check.subarray(32, 40), user), check, 32)) return null;
    const encrypted = bytesOf(dict, entry).subarray(0, 32);
    if (encrypted.length < 32) return null;
    return aesCbcDecrypt(hashed(password, check.subarray(40, 48), user), encrypted, {
      iv: new Uint8Array(16),
      isPadded: false,
    });
  };
  const nobody = new Uint8Array();
  return open(U, 'UE', nobody) ?? (O.length < 48 ? null : open(O, 'OE', U.subarray(0, 48)));
}

const simpleHash = (password: Uint8Array, salt: Uint8Array, user: Uint8Array): Uint8Array =>
  sha256(joinBytes([password, salt, user]));

/** Returns the standard's hash of a password, which is slow on purpose. */
export function slowHash(password: Uint8Array, salt: Uint8Array, user: Uint8Array): Uint8Array {
  let hash = simpleHash(password, salt, user);
  for (let round = 1; ; round++) {
    const block = joinBytes([password, hash, user]);
    const repeated = joinBytes(new Array<Uint8Array>(64).fill(block));
    const encrypted = aesCbcEncrypt(hash.slice(0, 16), repeated, hash.slice(16, 32));
    const sum = encrypted.subarray(0, 16).reduce((total, byte) => total + byte, 0);
    hash = [sha256, sha384, sha512][sum % 3](encrypted);
    if (round >= 64 && encrypted[encrypted.length - 1] <= round - 32) return hash.slice(0, 32);
  }
}

/** Encrypts whole blocks, without padding. */
export const aesCbcEncrypt = (key: Uint8Array, blocks: Uint8Array, iv = new Uint8Array(16)): Uint8Array =>
  cbc(key, iv, { disablePadding: true }).encrypt(blocks);

/**
 * Decrypts AES data, which start with the initialization vector unless `iv` is given. Ignores bytes after the
 * last whole block. Doesn't check the padding, since damaged files would otherwise lose everything.
 */
export function aesCbcDecrypt(
  key: Uint8Array,
  data: Uint8Array,
  { iv, isPadded = true }: { iv?: Uint8Array; isPadded?: boolean } = {},
): Uint8Array {
  if (!iv && data.length < 32) return new Uint8Array();
  const body = iv ? data : data.subarray(16);
  // Copy the data, since the cipher needs them to be aligned.
  const blocks = body.slice(0, body.length - (body.length % 16));
  const plain = cbc(key.slice(), (iv ?? data).slice(0, 16), { disablePadding: true }).decrypt(blocks);
  const padding = isPadded ? (plain.at(-1) ?? 0) : 0;
  return padding >= 1 && padding <= 16 ? plain.subarray(0, plain.length - padding) : plain;
}

/** Compares bytes in constant time, which doesn't reveal how many are equal. */
function isEqual(a: Uint8Array, b: Uint8Array, length: number): boolean {
  if (a.length < length || b.length < length) return false;
  let difference = 0;
  for (let i = 0; i < length; i++) difference |= a[i] ^ b[i];
  return difference === 0;
}
