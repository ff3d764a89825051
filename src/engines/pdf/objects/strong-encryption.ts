import { joinBytes } from '../../../base/bytes';
import { aesEncrypt, type PdfSecurity, permissionFlags, webCrypto } from './encryption';
import { hexString } from './pdf-syntax';

/** Whether a password has characters that only the newer encryption supports. */
export function needsStrongSecurity({ userPassword = '', ownerPassword = '' }: PdfSecurity): boolean {
  return /[^\0-\xff]/.test(userPassword + ownerPassword);
}

/** Prepares the protection of a file with 256-bit AES, which supports passwords in any script. */
export async function strongSecurity({
  userPassword = '',
  ownerPassword = '',
  permissions,
}: PdfSecurity): Promise<{ key: Uint8Array<ArrayBuffer>; dict: string }> {
  const key = random(32);
  const P = permissionFlags(permissions);
  const user = await passwordEntries(userPassword, key);
  const owner = await passwordEntries(ownerPassword || userPassword, key, user.check);
  const flags = Uint8Array.of(P, P >> 8, P >> 16, P >> 24, 255, 255, 255, 255);
  const rights = joinBytes([flags, new TextEncoder().encode('Tadb'), random(4)]);
  const entries = {
    O: owner.check,
    U: user.check,
    OE: owner.key,
    UE: user.key,
    Perms: await encryptWhole(key, new Uint8Array(16), rights),
  };
  const dict =
    '<< /Filter /Standard /V 5 /R 6 /Length 256' +
    ' /CF << /StdCF << /AuthEvent /DocOpen /CFM /AESV3 /Length 32 >> >> /StmF /StdCF /StrF /StdCF ' +
    Object.entries(entries)
      .map(([name, bytes]) => `/${name} ${hexString(bytes)} `)
      .join('') +
    `/P ${P} /EncryptMetadata true >>`;
  return { key, dict };
}

/** Returns the values that verify a password, and the key of the file encrypted with that password. */
async function passwordEntries(text: string, key: Uint8Array<ArrayBuffer>, user = new Uint8Array(0)) {
  const password = new TextEncoder().encode(text.normalize('NFKC')).slice(0, 127);
  const [checkSalt, keySalt] = [random(8), random(8)];
  const secret = await hashed(password, keySalt, user);
  return {
    check: joinBytes([await hashed(password, checkSalt, user), checkSalt, keySalt]),
    key: await encryptWhole(secret, new Uint8Array(16), key),
  };
}

const LEAST_ROUNDS = 64;
const HASHES = ['SHA-256', 'SHA-384', 'SHA-512'];

/** Returns the standard's hash of a password, which is slow on purpose. */
async function hashed(
  password: Uint8Array,
  salt: Uint8Array,
  user: Uint8Array,
): Promise<Uint8Array<ArrayBuffer>> {
  const { subtle } = webCrypto();
  const digest = async (name: string, bytes: Uint8Array<ArrayBuffer>) =>
    new Uint8Array(await subtle.digest(name, bytes));
  let hash = await digest('SHA-256', joinBytes([password, salt, user]));
  for (let round = 1; ; round++) {
    const block = joinBytes([password, hash, user]);
    const repeated = joinBytes(new Array<Uint8Array>(64).fill(block));
    const mixed = await encryptWhole(hash.slice(0, 16), hash.slice(16, 32), repeated);
    const sum = mixed.subarray(0, 16).reduce((total, byte) => total + byte, 0);
    hash = await digest(HASHES[sum % 3], mixed);
    if (round >= LEAST_ROUNDS && mixed.at(-1)! <= round - 32) return hash.slice(0, 32);
  }
}

/** Encrypts whole blocks, without the padding that the platform adds. */
async function encryptWhole(
  key: Uint8Array<ArrayBuffer>,
  iv: Uint8Array<ArrayBuffer>,
  data: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array<ArrayBuffer>> {
  return (await aesEncrypt(key, iv, data)).slice(0, data.length);
}

function random(length: number): Uint8Array<ArrayBuffer> {
  return webCrypto().getRandomValues(new Uint8Array(length));
}
