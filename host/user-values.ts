import { createHash } from 'node:crypto';
import { Readable } from 'node:stream';
import { json, text } from 'node:stream/consumers';
import { HostError } from './host-error';
import { limited, type UserFiles } from './user-files';

const MAX_VALUE = 2_097_152;

/** A person's key-value store. Each value is a small file named by the hash of its key. */
export class UserValues {
  private readonly files: UserFiles;

  constructor(files: UserFiles) {
    this.files = files;
  }

  async get(key: string): Promise<unknown> {
    try {
      return JSON.parse(await text(await this.files.read(fileOf(key)))).value;
    } catch (error) {
      if ((error as HostError).code === 'not_found') return null;
      throw error;
    }
  }

  /** Stores a value given as JSON. */
  async set(key: string, data: Readable): Promise<void> {
    const tooLarge = 'KV limit exceeded';
    // A character takes up to three bytes.
    const value = await json(limited(data, 3 * MAX_VALUE, tooLarge) as unknown as Readable);
    const record = JSON.stringify({ key, value });
    if (record.length > MAX_VALUE) throw new HostError(413, 'too_large', tooLarge);
    await this.files.write(fileOf(key), Readable.from([Buffer.from(record)]));
  }

  async delete(key: string): Promise<void> {
    await this.files.delete(fileOf(key), false).catch(error => {
      if ((error as HostError).code !== 'not_found') throw error;
    });
  }
}

const fileOf = (key: string) => `.values/${createHash('sha256').update(key).digest('hex')}.json`;
