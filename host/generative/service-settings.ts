/** The service that answers with texts and pictures, as whoever starts the host has set it up. */
export interface ServiceSettings {
  /** Where its operations lie, such as `https://api.example.org/v1`. */
  address: string;
  key?: string;
  /** What answers with texts. */
  model: string;
  /** What answers with pictures. */
  imageModel?: string;
  /** The sizes in which it makes pictures, such as `1024x1024`. */
  sizes?: readonly string[];
  /** For so long it may think about an answer. */
  seconds?: number;
}

/** Reads the settings `TESSARY_AI_…`; nothing without an address. Fails with what is wrong about them. */
export function serviceFromEnvironment(
  environment: Record<string, string | undefined>,
): ServiceSettings | undefined {
  const value = (name: string) => environment[`TESSARY_AI_${name}`]?.trim() || undefined;
  const address = value('ADDRESS');
  if (!address) return undefined;
  if (!URL.canParse(address) || !/^https?:$/.test(new URL(address).protocol))
    throw new Error(`TESSARY_AI_ADDRESS has to look like https://api.example.org/v1, not like ${address}.`);
  const model = value('MODEL');
  if (!model) throw new Error('TESSARY_AI_MODEL has to name the model that answers with texts.');
  const sizes = value('IMAGE_SIZES')?.split(/[\s,]+/);
  const odd = sizes?.find(size => !/^[1-9]\d{1,3}x[1-9]\d{1,3}$/.test(size));
  if (odd) throw new Error(`TESSARY_AI_IMAGE_SIZES has to hold sizes such as 1024x1024, not ${odd}.`);
  const seconds = Number(value('SECONDS') ?? 300);
  if (!(seconds > 0)) throw new Error('TESSARY_AI_SECONDS has to be a number of seconds.');
  return { address, model, key: value('KEY'), imageModel: value('IMAGE_MODEL'), sizes, seconds };
}
