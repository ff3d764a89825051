import { joinBytes } from '../../../base/bytes';
import { type FileProtection, flagBytes, type PdfSecurity, permissionFlags } from './encryption';
import { aesCbcEncrypt, slowHash } from './password-keys';
import { hexString } from './pdf-syntax';

/** Whether a password has characters that only the newer encryption supports. */
export function needsStrongSecurity({ userPassword = '', ownerPassword = '' }: PdfSecurity): boolean {
  return /[^\0-\xff]/.test(userPassword + ownerPassword);
}

/** Prepares the protection of a file with 256-bit AES, which supports passwords in any script. */
export function strongSecurity({
  userPassword = '',
  ownerPassword = '',
  permissions,
}: PdfSecurity): FileProtection {
  const key = random(32);
  const P = permissionFlags(permissions);
  const user = passwordEntries(userPassword, key);
  const owner = passwordEntries(ownerPassword || userPassword, key, user.check);
  const flags = Uint8Array.of(...flagBytes(P), 255, 255, 255, 255);
  const entries = {
    O: owner.check,
    U: user.check,
    OE: owner.key,
    UE: user.key,
    Perms: aesCbcEncrypt(key, joinBytes([flags, new TextEncoder().encode('Tadb'), random(4)])),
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
function passwordEntries(text: string, key: Uint8Array, user = new Uint8Array(0)) {
  const password = new TextEncoder().encode(text.normalize('NFKC')).slice(0, 127);
  const [checkSalt, keySalt] = [random(8), random(8)];
  return {
    check: joinBytes([slowHash(password, checkSalt, user), checkSalt, keySalt]),
    key: aesCbcEncrypt(slowHash(password, keySalt, user), key),
  };
}

const random = (length: number): Uint8Array<ArrayBuffer> => crypto.getRandomValues(new Uint8Array(length));
