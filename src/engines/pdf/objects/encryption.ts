import { md5 } from '@noble/hashes/legacy.js';
import { joinBytes } from '../../../base/bytes';
import { UserError } from '../../../base/user-error';
import { hexString } from './pdf-syntax';

/** What a protected file allows without the owner's password. */
export interface PdfPermissions {
  printing?: 'none' | 'low' | 'high';
  changes?: 'none' | 'assemble' | 'fill' | 'comment' | 'any';
  copy?: boolean;
  accessibility?: boolean;
}

export interface PdfSecurity {
  /** Opens the file. If it is empty, everyone can open it. */
  userPassword?: string;
  /** Removes the restrictions. If it is empty, `userPassword` does. */
  ownerPassword?: string;
  permissions?: PdfPermissions;
}

/** The key of a protected file, and its encryption dictionary. */
export interface FileProtection {
  key: Uint8Array<ArrayBuffer>;
  dict: string;
}

/** The standard's padding for passwords. */
export const PAD = Uint8Array.of(
  0x28,
  0xbf,
  0x4e,
  0x5e,
  0x4e,
  0x75,
  0x8a,
  0x41,
  0x64,
  0x00,
  0x4e,
  0x56,
  0xff,
  0xfa,
  0x01,
  0x08,
  0x2e,
  0x2e,
  0x00,
  0xb6,
  0xd0,
  0x68,
  0x3e,
  0x80,
  0x2f,
  0x0c,
  0xa9,
  0xfe,
  0x64,
  0x53,
  0x69,
  0x7a,
);
/** Added to the keys of objects that are encrypted with AES. */
const AES_SALT = Uint8Array.of(0x73, 0x41, 0x6c, 0x54);

/** Encrypts data with RC4. The same call decrypts them. */
export function rc4Crypt(key: Uint8Array, data: Uint8Array): Uint8Array<ArrayBuffer> {
  const state = Uint8Array.from({ length: 256 }, (_, i) => i);
  for (let i = 0, j = 0; i < 256; i++) {
    j = (j + state[i] + key[i % key.length]) & 255;
    [state[i], state[j]] = [state[j], state[i]];
  }
  const result = new Uint8Array(data.length);
  for (let at = 0, i = 0, j = 0; at < data.length; at++) {
    i = (i + 1) & 255;
    j = (j + state[i]) & 255;
    [state[i], state[j]] = [state[j], state[i]];
    result[at] = data[at] ^ state[(state[i] + state[j]) & 255];
  }
  return result;
}

/** Returns a password for the older encryption: 32 bytes of Latin-1. */
export function padPassword(password: string): Uint8Array<ArrayBuffer> {
  const codes = Array.from({ length: password.length }, (_, i) => password.charCodeAt(i));
  return Uint8Array.from([...codes, ...PAD].slice(0, 32));
}

/** Returns the permissions as bits of a signed number. */
export function permissionFlags(permissions: PdfPermissions = {}): number {
  const { printing = 'high', changes = 'any', copy = true, accessibility = true } = permissions;
  // The numbers of bits in the standard start at 1.
  const bits = [
    ...(printing === 'none' ? [] : [3]),
    ...(printing === 'high' ? [12] : []),
    ...{ none: [], assemble: [11], fill: [9], comment: [6, 9], any: [4, 6, 9, 11] }[changes],
    ...(copy ? [5] : []),
    ...(accessibility || copy ? [10] : []),
  ];
  return bits.reduce((flags, bit) => flags | (1 << (bit - 1)), 0xfffff0c0) | 0;
}

/** Returns the permissions as they are hashed and encrypted. */
export const flagBytes = (flags: number): Uint8Array =>
  Uint8Array.of(flags, flags >> 8, flags >> 16, flags >> 24);

/** Prepares the protection of a file with 128-bit AES. `id` is the identifier in the file's trailer. */
export function standardSecurity({
  userPassword = '',
  ownerPassword = '',
  permissions,
  id,
}: PdfSecurity & { id: Uint8Array }): FileProtection {
  const P = permissionFlags(permissions);
  const user = padPassword(userPassword);
  const O = rc4Rounds(hashedOften(padPassword(ownerPassword || userPassword)), user);
  const key = hashedOften(joinBytes([user, O, flagBytes(P), id]));
  const U = new Uint8Array(32);
  U.set(rc4Rounds(key, md5(joinBytes([PAD, id]))));
  const filter =
    '/CF << /StdCF << /AuthEvent /DocOpen /CFM /AESV2 /Length 16 >> >> /StmF /StdCF /StrF /StdCF';
  const dict =
    `<< /Filter /Standard /V 4 /R 4 /Length 128 ${filter} ` +
    `/O ${hexString(O)} /U ${hexString(U)} /P ${P} /EncryptMetadata true >>`;
  return { key, dict };
}

/** Returns the key for the strings and data of an object. */
export function objectKey(
  key: Uint8Array,
  number: number,
  generation: number,
  isAes: boolean,
): Uint8Array<ArrayBuffer> {
  const place = Uint8Array.of(number, number >> 8, number >> 16, generation, generation >> 8);
  const hash = md5(joinBytes([key, place, ...(isAes ? [AES_SALT] : [])]));
  return hash.slice(0, Math.min(16, key.length + 5));
}

/** Encrypts a string or stream of an object. The result starts with the random initialization vector. */
export async function encryptData(
  key: Uint8Array<ArrayBuffer>,
  number: number,
  data: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array<ArrayBuffer>> {
  // Only available on secure pages.
  const subtle = globalThis.crypto?.subtle;
  if (!subtle) throw new UserError('Password protection needs a browser with Web Crypto.');
  const iv = crypto.getRandomValues(new Uint8Array(16));
  // A 256-bit key is used for all objects.
  const own = key.length === 32 ? key : objectKey(key, number, 0, true);
  const aes = await subtle.importKey('raw', own, 'AES-CBC', false, ['encrypt']);
  return joinBytes([iv, new Uint8Array(await subtle.encrypt({ name: 'AES-CBC', iv }, aes, data))]);
}

/** Matches the literal and hexadecimal strings of the PDF writers, which escape all parentheses. */
const STRING = /\((?:[^\\()]|\\.)*\)|(?<!<)<[\da-f]*>/gi;

/** Encrypts all strings in the body of an object. Many viewers reject files in which they are readable. */
export async function encryptStrings(
  key: Uint8Array<ArrayBuffer>,
  number: number,
  body: string,
): Promise<string> {
  let encrypted = '';
  let end = 0;
  for (const { 0: string, index } of body.matchAll(STRING)) {
    const bytes = await encryptData(key, number, stringBytes(string));
    encrypted += body.slice(end, index) + hexString(bytes);
    end = index + string.length;
  }
  return encrypted + body.slice(end);
}

function stringBytes(string: string): Uint8Array<ArrayBuffer> {
  const inner = string.slice(1, -1);
  const codes = string.startsWith('<')
    ? Array.from({ length: inner.length / 2 }, (_, i) => Number.parseInt(inner.slice(2 * i, 2 * i + 2), 16))
    : Array.from(inner.replace(/\\(.)/g, '$1'), character => character.charCodeAt(0));
  return Uint8Array.from(codes);
}

/** Returns a hash of a hash, and so on. Only the first `length` bytes are hashed again. */
export function hashedOften(bytes: Uint8Array, length = 16): Uint8Array<ArrayBuffer> {
  let hash = md5(bytes);
  for (let i = 0; i < 50; i++) hash = md5(hash.subarray(0, length));
  return hash;
}

/** Encrypts data with 20 variants of a key. The same call decrypts them. */
export function rc4Rounds(key: Uint8Array, data: Uint8Array): Uint8Array<ArrayBuffer> {
  let result = rc4Crypt(key, data);
  for (let i = 1; i < 20; i++) {
    const variant = key.map(byte => byte ^ i);
    result = rc4Crypt(variant, result);
  }
  return result;
}
